// Marks, and the start of answers. What takes mail out of a folder lies in MoveActions.cpp.
#include "Postwerk/email/sync/action/EMailActionManager.h"

#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/context/PostToAccount.h"
#include "Postwerk/email/model/DownloadRequests.h"
#include "Postwerk/email/model/mail/AnsweredMail.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/store/EMailDatabaseManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/store/bean/BeanId.h"
#include "Postwerk/notify/EMailActionMessagePanel.h"

namespace Varnu::PluginNS {

namespace {

using answer_t = void (IEMailReplyAction::*)(int);

// The member pointer lets one function serve all four kinds of answer. Pointer and mail id are
// copied into the task, because the caller has returned by the time the reply manager is asked.
// The id isn't checked here.
void PostAnswer(const boost::shared_ptr<CEMailContext>& context, answer_t answer, int mailId) {
    PostToAccount(context, [=](CApplicationResource& services) {
        (*services.EMailReplyManager<IEMailReplyAction>().*answer)(mailId);
    });
}

// The compose window opens at once, and the files arrive while it is open.
void PostAnswerWithFiles(const boost::shared_ptr<CEMailContext>& context, answer_t answer, int mailId) {
    const auto services = context->AppRes();
    // One null check below covers both a context without services and an unknown mail id; either
    // way no window opens and nothing is requested.
    const auto mail = services ? services->EMailInfoManager()->GetEMail(mailId) : nullptr;
    if (!mail)
        return;
    PostAnswer(context, answer, mailId);
    email_part_list_t missing;
    mail->GetAllPartList(missing);
    // What stays in the list are the parts without content: of three parts with one empty, only
    // that one is requested. When none is empty, the person sees no notice.
    std::erase_if(missing, [](const auto& part) { return !part->IsEmpty(); });
    if (missing.empty())
        return;
    UI::EMailActionMessagePanel::DisplayEMailActionError(
        LangUtils::GetMText("Attachment not download, please wait ..."));
    for (const auto& part : missing)
        services->EMailPartRequestQueue<IEMailPartRequests>()->Push(mailId, part->GetPartId());
}

} // namespace

// The writer leaves alone what has the mark.
void CEMailActionManager::MakeEMailAsReaded(const mail_ids_t& mailIds, bool read) {
    // An empty list takes the null branch, so the context isn't even asked for its services.
    if (const auto services = mailIds.empty() ? nullptr : GetContext()->AppRes())
        services->EMailSyncToDbLoop()->ASyncSetEMailListReaded(mailIds, read);
}

// To look for them would take the UI thread too long.
void CEMailActionManager::MakeAllReaded(int folderId, unsigned endUid) {
    // The task keeps the context and asks it for the services only when it runs on the write loop,
    // since the account may have lost them by then.
    const auto work = [=, context = GetContext()] {
        const auto services = context->AppRes();
        if (!services)
            return;
        const auto store = services->EMailDatabaseWriteManager();
        // The unread mails of the whole folder are taken first, and those from endUid upwards are
        // then struck out; the 0 leaves that range open at its end. With endUid 10, unread UIDs 5
        // and 12 leave only the mail with 5. Striking out goes by mail, so one that also has a
        // copy in the upper range stays unread.
        EMailNS::id_set_t unread = store->GetUnreadEMails(folderId);
        if (endUid != 0)
            for (const auto& link : store->QueryEMailFolderLinkList(folderId, endUid, 0))
                unread.erase(link->emailRecordId);
        services->EMailSyncToDbLoop()->ASyncSetEMailListReaded({unread.begin(), unread.end()}, true);
    };
    EMailNS::CEMailWriteDatabaseLoop::GetInstance()->SafePost(work,
                                                              EMailNS::CEMailWriteDatabaseLoop::kUrgent);
}

void CEMailActionManager::MakeStarred(const mail_ids_t& mailIds, bool starred) {
    if (const auto services = mailIds.empty() ? nullptr : GetContext()->AppRes())
        services->EMailSyncToDbLoop()->ASyncMakeStarred({mailIds.begin(), mailIds.end()}, starred);
}

void CEMailActionManager::MakeStarredForGroup(int groupId, int folderId, bool starred) {
    const auto services = GetContext()->AppRes();
    const auto group = services ? services->EMailGroupManager()->GetGroup(groupId) : nullptr;
    if (!group)
        return;
    mail_ids_t mailIds;
    group->GetEMailIdList(mailIds);
    // In a conversation of four mails, starring thus passes on one id and unstarring all four. If
    // Newest finds no mail for the folder, the full list stays and each of them gets the star.
    if (const auto shown = starred ? AnsweredMail::Newest(*group, folderId) : nullptr)
        mailIds = {EMailNS::CEMailContentBeanID(shown->GetRecordId())};
    MakeStarred(mailIds, starred);
}

void CEMailActionManager::Reply(int mailId) {
    PostAnswer(GetContext(), &IEMailReplyAction::ReplyEMail, mailId);
}

void CEMailActionManager::ReplyAllUsingEMail(int mailId) {
    PostAnswer(GetContext(), &IEMailReplyAction::ReplyAllEMail, mailId);
}

// A forwarded mail takes its files along, so the missing parts are requested, which the two
// replies above don't do. An unknown id ends in PostAnswerWithFiles and never reaches the reply
// manager.
void CEMailActionManager::Forward(int mailId) {
    PostAnswerWithFiles(GetContext(), &IEMailReplyAction::ForwardEMail, mailId);
}

void CEMailActionManager::ReEdit(int mailId) {
    PostAnswerWithFiles(GetContext(), &IEMailReplyAction::ReEditEmail, mailId);
}

} // namespace Varnu::PluginNS
