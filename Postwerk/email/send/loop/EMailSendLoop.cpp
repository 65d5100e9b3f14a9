/*
 * Sends the outgoing mails of an account one after another. SendEMail stores a draft and puts it
 * into the queue; the front operation is under way, and its end, posted to the UI loop, removes it
 * and starts the next. What did not go is looked up in the journal, and Resume, the retry timer
 * and the signals of the account bring it back through __TakeUp. After a refused sign-in __TakeUp
 * sends nothing until the settings have another revision or a mail ends without such a refusal.
 * Stop ends all this for good.
 */
#include "Postwerk/email/send/loop/EMailSendLoop.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/BatchEMailSendOpView.h"
#include "Postwerk/email/send/loop/EMailSendInfo.h"
#include "Postwerk/email/send/loop/EMailSendingOpInfo.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/send/loop/SendReports.h"
#include "Postwerk/email/send/sent/EMailSentCheckQueue.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/sync/connection/EMailInfoConfig.h"
#include "Postwerk/email/sync/connection/EMailNetworkManager.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

#include <boost/enable_shared_from_this.hpp>
#include <boost/make_shared.hpp>

#include <deque>

namespace Varnu::PluginNS {
namespace {

constexpr int kFirstRetryDelay = 60'000, kLongestRetryDelay = 16 * kFirstRetryDelay, // milliseconds
    kPasswordCheckDelay = 2000;

int SignInOf(const boost::shared_ptr<CEMailContext>& context) {
    const auto network = IEMailNetworkManager::Of(context);
    return network ? network->GetCurrentConfig()->GetRevision() : 0;
}

// In small letters, without the account itself, which many put into Bcc each time.
std::set<std::string> RecipientsOf(CEMailDraftItemInfo& draft) {
    std::set<std::string> addresses;
    for (const auto& list : {draft.GetTo(), draft.GetCc(), draft.GetBcc()})
        for (const auto& entry : list->GetList()) {
            addresses.insert(AsciiText::Lower(entry->GetEMail()));
            for (const std::string& member : entry->GetLabelAddrList())
                addresses.insert(AsciiText::Lower(member));
        }
    // A label without an address of its own can leave an empty string, which would make any two
    // mails to groups look as if they shared a recipient.
    addresses.erase("");
    if (const auto account = draft.GetContext()->EMailAccountManager())
        addresses.erase(AsciiText::Lower(account->GetAccount()));
    return addresses;
}

// The program ended before it was noted why the mail has failed, and whether it goes by itself.
bool IsUnexplained(const CEMailDraftItemInfo& draft, const send_record_t& record) {
    return draft.GetState() == send_state_failed && record.turn != 0 && record.reason.empty();
}

class CEMailSendLoop : public IEMailSendLoop, public boost::enable_shared_from_this<CEMailSendLoop> {
public:
    using IEMailSendLoop::IEMailSendLoop;

    void Stop() override {
        // The queue stays as it is: the operation under way may still end, but __Start begins no
        // further one. Timer and signals hold a bare pointer to this object and therefore have to
        // be let go.
        m_stopped = true;
        m_lineChanged = {};
        m_receiveMail = {};
        m_retry.StopDelayPost();
    }

    void SendEMail(const draft_ptr& draft) override {
        const auto drafts = EMailNS::CEMailDraftManager::Of(GetContext());
        if (!drafts)
            return;
        draft->SetState(send_state_waiting);
        draft->SetReady(true);
        if (draft->GetCreateDate() == 0)
            draft->SetCreateTime(TimeHelper::Now());
        const std::string former = draft->GetEMailId();
        const bool isAnother = GetJournal()->Get(former).stage == send_record_t::changed;
        if (isAnother) { // a server or a reader may drop the second mail of an id
            draft->SetGuid(CEMailDraftItemInfo::NewId());
            GetJournal()->Inherit(draft->GetEMailId(), *GetJournal(), former);
        }
        // The new one is stored before the former is deleted, so the mail is at no moment without
        // a stored draft.
        drafts->Store(draft);
        if (isAnother)
            drafts->Delete(former);
        GetJournal()->Begin(draft->GetEMailId());
        // Earlier mails to the same people enter the queue first, then this one, then the rest.
        // __Send does not ask __AwaitsPassword, so a mail the person sends is tried even after a
        // refused sign-in.
        __TakeUp(__ListEarlierToSame(*draft));
        __Send(draft);
        SendWaiting();
    }

    bool Discard(const std::vector<draft_ptr>& drafts) override;
    bool SendEMailList(const std::vector<draft_ptr>& drafts, const std::string& key) override {
        // The key is the id of the original draft, not of a copy, so IsSending finds the whole
        // batch by it.
        __Enqueue(CreateBatchEMailSendOp(GetContext(), drafts, key));
        return true;
    }
    // What stands behind that mail would be refused as well.
    void AwaitPassword() override {
        if (const auto network = IEMailNetworkManager::Of(GetContext()))
            m_refusedSignIn = network->GetCurrentConfig()->GetSendingRevision();
        m_isRefused = true;
        const auto drafts = EMailNS::CEMailDraftManager::Of(GetContext());
        // The front is under way and remains; the rest is taken off from the back and gets the
        // front's reason, which therefore has to be in the journal already. If the settings have
        // changed since that attempt, the revisions differ and the queue stays, as the others may
        // get through.
        for (; drafts && __AwaitsPassword() && m_queue.size() > 1; m_queue.pop_back()) {
            const std::string id = m_queue.back()->GetKey(),
                              reason = GetJournal()->Get(m_queue.front()->GetKey()).reason;
            GetJournal()->Put(id, {}, {.reason = reason, .again = true});
            drafts->Change(id, [](auto& stored) { stored.SetState(send_state_failed); });
        }
    }
    bool IsSending(const std::string& key) override {
        return std::ranges::any_of(m_queue,
                                   [&](const auto& operation) { return operation->GetKey() == key; });
    }
    bool IsBusy() override {
        return !m_stopped && std::ranges::any_of(m_queue, [this](const auto& operation) {
            return !GetJournal()->Get(operation->GetKey()).again;
        });
    }

    void Resume() override;
    void SendWaiting() override { __TakeUp(GetJournal()->ListWaiting()); }

    const boost::shared_ptr<CSendJournal>& GetJournal() override {
        if (!m_journal)
            m_journal = CSendJournal::CreateOne(GetContext());
        return m_journal;
    }

private:
    using operation_ptr = boost::shared_ptr<IEMailSendingOpInfo>;

    void __TakeUp(std::vector<std::string> draftIds);
    bool __FileServed(const draft_ptr& draft);

    // What waits for others may be large, or the server may need long to say no.
    std::vector<std::string> __ListEarlierToSame(CEMailDraftItemInfo& draft) {
        const auto drafts = EMailNS::CEMailDraftManager::Of(GetContext());
        const auto people = RecipientsOf(draft);
        auto waiting = GetJournal()->ListWaiting();
        // What remains shares at least one address with the new mail: if that goes to Ann and Bob,
        // a waiting one to Bob and Carl stays in the list, one to Carl alone is dropped. Ids whose
        // draft no longer exists go, too.
        std::erase_if(waiting, [&](const std::string& id) {
            const auto earlier = drafts->GetExists(id);
            return !earlier || std::ranges::none_of(RecipientsOf(*earlier), [&](const auto& address) {
                return people.contains(address);
            });
        });
        return waiting;
    }

    void __Send(const draft_ptr& draft) {
        if (draft->GetDraftType() != draft_type_individually)
            return __Enqueue(CreateOneEMailSendOp(GetContext(), draft));
        const auto copies = IBatchEMailSendOpViewAction::CreateNew(GetContext());
        copies->Attach(draft);
        copies->DoWhenGotHtml();
    }

    void __Enqueue(const operation_ptr& operation) {
        operation->OnBeforeSending();
        m_queue.push_back(operation);
        if (m_queue.size() == 1)
            __Start();
    }

    void __Start() {
        if (m_stopped || m_queue.empty())
            return;
        // Weak pointers, so a late answer keeps neither the loop nor the operation alive. The post
        // brings it to the UI thread and, even if Send answers at once, lets Send return before
        // the queue changes.
        m_queue.front()->Send([loop = weak_from_this(), operation = boost::weak_ptr(m_queue.front())] {
            UILoop::Post([loop, operation] {
                if (const auto self = loop.lock())
                    self->__OnDone(operation.lock());
            });
        });
    }

    void __OnDone(const operation_ptr& operation) {
        // A second answer, or one whose operation no longer exists, must not take the next mail
        // from the queue.
        if (m_queue.empty() || m_queue.front() != operation)
            return;
        m_queue.pop_front();
        // The flag belongs to the mail that has just ended and is cleared for the next. One that
        // ended without a refusal lifts the block, so the others are tried again.
        if (!std::exchange(m_isRefused, false)) // a server takes later what it has refused when it was busy
            m_refusedSignIn.reset();
        __Start();
        __WatchWaiting();
    }

    // A server may close an account after several wrong ones.
    bool __AwaitsPassword() { return m_refusedSignIn == SignInOf(GetContext()); }

    void __WatchWaiting() {
        if (!m_queue.empty() || m_stopped)
            return;
        if (GetJournal()->ListWaiting().empty())
            return __ForgetPause();
        m_retry.SetCallback([this] { SendWaiting(); });
        // After a refusal this is a check, not an attempt: every two seconds the timer runs
        // SendWaiting, and __TakeUp compares the revisions without asking the server and comes
        // back here, until they differ.
        if (m_refusedSignIn) // another one may have come before the refusal was heard
            return m_retry.StartDelayPost(kPasswordCheckDelay);
        if (m_retry.IsPending()) // a mail that fails in the meantime puts the others off no further
            return;
        // Used first, doubled after: the pauses run 1, 2, 4, 8 and 16 minutes and then stay at 16,
        // until __ForgetPause begins again with 1.
        m_retry.StartDelayPost(m_retryDelay);
        m_retryDelay = std::min(2 * m_retryDelay, kLongestRetryDelay);
    }

    void __ForgetPause() {
        m_retry.StopDelayPost();
        m_retryDelay = kFirstRetryDelay;
    }

    bool m_stopped = false, m_isTakingUp = false;
    std::deque<operation_ptr> m_queue; // the first is under way
    boost::shared_ptr<CSendJournal> m_journal;
    CDelayPostProxy m_retry;
    UI::CTypedNotifyWrapper m_lineChanged, m_receiveMail;
    int m_retryDelay = kFirstRetryDelay;
    bool m_isRefused = false; // what is under way
    // Revision of the settings that were refused. When empty it equals no revision, not even the 0
    // that SignInOf gives without a network.
    std::optional<int> m_refusedSignIn;
};

void CEMailSendLoop::Resume() {
    const auto services = GetContext()->AppRes();
    EMailNS::BeanListT<EMailNS::CEMailDraftBean> outbox;
    services->EMailDatabaseManager()->QueryDraftList(outbox);
    std::vector<std::string> unsent;
    const bool isLeftOver = GetContext()->IsFolderLeftOver();
    for (const auto& row : outbox) {
        // A change that was just made may not be in the row.
        const auto draft = services->EMailDraftManager()->GetExists(row->m_guid);
        const send_record_t record = GetJournal()->Get(row->m_guid);
        // Waiting mails and unexplained failures pass; in a left over folder also those marked
        // again, which are then told of and not sent.
        if (!draft || IsSending(row->m_guid) ||
            (draft->GetState() != send_state_waiting && !IsUnexplained(*draft, record) &&
             !(isLeftOver && record.again)))
            continue;
        // A new journal knows nothing of earlier attempts, and a mail handed over may have
        // arrived. Neither goes out again by itself, since the recipients might get it twice.
        if (GetJournal()->IsNew() || !GetJournal()->Find(row->m_guid, send_record_t::handed_over).empty())
            ReportUnsent(*draft, unsent_t::may_be_sent,
                         LangUtils::GetMText("The program ended while the mail was being sent."));
        else if (isLeftOver) // that may be months ago
            ReportUnsent(*draft, unsent_t::failed,
                         LangUtils::GetMText("It was written before the account was added again."));
        else
            unsent.insert(unsent.begin(), row->m_guid); // the rows begin with the newest
    }
    for (const std::string& id : GetJournal()->ListWaiting()) // without those that were just told of
        if (!std::ranges::count(unsent, id))
            unsent.push_back(id);
    // The next attempt may be a quarter of an hour away.
    if (const auto signals = GetContext()->UINotifyManager()) {
        m_receiveMail = signals->onReceiveMail.Add([this] { SendWaiting(); });
        m_lineChanged = signals->onAccountLineChanged.Add([this] {
            const auto network = GetContext()->NetworkSolution();
            if (!network || network->GetLine().state != account_line_t::SignedIn)
                return;
            for (const std::string& id : GetJournal()->ListHandedOver())
                GetContext()->AppRes()->EMailSentCheckQueue()->LookFor(id);
            __ForgetPause(); // the other server may take a moment longer
            SendWaiting();
        });
    }
    __TakeUp(unsent);
}

// Whoever has got an individual copy has it, so the Sent folder tells of them. False when nobody has.
bool CEMailSendLoop::__FileServed(const draft_ptr& draft) {
    const std::string id = draft->GetEMailId();
    if (draft->GetDraftType() != draft_type_individually || IsSending(id))
        return false;
    auto served = IBatchEMailSendOpViewAction::ListServed(draft);
    served.erase("");
    if (served.empty())
        return false;
    // Groups have to be expanded first, or a served member would not be found in the list and
    // would vanish from the filed mail.
    const auto to = CopyForSending(draft)->GetTo();
    std::erase_if(to->GetList(),
                  [&](const auto& entry) { return !served.contains(AsciiText::Lower(entry->GetEMail())); });
    const auto services = GetContext()->AppRes();
    services->EMailDraftManager()->Change(id, [&](CEMailDraftItemInfo& stored) { stored.SetTo(to); });
    services->EMailSentCheckQueue()->FileIndividual(id);
    return true;
}

// The organizer never hears of an answer among them, so it counts as not given.
bool CEMailSendLoop::Discard(const std::vector<draft_ptr>& drafts) {
    const auto services = GetContext()->AppRes();
    std::vector<std::string> ids;
    bool hasOneGone = false;
    for (const auto& draft : drafts) {
        // A mail that has gone is not deleted, but the others are still dealt with; the result is
        // false if there was one.
        const bool hasGone = draft->IsReady() && HasGone(draft->GetEMailId());
        hasOneGone |= hasGone;
        if (hasGone || __FileServed(draft))
            continue;
        ids.push_back(draft->GetEMailId());
        // If the answer may have reached the organizer, it stands, and the meeting is left as
        // answered.
        for (const auto& file : draft->GetAttachmentList())
            if (file->GetFileType() == draft_file_meeting_reply &&
                !GetJournal()->Get(draft->GetEMailId()).MayHaveArrived())
                services->EMailSyncToDbLoop()->ASyncUpdateMeetingResponse(
                    file->GetCID(), GetOwnAddress(*GetContext()), ical_response_needs_action);
    }
    services->EMailDraftManager()->DeleteList(ids);
    return !hasOneGone;
}

// A question to the person may stand meanwhile, during which the account may sign in again, or go.
void CEMailSendLoop::__TakeUp(std::vector<std::string> draftIds) {
    const auto drafts = EMailNS::CEMailDraftManager::Of(GetContext());
    // The question in __AskAboutUncertain can let timer and signals run on, which would come in
    // here a second time and queue mails out of turn.
    if (!drafts || m_stopped || m_isTakingUp)
        return;
    if (__AwaitsPassword())
        return __WatchWaiting();
    m_isTakingUp = true;
    // The deleter of a shared_ptr runs even for a null pointer, so the flag falls on every way
    // out, also by an exception; the captured pointer keeps the loop alive until then.
    const std::shared_ptr<void> atEnd(nullptr,
                                      [self = shared_from_this()](void*) { self->m_isTakingUp = false; });
    GetJournal()->SortByTurn(draftIds);
    for (const std::string& id : draftIds) {
        // Asked anew in each pass, as a question during the pass before may have changed all
        // three. A mail that is open in the editor is left untouched.
        if (m_stopped || IsSending(id) || IsBeingEdited(id))
            continue;
        const auto draft = drafts->GetExists(id);
        // A draft that is missing or not ready counts as saved and is not sent; its record is
        // emptied or dropped below.
        const int state = draft && draft->IsReady() ? draft->GetState() : send_state_saved;
        if (state == send_state_waiting || state == send_state_failed) {
            drafts->Change(id, [](CEMailDraftItemInfo& stored) { stored.SetState(send_state_waiting); });
            __Send(draft);
        } else if (draft) { // it was changed and saved, and has become an ordinary one
            GetJournal()->Put(id, {}, {});
            if (draft->IsReady()) // the person was told that it goes by itself
                ShowUnsent(*draft, LangUtils::GetMText(
                                       "It lies in Drafts, where you can open it and send it again."));
        } else {
            GetJournal()->Forget({id});
        }
    }
    // Nothing may have been queued, for instance when all the mails are being edited, and then
    // this is what starts the timer again.
    __WatchWaiting();
}

} // namespace

bool IEMailSendLoop::IsBeingEdited(const std::string& draftId) {
    const auto& isOpen = CAppActions::Table().isDraftOpen;
    return isOpen && isOpen(GetContext(), draftId);
}

bool IEMailSendLoop::HasGone(const std::string& draftId) {
    // A draft that no longer exists counts as gone just like a sent one, so callers cannot tell
    // the two apart.
    const auto draft = GetContext()->AppRes()->EMailDraftManager()->GetExists(draftId);
    return !draft || draft->GetState() == send_state_sent;
}

boost::shared_ptr<IEMailSendLoop> IEMailSendLoop::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailSendLoop>(context);
}

} // namespace Varnu::PluginNS
