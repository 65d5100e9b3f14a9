/*
 * Takes one draft through its turn in the send loop. A mail left over from an earlier run is first
 * looked for on the server, while another goes straight to AttemptToSend. The result then becomes
 * a stored state, a decision drawn from the journal and a message to the person. The callbacks
 * hold the entry by shared_from_this, so it must belong to a shared_ptr before Send is called.
 */
#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/calendar/send/MeetingMail.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/EMailSendInfo.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/EMailSendingOpInfo.h"
#include "Postwerk/email/send/loop/SendAttempt.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/send/loop/SendReports.h"
#include "Postwerk/email/send/sent/EMailSentCheckQueue.h"
#include "Postwerk/email/send/sent/EmailDraftHandler.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/helper/TraceService.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/TipMessagePanel.h"

namespace Varnu::PluginNS {
namespace {

std::wstring DescribeLostMeetingReply(const std::wstring& subject, const std::wstring& reason) {
    constexpr std::pair<const char*, const char*> advice[] = {
        {"ACCEPTED:", "Please reaccept this meeting"},
        {"TENTATIVE:", "Please tentatively accept this meeting again"},
        {"DECLINED:", "Please recancel this meeting"}};
    // The prefixes are compared as translated, since the subject is in the person's language.
    // Where the translation leaves the text as it is, "DECLINED: Lunch" gives three lines: the
    // failure, the reason and "Please recancel this meeting". A subject that begins otherwise gets
    // the first two only.
    const std::wstring text = TextWith("%1% Fails to inform the organizer", subject) + L"\r\n" + reason;
    for (const auto& [prefix, request] : advice)
        if (subject.starts_with(LangUtils::GetMText(prefix)))
            return text + L"\r\n" + LangUtils::GetMText(request);
    return text;
}

// Sends one draft, records the outcome in its row and tells the person.
class COneEMailSendOp : public IEMailSendingOpInfo,
                        public boost::enable_shared_from_this<COneEMailSendOp>,
                        public CBaseContextObject {
public:
    // The entry works on what CopyForSending returns, as an attempt changes its draft: it attaches
    // the assembled message and may set new part keys.
    COneEMailSendOp(const boost::shared_ptr<CEMailContext>& context, const draft_ptr& draft)
        : CBaseContextObject(context)
        , m_draft(CopyForSending(draft)) {
        m_draft->SetContext(context);
    }

    void OnBeforeSending() override {
        if (!__IsWaiting())
            AnnounceSending(*m_draft);
    }
    std::string GetKey() override { return m_draft->GetEMailId(); }

    // A mail that waits in a restored backup may have been sent since.
    void Send(boost::function<void()> done) override {
        // Without services there is no journal to ask, and AttemptToSend answers with a null
        // result, so `done` still runs.
        const auto services = GetContext()->AppRes();
        if (!services || !services->EMailSendLoop()->GetJournal()->IsFromEarlierRun(GetKey()))
            return __Attempt(done);
        services->EMailSentCheckQueue()->AskServerFor(
            GetKey(), {}, [self = shared_from_this(), done](bool isThere) {
                const auto drafts = EMailNS::CEMailDraftManager::Of(self->GetContext());
                // A mail that is found has been delivered, so its draft is deleted and `done` lets
                // the loop go on, with no success message. If it isn't found, the usual attempt
                // follows.
                if (!isThere || !drafts)
                    return self->__Attempt(done);
                drafts->Delete(self->GetKey());
                CallCopy(done);
            });
    }

private:
    void __Attempt(const boost::function<void()>& done) {
        AttemptToSend(m_draft, {}, [self = shared_from_this(), done](mail_result_t result) {
            // A null result means that the draft was deleted or the account has no services:
            // nothing is recorded. `done` stands outside the guarded part, so that trouble in
            // recording the outcome doesn't hold up the mails behind this one.
            if (const auto services = self->GetContext()->AppRes(); services && result)
                GuardedCall([&] {
                    result->IsSuccess() ? self->__OnSendSuccess(*services)
                                        : self->__OnSendFailed(*services, *result);
                });
            CallCopy(done);
        });
    }

    // It has been tried before, and the person knows.
    bool __IsWaiting() {
        const auto services = GetContext()->AppRes();
        return services && services->EMailSendLoop()->GetJournal()->Get(GetKey()).again;
    }

    void __OnSendSuccess(CApplicationResource& services) {
        // The row is changed before anything else, so that trouble in a later step can't leave a
        // delivered mail stored as unsent.
        services.EMailDraftManager()->Change(GetKey(), [](CEMailDraftItemInfo& stored) {
            stored.SetState(send_state_sent);
            stored.SetReady(false);
        });
        // Guarded by itself: if the guests who were taken off can't be told, the steps below must
        // still follow for the mail that has gone.
        GuardedCall([&] { MeetingMail::TellWhoIsLeftOut(m_draft); });
        CEmailDraftHandler::CreateByDraftInfo(GetContext(), m_draft);
        services.EMailSentCheckQueue()->Push(m_draft);
        G::TipMessagePanel()->ShowMessage(LangUtils::GetMText("Email sent success"), 100);
    }

    void __OnSendFailed(CApplicationResource& services, IEMailErrorInfoWrapper& error) {
        // The error alone can't tell whether the server has the mail. CSendAttempt notes not_sent
        // when the server refuses, so a stage of handed_over here means that the connection failed
        // after the handover, and WhatNext has to know that.
        const auto record = services.EMailSendLoop()->GetJournal()->Get(GetKey());
        const unsent_t next = WhatNext(error, record.stage == send_record_t::handed_over, record);
        AskForPasswordIfRefused(GetContext(), error);
        // Only a first attempt is counted, or a mail that is tried again and again would be
        // reported each time.
        if (!__IsWaiting())
            __RecordUsage(error);

        std::wstring message = DescribeFailure(error);
        const auto& files = m_draft->GetAttachmentList();
        const auto meeting = std::ranges::find_if(files, [](const auto& file) { return file->IsCalendar(); });
        // The meeting is marked as undelivered only when the mail has failed for good. While it
        // may still go by itself, the person gets the plain reason. A meeting mail that is neither
        // a reply nor for guests left out keeps that reason too, but is marked all the same.
        if (meeting != files.end() && next == unsent_t::failed) {
            if ((*meeting)->GetFileType() == draft_file_meeting_reply)
                message = DescribeLostMeetingReply(m_draft->GetSubject(), message);
            else if (MeetingMail::IsForLeftOut(**meeting)) // its subject is that of the update
                message = LangUtils::GetMText("The update has been sent, but the guests you took off the "
                                              "meeting could not be told.") +
                          (L"\r\n" + message);
            __MarkMeetingUndelivered(services, (*meeting)->GetCID());
        }
        ReportUnsent(*m_draft, next, message);
    }

    void __MarkMeetingUndelivered(CApplicationResource& services, const std::string& meetingId) {
        services.EMailSyncToDbLoop()->ASyncUpdateMeetingResponseSync(
            meetingId, GetContext()->EMailAccountManager()->GetAccount(), EMailNS::response_sync_failed);
        // Several mails may belong to one meeting. Their keys are gathered first, so that the
        // windows are told once for all of them, and not at all when there are none.
        std::unordered_set<int> mailIds;
        for (const auto& mail : services.EMailDatabaseManager()->QueryEmailsByMeetingId(meetingId))
            mailIds.insert(mail->SessionKey());
        if (!mailIds.empty())
            GetContext()->UINotifyManager()->onEMailCalendarChanged.Fire(mailIds);
    }

    void __RecordUsage(IEMailErrorInfoWrapper& error) {
        TraceService::PostEvent(*GetContext()->EMailAccountManager(),
                                {{"action", "common send"},
                                 {"error_code", std::to_string(error.GetCode())},
                                 {"detail_info", error.Dump()},
                                 {"OS", "Mac"}});
    }

    const draft_ptr m_draft;
};

} // namespace

boost::shared_ptr<IEMailSendingOpInfo> CreateOneEMailSendOp(const boost::shared_ptr<CEMailContext>& context,
                                                            const draft_ptr& draft) {
    return boost::make_shared<COneEMailSendOp>(context, draft);
}

} // namespace Varnu::PluginNS
