/*
 * Shows the menu of a conversation and carries out what is chosen. The ids of its mails are
 * remembered when the menu opens. The command then looks the conversation up anew and keeps to
 * those ids, within the folder it is seen from. Replies and forwards go to a mail picked by
 * AnsweredMail, filing and marking go through CChosenMails, and starring covers the group.
 */
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/AnsweredMail.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/email/ui/menu/FilingItems.h"
#include "Postwerk/email/ui/menu/MoveToMenu.h"
#include "Postwerk/email/ui/reading/EMailDisplayForm.h"

namespace Varnu::PluginNS {
namespace {

// As in "menu/email_all.xml".
enum command_t {
    kOpen = 1,
    kReplyAll = 10,
    kReply,
    kForward,
    kReEdit,
    kMarkUnread = 20,
    kMarkRead,
    kStar,
    kUnstar,
    kTrash,
    kDelete,
    kArchive,
    kSpam,
    kNotSpam,
    kMoveTo,
};
// The order counts: all five are of one type, so two swapped entries would compile and exchange
// their commands.
constexpr filing_items_t kFiling{kTrash, kDelete, kSpam, kNotSpam, kArchive};

// `seen`: what has come while the menu was open is not meant.
void DoCommand(const CEMailMenuUtils::context_ptr& context, CApplicationResource& services, int groupId,
               int folderId, const id_set_t& seen, int command) {
    const auto group = services.EMailGroupManager()->GetGroup(groupId);
    std::vector<int> inFolder = group ? RecordIdsOf(MailsInFolder(*group, folderId)) : std::vector<int>();
    // If the menu opened on mails 4 and 5 and 6 has come since, {4, 5, 6} becomes {4, 5}.
    std::erase_if(inFolder, [&](int mailId) { return !seen.contains(mailId); });
    // Also covers a conversation that has gone, so group can be used without a check from here on.
    if (inFolder.empty())
        return;
    const CChosenMails chosen(context, folderId, inFolder);
    // The opposite set, from all folders: 6 in that case. AnsweredMail gets it along with the
    // group.
    auto unknown = RecordIdsOf<id_set_t>(group->GetEMailList());
    std::erase_if(unknown, [&](int mailId) { return seen.contains(mailId); });
    const auto newest = AnsweredMail::Newest(*group, folderId, unknown),
               answered = AnsweredMail::Of(*group, folderId, unknown);
    const int newestId = newest ? newest->GetRecordId() : 0,
              answeredId = answered ? answered->GetRecordId() : 0;
    CEMailActionManager& actions = *services.EMailActionManager();
    switch (command) {
    case kOpen:
        // Posted with copies of the ids, so the form opens after this callback has returned.
        UILoop::Post([=] { DisplayEMailInForm(context, groupId, folderId); });
        return;
    case kReplyAll:
        return actions.ReplyAllUsingEMail(answeredId);
    case kReply:
        return actions.Reply(answeredId);
    case kForward:
        return actions.Forward(answeredId);
    case kReEdit:
        return actions.ReEdit(newestId);
    case kMarkUnread:
        return chosen.MarkRead(false);
    case kMarkRead: // in every folder, or the row would stay unread
        return CChosenMails(context, 0, seen).MarkRead(true);
    case kStar:
    case kUnstar:
        return actions.MakeStarredForGroup(groupId, folderId, command == kStar);
    default:
        return kFiling.CarryOut(command, chosen);
    }
}

} // namespace

void CEMailMenuUtils::PopupForEmailGroup(const context_ptr& context, int groupId, int folderId,
                                         const boost::function<void()>& closed) {
    const auto services = context->AppRes();
    const auto group = services ? services->EMailGroupManager()->GetGroup(groupId) : nullptr;
    if (!group)
        return;
    const auto folders = services->EMailFolderMapping();
    const CChosenMails chosen(context, folderId, RecordIdsOf(MailsInFolder(*group, folderId)));
    // For folder 0 this is the type of the folder that chosen has found, so a search result that
    // lies wholly in junk is offered kNotSpam.
    const int type = chosen.GetFolderType();

    CAccountMenu menu(context, "menu/email_all.xml");
    menu.KeepOneOf(group->IsAllReaded(), kMarkUnread, kMarkRead);
    menu.KeepOneOf(group->IsStarred(), kUnstar, kStar);
    menu.KeepOneOf(type == folder_junk, kNotSpam, kSpam);
    // In the sent folder the line above has kept kSpam and removed kNotSpam; this removes the
    // other too.
    menu.KeepOnlyIf(type != folder_sent, kSpam);
    menu.KeepOnlyIf(type != folder_trash, kTrash);
    menu.KeepOnlyIf(folders->GetFolderId(folder_allmail) && chosen.CanBeArchived(), kArchive);
    MoveToMenu::Fill(menu, kMoveTo, *services, [&](int id) { return id == chosen.GetFolderId(); });
    // Holds the mails of all folders, as marking read needs them; DoCommand cuts them down to the
    // folder for the rest.
    menu.Popup(
        [=, seen = RecordIdsOf<id_set_t>(group->GetEMailList())](CApplicationResource& now, int command) {
            DoCommand(context, now, groupId, folderId, seen, command);
        },
        closed);
}

} // namespace Varnu::PluginNS
