#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/ui/menu/ChosenMails.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/email/ui/menu/MoveToMenu.h"

#include <algorithm>

namespace Varnu::PluginNS {
namespace {

// As in "menu/email_mutli.xml".
enum command_t { kMarkUnread = 1, kMarkRead, kTrash, kDelete, kSpam = 10, kNotSpam, kMoveTo = 20 };

void DoCommand(CChosenMails chosen, int command) {
    switch (command) {
    case kMarkUnread:
    case kMarkRead:
        return chosen.MarkRead(command == kMarkRead);
    case kTrash:
        return chosen.MoveToTrash();
    case kDelete:
        return chosen.DeleteForGood();
    case kSpam:
        return chosen.MoveToType(folder_junk);
    case kNotSpam:
        return chosen.MoveToType(folder_inbox);
    }
    if (const int target = MoveToMenu::FolderOf(command))
        chosen.Quietly().MoveTo(target);
}

} // namespace

void CEMailMenuUtils::PopupForMultiEMail(const context_ptr& context, const std::vector<int>& groupIds,
                                         int folderId) {
    const auto services = context->AppRes();
    email_list_t mails;
    for (const int groupId : groupIds) {
        const auto group = services ? services->EMailGroupManager()->GetGroup(groupId) : nullptr;
        if (!group)
            return;
        for (const auto& mail : group->GetEMailList())
            if (folderId <= 0 || mail->HasLinkItemFor(folderId))
                mails.push_back(mail);
    }
    if (mails.empty())
        return;
    const int type = services->EMailFolderMapping()->GetFolderType(folderId);

    CAccountMenu menu(context, "menu/email_mutli.xml");
    menu.KeepOneOf(std::ranges::all_of(mails, &CEMailInfo::IsReaded), kMarkUnread, kMarkRead);
    menu.KeepOneOf(type == folder_junk, kNotSpam, kSpam);
    menu.KeepOnlyIf(type != folder_sent, kSpam);
    menu.KeepOnlyIf(type != folder_trash, kTrash);
    MoveToMenu::Fill(menu, kMoveTo, *services, [folderId](int id) { return id == folderId; });
    menu.Popup([chosen = CChosenMails(context, folderId, RecordIdsOf(mails))](
                   CApplicationResource&, int command) { DoCommand(chosen, command); });
}

} // namespace Varnu::PluginNS
