/*
 * Opens the menu of one mail and carries out what is picked. PopupForEMail uses the mail's flags,
 * folder links and attachment count to decide which items stay. The pick arrives after that call
 * has returned, with the mail known by its id alone, so DoCommand looks it up anew. From there the
 * command goes to a manager, to CChosenMails, to a posted task or, for whatever is left, to the
 * shared filing items.
 */
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/email/model/folder/EMailFolderLinkInfo.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/send/reply/EMailReplyManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "Postwerk/email/sync/download/EMailAttachmentMonitor.h"
#include "Postwerk/email/ui/editor/EMailEditorAction.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/email/ui/menu/FilingItems.h"
#include "Postwerk/email/ui/menu/MoveToMenu.h"
#include "Postwerk/email/ui/print/EMailPrintForm.h"
#include "Postwerk/email/ui/reading/EMailSourceForm.h"
#include "Postwerk/helper/Questions.h"

namespace Varnu::PluginNS {
namespace {

using context_ptr = CEMailMenuUtils::context_ptr;

// As in "menu/single_email_menu.xml".
enum command_t {
    kReplyAll = 1,
    kReply,
    kForward,
    kReEdit,
    kMarkRead = 10,
    kMarkUnread,
    kStar,
    kUnstar,
    kTrash = 20,
    kDelete,
    kArchive,
    kSpam,
    kNotSpam,
    kMoveTo,
    kForget,
    kSource = 30,
    kPrint = 50,
    kSaveAttachments = 60,
    kAppointment = 90,
};
constexpr filing_items_t kFiling{kTrash, kDelete, kSpam, kNotSpam, kArchive};

void GetRawEMailSource(const context_ptr& context, const boost::shared_ptr<CEMailInfo>& mail) {
    const email_link_list_t links = mail ? mail->GetLinkList() : email_link_list_t();
    // A mail that is gone and one without a link end in the same message, as neither has a folder
    // to fetch from.
    if (links.empty())
        UILoop::Post([] { Inform("no such email."); });
    else
        UILoop::Post([context, folderId = links.front()->GetFolderId(), uid = links.front()->GetUID()] {
            // Folder id and UID were copied from the first link beforehand, so this task doesn't
            // depend on the mail or its links lasting until it runs.
            RequestAndDisplayEMailSource(context, folderId, uid);
        });
}

void DoCommand(const context_ptr& context, CApplicationResource& services, int mailId, int folderId,
               int command) {
    // Who throws a mail to himself away for good doesn't mean the one in Sent. Archived, it leaves where it
    // is seen, which needn't be the inbox.
    const CChosenMails chosen(context, command == kDelete || command == kArchive ? folderId : 0,
                              std::vector{mailId});
    // May be null, since the mail can go while the menu is open. The cases that use it check for
    // that; the others pass the id on.
    const auto mail = services.EMailInfoManager()->GetEMail(mailId);
    switch (command) {
    case kReplyAll:
        return services.EMailReplyManager()->ReplyAllEMail(mailId);
    case kReply:
        return services.EMailReplyManager()->ReplyEMail(mailId);
    case kForward:
        return services.EMailActionManager()->Forward(mailId);
    case kReEdit:
        return services.EMailActionManager()->ReEdit(mailId);
    case kMarkRead:
    case kMarkUnread:
        // The menu keeps one item of the pair, and which one was picked gives the state to set:
        // true for kMarkRead, false for kMarkUnread.
        return chosen.MarkRead(command == kMarkRead);
    case kStar:
    case kUnstar:
        return chosen.Star(command == kStar);
    case kForget:
        return services.EMailSyncToDbLoop()->ASyncDeleteEMailContent(mailId);
    case kSource:
        return GetRawEMailSource(context, mail);
    case kPrint:
        // The task gets a clone, as it runs later, when the mail itself may have changed.
        if (mail)
            UILoop::Post([context, copy = mail->Clone()] { EMailPrintFormAction::Print(context, copy); });
        return;
    case kSaveAttachments:
        if (mail)
            services.EMailAttachmentMonitor()->DownloadAllInUI(mail);
        return;
    case kAppointment:
        return IEMailEditorAction::CreateNewAppointment(context, mailId, -1);
    default:
        // The filing items end here, and so do the folders of the "Move to" sub-menu, whose ids
        // from 201 up have no name in command_t.
        return kFiling.CarryOut(command, chosen);
    }
}

} // namespace

void CEMailMenuUtils::PopupForEMail(const context_ptr& context, int mailId, int folderId) {
    const auto services = context->AppRes();
    const auto mail = services ? services->EMailInfoManager()->GetEMail(mailId) : nullptr;
    if (!mail)
        return;
    const auto folders = services->EMailFolderMapping();
    const auto liesIn = [&](int type) { return mail->HasLinkItemFor(folders->GetFolderId(type)); };

    // If the mail has no link to folderId, it counts as seen from no folder. That 0 decides here
    // whether it can be archived and later reaches DoCommand as seenId.
    const CChosenMails seen(context, mail->HasLinkItemFor(folderId) ? folderId : 0, std::vector{mailId});

    CAccountMenu menu(context, "menu/single_email_menu.xml");
    menu.KeepOneOf(mail->IsReaded(), kMarkUnread, kMarkRead);
    menu.KeepOneOf(mail->IsStarred(), kUnstar, kStar);
    menu.KeepOneOf(liesIn(folder_junk), kNotSpam, kSpam);
    // Deleting for good stays on offer everywhere; just the move to the trash makes no sense for
    // what lies there.
    menu.KeepOnlyIf(!liesIn(folder_trash), kTrash);
    // Archiving needs an all-mail folder as its target. A mail that already lies there keeps the
    // item only if it has labels, and in either case CanBeArchived must agree.
    menu.KeepOnlyIf(folders->GetFolderId(folder_allmail) && (mail->HasLabels() || !liesIn(folder_allmail)) &&
                        seen.CanBeArchived(),
                    kArchive);
    menu.KeepOnlyIf(mail->GetAttachmentCount() > 0, kSaveAttachments);
    // Asks the mail's own links, so every folder it lies in is left out and not just the one it is
    // seen from.
    MoveToMenu::Fill(menu, kMoveTo, *services, [&](int id) { return mail->HasLinkItemFor(id); });
    // The lambda copies only what it names: the context and two ids. The mail and the services
    // used above aren't held while the menu is open; the services come in as an argument.
    menu.Popup([=, seenId = seen.GetFolderId()](CApplicationResource& now, int command) {
        DoCommand(context, now, mailId, seenId, command);
    });
}

} // namespace Varnu::PluginNS
