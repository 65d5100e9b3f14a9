/*
 * Builds the menu for several selected conversations and carries out what is picked from it. The
 * mails of these conversations that lie in the folder are read from the store; they decide which
 * items stay, and marking as read or unread is done to them. Moving and deleting go to `filed`
 * instead, which the caller has put together.
 */
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/email/ui/menu/FilingItems.h"
#include "Postwerk/email/ui/menu/MoveToMenu.h"

namespace Varnu::PluginNS {
namespace {

// As in "menu/email_mutli.xml".
enum command_t { kMarkUnread = 1, kMarkRead, kTrash, kDelete, kSpam = 10, kNotSpam, kArchive, kMoveTo = 20 };
constexpr filing_items_t kFiling{kTrash, kDelete, kSpam, kNotSpam, kArchive};

void DoCommand(const CChosenMails& chosen, const CChosenMails& filed, int command) {
    if (command == kMarkUnread || command == kMarkRead)
        chosen.MarkRead(command == kMarkRead);
    else
        kFiling.CarryOut(command, filed);
}

} // namespace

void CEMailMenuUtils::PopupForMultiEMail(const context_ptr& context, const std::vector<int>& groupIds,
                                         int folderId, const CChosenMails& filed) {
    const auto services = context->AppRes();
    const auto store = services ? services->EMailDatabaseManager() : nullptr;
    // Without services the store is null too and the list stays empty, so the code after the check
    // can use both without asking again.
    const auto mailIds = store ? store->GetEMailIdsInFolder(groupIds, folderId) : std::vector<int>();
    if (mailIds.empty())
        return;
    const auto folders = services->EMailFolderMapping();
    const CChosenMails chosen(context, folderId, mailIds);
    const int type = chosen.GetFolderType();

    CAccountMenu menu(context, "menu/email_mutli.xml");
    // A single unread mail among them is enough to offer "mark read" for all.
    menu.KeepOneOf(!store->HasUnread(mailIds), kMarkUnread, kMarkRead);
    menu.KeepOneOf(type == folder_junk, kNotSpam, kSpam);
    menu.KeepOnlyIf(type != folder_sent, kSpam);
    menu.KeepOnlyIf(type != folder_trash, kTrash);
    menu.KeepOnlyIf(folders->GetFolderId(folder_allmail) && chosen.CanBeArchived(), kArchive);
    MoveToMenu::Fill(menu, kMoveTo, *services, [&](int id) { return id == chosen.GetFolderId(); });
    // Copies are captured, as the pick comes when this function has long returned.
    menu.Popup([=](CApplicationResource&, int command) { DoCommand(chosen, filed, command); });
}

} // namespace Varnu::PluginNS
