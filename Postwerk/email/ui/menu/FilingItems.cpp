/*
 * Turns a command id into a move or a deletion of the chosen mails.
 */
#include "Postwerk/email/ui/menu/FilingItems.h"

#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/ui/menu/MoveToMenu.h"

namespace Varnu::PluginNS {

void filing_items_t::CarryOut(int command, const CChosenMails& chosen) const {
    // The menu's own ids are compared first. What matches none of them is tried as a folder, and
    // an id of 200 or less gives folder 0, so nothing happens.
    if (command == trash)
        chosen.MoveToTrash();
    else if (command == deleteForGood)
        chosen.DeleteForGood();
    else if (command == spam)
        chosen.MoveToType(folder_junk);
    else if (command == notSpam)
        chosen.MoveToType(folder_inbox);
    else if (command == archive)
        chosen.MoveToType(folder_allmail);
    else if (const int folderId = MoveToMenu::FolderOf(command))
        chosen.MoveTo(folderId);
}

} // namespace Varnu::PluginNS
