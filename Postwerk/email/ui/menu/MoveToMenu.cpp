/*
 * Fills a sub-menu with folders and turns a picked command back into one of them. Fill adds each
 * folder's id to a fixed base to make its command, and FolderOf takes the base off again.
 */
#include "Postwerk/email/ui/menu/MoveToMenu.h"

#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/ui/list/RowText.h"

namespace Varnu::PluginNS::MoveToMenu {
namespace {

// Has to lie above the item ids of the menus that use this, since both arrive as the same command
// number. Folder 7 becomes 207 and comes back as 7.
constexpr int kFirstCommand = 200;

} // namespace

void Fill(CAccountMenu& menu, int itemId, CApplicationResource& services,
          const std::function<bool(int)>& holdsThem) {
    void* const item = menu.GetHandleByMenuId(itemId);
    bool filled = false;
    const auto offer = [&](int folderId, const std::wstring& name) {
        // Folder 0 would get the base itself as its command, which FolderOf reads as no folder.
        if (!item || folderId == 0 || holdsThem(folderId))
            return;
        menu.AddItem(item, name, kFirstCommand + folderId);
        filled = true;
    };
    offer(services.EMailFolderMapping()->GetFolderId(folder_inbox), LangUtils::GetMText("Inbox"));
    for (const auto& folder : services.EMailFolderManager()->GetNormalFolderList())
        offer(folder->GetRecordId(), RowText::OneLine(folder->GetFolderName()));
    menu.KeepOnlyIf(filled, itemId);
}

int FolderOf(int commandId) {
    return commandId > kFirstCommand ? commandId - kFirstCommand : 0;
}

} // namespace Varnu::PluginNS::MoveToMenu
