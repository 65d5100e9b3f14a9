/*
 * Sends a draft's individual copies as a chain of callbacks: __SendNext takes the first waiting
 * copy, __Attempt sends it, and the result leads back to __SendNext until no copy is left or the
 * run is stopped. Successes are noted in the stored draft through the draft manager, failures are
 * collected and reported together at the end, after which the caller's callback runs. The whole
 * chain works on the UI state of one mail, known by its key.
 */
#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/context/ApplicationResource.h"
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
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/TipMessagePanel.h"

#include <boost/algorithm/string/case_conv.hpp>
#include <boost/algorithm/string/join.hpp>

#include <deque>

namespace Varnu::PluginNS {
namespace {

// Lower case, since this is the key of a recipient in the journal and in questions to the server;
// RecipientOf keeps the spelling for the person and for the draft's list of served recipients.
std::string AddressOf(CEMailDraftItemInfo& copy) {
    const auto& to = copy.GetTo()->GetList();
    return to.empty() ? "" : boost::to_lower_copy(to.front()->GetEMail());
}

std::wstring RecipientOf(CEMailDraftItemInfo& copy) {
    const auto& to = copy.GetTo()->GetList();
    return to.empty() ? L"" : CCodecConvertHelper::Utf8ToUnicode(to.front()->GetEMail());
}

constexpr int kMostRefused = 3; // in a row: such a server wants none of them

// The mail layer sees to it that the refusal of a recipient names the address.
bool IsAboutRecipient(IEMailErrorInfoWrapper& error, CEMailDraftItemInfo& copy) {
    // Without a response code the failure isn't put down to the recipient. The copy must have an
    // entry in To, as the first one is read unchecked.
    return error.GetResponseCode() != 0 &&
           error.GetSmtpError().find(copy.GetTo()->GetList().front()->GetEMail()) != std::string::npos;
}

// Sends the individual copies of a draft one after the other. One whose recipient is refused for good is left
// out; any other failure ends the run. Each served recipient is noted in the draft, so that sending it again
// reaches only those who lack it. The Sent folder gets one copy for all.
class CBatchEMailSendOp : public IEMailSendingOpInfo,
                          public boost::enable_shared_from_this<CBatchEMailSendOp>,
                          public CBaseContextObject {
public:
    CBatchEMailSendOp(const boost::shared_ptr<CEMailContext>& context, const std::vector<draft_ptr>& copies,
                      const std::string& key)
        : CBaseContextObject(context)
        , m_copies(copies.begin(), copies.end())
        , m_key(key) {}

    std::string GetKey() override { return m_key; }

    void OnBeforeSending() override {
        if (const auto signals = GetContext()->UINotifyManager())
            m_abort =
                signals->onAbortSendingEMailList.Add([this](const std::string& key, const std::string&, int) {
                    // The signal is fired for other mails too, so the key is compared.
                    if (key == m_key)
                        __GiveUp();
                });
        // The empty address marks a state of the mail as a whole, not of one recipient.
        __TellState(L"", state_fine, LangUtils::GetMText("Prepare sending..."));
    }

    // Some copies of a mail that waits in a restored backup may have been sent since.
    void Send(boost::function<void()> done) override {
        m_done = done;
        const auto services = GetContext()->AppRes();
        if (!services || !services->EMailSendLoop()->GetJournal()->IsFromEarlierRun(m_key))
            return __SendNext();
        // The first question names no recipient. Only if the server knows the mail at all is it
        // asked about each single copy later.
        services->EMailSentCheckQueue()->AskServerFor(m_key, {}, [self = shared_from_this()](bool isThere) {
            self->m_asksServer = isThere;
            self->__SendNext();
        });
    }

private:
    // These numbers go out through onSendStateChanged as plain ints, so its listeners depend on
    // them.
    enum state_t : int { state_failed = -1, state_started, state_fine };

    void __SendNext() {
        if (m_copies.empty() || !m_keepSending || !GetContext()->AppRes()) {
            // The report comes before the callback, while the caller still waits for this
            // operation. Emptying m_done first means that it can't be called twice and that
            // nothing it captured is held any longer.
            GuardedCall([this] { __ReportFailures(); });
            return CallCopy(std::exchange(m_done, {}));
        }
        const auto copy = CopyForSending(m_copies.front());
        m_copies.pop_front();
        // All copies carry the draft's own id, so the recipient's address is what tells them apart
        // in the journal and on the server.
        copy->SetGuid(m_key);
        if (!m_asksServer)
            return __Attempt(copy);
        GetContext()->AppRes()->EMailSentCheckQueue()->AskServerFor(
            m_key, AddressOf(*copy), [self = shared_from_this(), copy](bool isThere) {
                if (!isThere || !self->GetContext()->AppRes())
                    return self->__Attempt(copy);
                // The copy was sent in an earlier run: it counts as served and is not sent again.
                self->__NoteServed(*copy);
                self->__SendNext();
            });
    }

    void __Attempt(const draft_ptr& copy) {
        const auto services = GetContext()->AppRes();
        if (services && !services->EMailSendLoop()->GetJournal()->Get(m_key).again)
            AnnounceSending(*copy);
        __TellState(RecipientOf(*copy), state_started, L"");
        AttemptToSend(copy, AddressOf(*copy), [self = shared_from_this(), copy](mail_result_t result) {
            GuardedCall([&] {
                // Without a result, or once the account has stopped, no further copy is started;
                // the ones left stay in m_copies.
                if (!result || !self->GetContext()->AppRes())
                    self->m_keepSending = false;
                else
                    result->IsSuccess() ? self->__OnSendSuccess(*copy) : self->__OnSendFailed(*copy, *result);
            });
            // Stands outside the guarded part, because each attempt must lead back here: otherwise
            // the chain would break off and the caller's callback would never run.
            self->__SendNext();
        });
    }

    // The callers make sure that the account's services are still there. The copy has already left
    // m_copies, so an empty queue means that it was the last.
    void __NoteServed(CEMailDraftItemInfo& copy) {
        const auto services = GetContext()->AppRes();
        const bool isLast = m_copies.empty() && m_failures.empty();
        services->EMailDraftManager()->Change(
            m_key, [&](CEMailDraftItemInfo& source) { source.AddSent(RecipientOf(copy)); });
        // Filing waits until the last recipient is noted. With three copies of which one was
        // refused, m_failures isn't empty at the end, and the mail isn't filed by this run.
        if (isLast)
            services->EMailSentCheckQueue()->FileIndividual(m_key);
    }

    void __OnSendSuccess(CEMailDraftItemInfo& copy) {
        m_refusedInARow = 0;
        __NoteServed(copy);
        __Report(copy, state_fine, TextWith("EMail Sending success:%1%", copy.GetSubject()));
    }

    void __OnSendFailed(CEMailDraftItemInfo& copy, IEMailErrorInfoWrapper& error) {
        const auto& journal = GetContext()->AppRes()->EMailSendLoop()->GetJournal();
        // The stage belongs to this recipient's record, while the record passed to WhatNext below
        // is that of the whole mail.
        const auto stage = journal->Get(m_key, AddressOf(copy)).stage;
        AskForPasswordIfRefused(GetContext(), error);
        const std::wstring reason = DescribeFailure(error);
        __TellState(RecipientOf(copy), state_failed, reason);
        m_failures.push_back(RecipientOf(copy) + L": " + reason);
        m_next = WhatNext(error, stage == send_record_t::handed_over, journal->Get(m_key));
        // The counter rises only when the other conditions hold. Two refused recipients in a row
        // make it 1 and 2, and the run goes on; the third makes it 3 and ends it, unless a success
        // in between has set it back to 0. A run that the person has aborted stays stopped.
        m_keepSending = m_keepSending && m_next == unsent_t::failed && IsAboutRecipient(error, copy) &&
                        ++m_refusedInARow < kMostRefused;
    }

    void __ReportFailures() {
        const auto drafts = EMailNS::CEMailDraftManager::Of(GetContext());
        // Read anew, so that GetSent includes the recipients noted during this run.
        const auto source = drafts && !m_failures.empty() ? drafts->GetExists(m_key) : nullptr;
        if (!source) // it was deleted meanwhile
            return;
        // Copies left over mean that the run ended early: if five were queued and the second
        // failed for a reason other than its recipient, this counts three. The other sentence
        // needs a served recipient, or there would be no others to speak of.
        if (!m_copies.empty())
            m_failures.push_back(
                TextWith("Others who have not got it yet: %1%", std::to_wstring(m_copies.size())));
        else if (!source->GetSent().empty())
            m_failures.push_back(LangUtils::GetMText("All others have got it."));
        ReportUnsent(*source, m_next, boost::join(m_failures, L"\n"));
    }

    void __GiveUp() {
        // Keeps further copies from starting. One that is already being sent runs to its end, and
        // its result is still noted before the run closes.
        m_keepSending = false;
        if (const auto drafts = EMailNS::CEMailDraftManager::Of(GetContext()))
            drafts->Change(m_key, [](CEMailDraftItemInfo& source) { source.SetState(send_state_failed); });
    }

    void __Report(CEMailDraftItemInfo& copy, state_t state, const std::wstring& text) {
        G::TipMessagePanel()->ShowMessage(text, 100);
        __TellState(RecipientOf(copy), state, text);
    }

    void __TellState(const std::wstring& address, int state, const std::wstring& text) {
        if (const auto signals = GetContext()->UINotifyManager())
            signals->onSendStateChanged.Fire(m_key, address, state, text);
    }

    std::deque<draft_ptr> m_copies; // not started yet
    const std::string m_key;
    std::vector<std::wstring> m_failures; // for the person
    unsent_t m_next = unsent_t::failed;   // after the last of them
    int m_refusedInARow = 0;
    bool m_keepSending = true;
    bool m_asksServer = false; // for each recipient, whether its Sent folder holds the copy
    UI::CTypedNotifyWrapper m_abort;
    boost::function<void()> m_done;
};

} // namespace

boost::shared_ptr<IEMailSendingOpInfo> CreateBatchEMailSendOp(const boost::shared_ptr<CEMailContext>& context,
                                                              const std::vector<draft_ptr>& copies,
                                                              const std::string& key) {
    // The operation must be owned by a shared_ptr before Send is called, since its callbacks keep
    // it alive through shared_from_this.
    return boost::make_shared<CBatchEMailSendOp>(context, copies, key);
}

} // namespace Varnu::PluginNS
