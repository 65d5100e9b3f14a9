/*
 * Decides what becomes of a mail that could not be sent, and tells the person. WhatNext sorts the
 * error into an unsent_t, with the help of the mail's journal record. ReportUnsent then marks the
 * stored draft, writes the outcome to the journal and shows it, unless the person knows already.
 * The journal's "again" flag is what makes a mail go by itself later, and its put-off times limit
 * how long that is tried.
 */
#include "Postwerk/email/send/loop/SendReports.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/send/sent/EMailSentCheckQueue.h"
#include "Postwerk/email/sync/connection/EMailInfoConfig.h"
#include "Postwerk/email/sync/connection/EMailNetworkManager.h"
#include "Postwerk/email/sync/connection/SignInRecovery.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/TipMessagePanel.h"
#include "platform/mailwire/record/Result.h"

#include <boost/algorithm/string/predicate.hpp>
#include <boost/algorithm/string/replace.hpp>

namespace Varnu::PluginNS {
namespace {

using Mailwire::Fault;

// Null when the error says it better itself.
const char* WordsFor(Fault fault) {
    switch (fault) {
    case Fault::Connect:
        return "The mail server can't be reached.";
    case Fault::Certificate:
        return "No secure connection to the mail server could be made.";
    case Fault::Timeout:
        return "The mail server does not answer.";
    case Fault::Lost:
        return "The connection to the mail server broke.";
    case Fault::Stopped:
        return "The connection to the mail server was ended.";
    case Fault::Unreadable:
        return "The mail server's answer makes no sense.";
    default:
        return nullptr;
    }
}

// Nobody tries while the computer is off, asleep or without a network, so a longer pause counts as this one:
// a mail is given up after a day of tries, or after five days with one try each.
constexpr int kLongestPutOff = 24 * 3600, kLongestPause = kLongestPutOff / 5; // seconds

int PutOffFor(const send_record_t& mail) {
    // With 3600 seconds so far and the last put-off 600 seconds ago, this gives 4200. A night of
    // ten hours adds only 17280, and a clock that was set back adds 0. A mail never put off has 0.
    return mail.putOffAt == 0
               ? 0
               : mail.putOffFor + std::clamp(int(TimeHelper::Now()) - mail.putOffAt, 0, kLongestPause);
}

// Many servers say "not now" to a mistyped address as well, and to more recipients than they allow, some
// without the number for that.
bool IsPutOffForGood(IEMailErrorInfoWrapper& error, const send_record_t& mail) {
    const std::string answer = error.GetSmtpError();
    // The answer is compared from its start, so a number further on in the text doesn't count.
    return answer.starts_with("4.1.") || answer.starts_with("4.5.3") ||
           boost::istarts_with(answer, "too many recipients") || PutOffFor(mail) >= kLongestPutOff;
}

// What a weak line does, a network that wants the person to sign in first, or a server that doesn't want this
// mail.
bool HasBrokenOff(Fault fault) {
    return fault == Fault::Lost || fault == Fault::Timeout || fault == Fault::Certificate ||
           fault == Fault::Unreadable;
}

bool SignsInByOAuth(const boost::shared_ptr<CEMailContext>& context) {
    // Without a network manager the account is treated as one with a password.
    const auto network = IEMailNetworkManager::Of(context);
    return network && network->GetCurrentConfig()->IsOAuth();
}

const char* WhereItLies(unsent_t next, bool byOAuth) {
    switch (next) {
    case unsent_t::waiting:
    case unsent_t::put_off:
        return "It lies in Drafts and goes out by itself as soon as possible.";
    case unsent_t::without_password:
        return byOAuth ? "It lies in Drafts and goes out by itself as soon as you have signed in again."
                       : "It lies in Drafts and goes out by itself as soon as the account has the right "
                         "password.";
    case unsent_t::may_be_sent:
        return "The server may have taken it all the same. It lies in Drafts: ask the recipient before you "
               "send it again.";
    default:
        return "It lies in Drafts, where you can open it and send it again.";
    }
}

// The same while the full disk doesn't take the draft.
const char* WhereItWillLie(unsent_t next) {
    return next == unsent_t::waiting || next == unsent_t::put_off
               ? "It isn't saved yet. Once the disk has room, it goes out by itself, unless you quit before."
               : "It isn't saved yet. Once the disk has room, it comes into Drafts, unless you quit before.";
}

// The main window may show another account, whose drafts don't hold the mail.
std::wstring NameAccount(CEMailContext& context) {
    // With a single account there is nothing to tell apart. Otherwise the line brings its own line
    // break, as it is appended to the details.
    if (G::ContextManager()->GetList().size() < 2)
        return L"";
    return L"\n" + TextWith("Account: %1%", CCodecConvertHelper::Utf8ToUnicode(GetOwnAddress(context)));
}

} // namespace

std::wstring TextWith(const char* textId, const std::wstring& value) {
    // Only the first "%1%" is replaced, so one that stands in a subject or a server's answer is
    // shown as it is.
    return boost::replace_first_copy(std::wstring(LangUtils::GetMText(textId)), L"%1%", value);
}

void AnnounceSending(const CEMailDraftItemInfo& draft) {
    // The text is made before the post, as the draft is only a reference and may be gone when the
    // task runs.
    UILoop::Post([text = LangUtils::GetMText("Sending EMail :") + draft.GetSubject()] {
        G::TipMessagePanel()->ShowMessage(text, 0);
    });
}

std::wstring TellUnsent(const CEMailDraftItemInfo& draft, bool isUnsure) {
    const std::wstring subject = draft.GetSubject();
    return TextWith(isUnsure ? "Not known to be sent: %1%" : "Not sent: %1%",
                    subject.empty() ? LangUtils::GetMText("Untitled") : subject);
}

std::wstring DescribeFailure(IEMailErrorInfoWrapper& error) {
    // The code is a Fault only for a network error, so our own words are looked up for no other.
    const char* const words = error.IsNetworkError() ? WordsFor(Fault(error.GetCode())) : nullptr;
    // A response code means that the text comes from the server, so it is put into a sentence that
    // says so.
    if (!words && error.GetResponseCode() != 0) // anybody's words, who may ask for a password
        return TextWith("refused_by_server", CCodecConvertHelper::Utf8ToUnicode(error.GetSmtpError()));
    return LangUtils::GetMText(words ? words : error.GetSmtpError());
}

void ShowUnsent(CEMailDraftItemInfo& draft, const std::wstring& details, bool isUnsure) {
    const auto context = draft.GetContext();
    if (!G::ContextManager()->GetContext(context->GetContextId())) // removed, and the mail with it
        return;
    CAppActions::Table().showSendError(
        context, TellUnsent(draft, isUnsure) + L"\n" + details + NameAccount(*context), draft.GetEMailId());
}

void AskForPasswordIfRefused(const boost::shared_ptr<CEMailContext>& context, IEMailErrorInfoWrapper& error) {
    if (!CSignInRecovery::IsSendingRefused(error))
        return;
    // All that the task needs is taken from the context and the error now, since the error is only
    // borrowed for this call. The send loop is told to wait before the person is asked; for an
    // OAuth account nobody is asked.
    UILoop::Post([services = context->AppRes(), id = context->GetContextId(),
                  byOAuth = SignsInByOAuth(context),
                  text = CCodecConvertHelper::Utf8ToUnicode(error.GetSmtpError())] {
        if (services)
            services->EMailSendLoop()->AwaitPassword();
        if (!byOAuth)
            CAppActions::Table().askForPassword(id, text, false);
    });
}

unsent_t WhatNext(IEMailErrorInfoWrapper& error, bool isHandedOver, const send_record_t& mail) {
    // This goes before every look at the error: once the mail is handed over, even a clear network
    // fault doesn't tell whether it has arrived, and a further try could deliver it twice.
    if (isHandedOver)
        return unsent_t::may_be_sent;
    // A refused sign-in may carry a 4xx code as well, and would count as "not now" if this came
    // later.
    if (CSignInRecovery::IsSendingRefused(error))
        return unsent_t::without_password;
    // Any code from 400 to 499 gives 4, such as 421 or 450.
    const bool isNotNow = !error.IsNetworkError() && error.GetResponseCode() / 100 == 4;
    if (isNotNow || HasBrokenOff(Fault(error.GetCode())))
        return IsPutOffForGood(error, mail) ? unsent_t::failed : unsent_t::put_off;
    // These faults wait without a limit, as they don't add to the put-off time. What is not listed
    // is left to the person.
    switch (Fault(error.GetCode())) {
    case Fault::Connect:
    case Fault::Stopped:
    case Fault::Busy:
        return unsent_t::waiting;
    default:
        return unsent_t::failed;
    }
}

void ReportUnsent(CEMailDraftItemInfo& draft, unsent_t next, const std::wstring& reason) {
    const auto services = draft.GetContext()->AppRes();
    if (!services)
        return;
    const std::string& id = draft.GetEMailId();
    services->EMailDraftManager()->Change(id, [](auto& stored) { stored.SetState(send_state_failed); });

    const auto& journal = services->EMailSendLoop()->GetJournal();
    send_record_t record = journal->Get(id);
    // If a copy is already recorded as handed over, that record tells it, and the one of the whole
    // mail keeps its stage.
    if (next == unsent_t::may_be_sent && journal->Find(id, send_record_t::handed_over).empty())
        record.stage = send_record_t::handed_over;
    const bool byOAuth = SignsInByOAuth(draft.GetContext());
    const bool isWaiting = next == unsent_t::waiting || next == unsent_t::put_off;
    // Must be worked out before the record is changed below. Reach clears "again" at each attempt
    // but keeps putOffAt, so the second part recognizes a put-off mail that was tried once more. A
    // password account is told of each refusal.
    const bool isKnown = (record.again && (isWaiting || (byOAuth && next == unsent_t::without_password))) ||
                         (record.putOffAt != 0 && isWaiting);
    const std::wstring where = LangUtils::GetMText(WhereItLies(next, byOAuth));
    record.reason = CCodecConvertHelper::UnicodeToUtf8(reason + L" " + where);
    // For a failed or uncertain mail this clears the flag, so ListWaiting doesn't name it.
    record.again = isWaiting || next == unsent_t::without_password;
    if (next == unsent_t::put_off) {
        // Measured from the former putOffAt, so it has to come before that is set to now. The
        // first put-off gives 0 and only starts the clock.
        record.putOffFor = PutOffFor(record);
        record.putOffAt = TimeHelper::Now();
    }
    // Stored before the return below, so the reason and times are up to date even when nothing is
    // shown.
    journal->Put(id, {}, record);
    if (isKnown)
        return;
    const bool isUnsure = next == unsent_t::may_be_sent;
    if (isUnsure)
        services->EMailSentCheckQueue()->LookFor(id);
    // In the place of "Sending"; the window says the rest.
    G::TipMessagePanel()->ShowMessage(TellUnsent(draft, isUnsure), 100);
    // An uncertain mail keeps its own words, which warn against sending it again; those for an
    // unsaved draft don't.
    const bool isSaved = isUnsure || !services->EMailDraftManager()->IsOnlyInMemory(id);
    ShowUnsent(draft, reason + L"\n" + (isSaved ? where : LangUtils::GetMText(WhereItWillLie(next))),
               isUnsure);
}

} // namespace Varnu::PluginNS
