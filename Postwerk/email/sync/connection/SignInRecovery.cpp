/*
 * Turns the outcome of each sign-in into the next step: a token request, a question for the
 * password or a timed reconnection. The mailbox, through OnAuthError, and senders, through
 * RenewToken, share one token request at a time, which m_asksForToken marks. While it runs, a
 * timer looks every five seconds whether the person has been asked, and answers the waiting
 * senders. The token itself arrives in __OnToken, which passes it to the connection. A successful
 * sign-in sets the counts back.
 */
#include "Postwerk/email/sync/connection/SignInRecovery.h"

#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/account/EMailDomainManager.h"
#include "Postwerk/account/oauth/GMailoAuthWrapperAction.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/sync/action/ActionDelivery.h"
#include "Postwerk/email/sync/connection/EMailInfoConfig.h"
#include "Postwerk/email/sync/connection/EMailNetworkManager.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/download/EMailPartRequestQueue.h"
#include "Postwerk/email/sync/download/EMailTextRequestQueue.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "platform/mailwire/record/Result.h"

#include <boost/algorithm/string/predicate.hpp>

namespace Varnu {

using namespace PluginNS;

namespace {

constexpr int kUsualRenewal = 5000;         // an expired token is renewed in that time, and nobody need know
constexpr int kMostRefusals = 3;            // in unknown words; then the password may be wrong, too
constexpr int kDoubtfulPause = 10 * 60'000; // as a server may lock an account after some wrong passwords
constexpr int kWrongPassword = 535, kNoPassword = 526;
constexpr int kOtherPassword = 534; // one for this program alone, once the person signs in by two steps

// Takes the form of a refusal by the sending server, with a code that IsSendingRefused looks for.
mail_result_t SignedOut() {
    const std::string text = CCodecConvertHelper::UnicodeToUtf8(LangUtils::GetMText("You are signed out."));
    return CEMailErrorInfoWrapper::CreateByDll(
        MakeErrorCode(Mailwire::RefusedBySmtp(kWrongPassword, {text})).Get());
}

// A fault and not a refusal, since a token that is merely late says nothing against the sign-in.
mail_result_t ProviderIsAway() {
    const std::string text = CCodecConvertHelper::UnicodeToUtf8(LangUtils::GetMText("oauth_unreachable"));
    return CEMailErrorInfoWrapper::CreateByDll(
        MakeErrorCode(Mailwire::Failed(Mailwire::Fault::Busy, text)).Get());
}

account_line_t::state_t AwayFor(IEMailErrorInfoWrapper& error) {
    return error.GetCode() == static_cast<int>(Mailwire::Fault::Certificate) ? account_line_t::Insecure
                                                                             : account_line_t::Away;
}

} // namespace

// Grows with the square: 1 second after one failure, 9 after three, 100 after ten, then 120 from
// the eleventh on. The limit also keeps the product from overflowing.
int CSignInRecovery::GetReconnectDelay(int failures) {
    return 1000 * (failures <= 10 ? failures * failures : 120);
}

bool CSignInRecovery::IsSendingRefused(IEMailErrorInfoWrapper& error) {
    const int reply = error.GetResponseCode();
    return !error.IsNetworkError() &&
           (reply == kWrongPassword || reply == kNoPassword || reply == kOtherPassword);
}

void CSignInRecovery::OnAuthed() {
    m_failures = m_refusals = 0;
    m_doubtedSignIn.reset();
    m_retry.Reset();
    __SetLine(account_line_t::SignedIn);
    if (const auto services = GetContext()->AppRes()) {
        if (GetContext()->GetContextId() != 0) // or it is only being added, and has no store yet
            services->ActionDelivery()->OnSignedIn();
        services->EMailPartRequestQueue()->FetchMissingMeetings();
        services->EMailTextRequestQueue()->FetchAwaited();
        services->EMailTextRequestQueue()->FetchMissing();
    }
}

// While a token is being asked for, only the question to the person is repeated, as a reconnection
// would use the old token. Otherwise the delays begin anew, but m_refusals stays: after three
// refusals, the next one asks for the password at once, because m_doubtedSignIn is empty again.
void CSignInRecovery::TryAgain() {
    m_doubtedSignIn.reset();
    std::string address, refused;
    if (const auto network = IEMailNetworkManager::Of(GetContext()); network && m_asksForToken) {
        network->GetCurrentConfig()->GetAccountInfo(address, refused);
        IGMailoAuthWrapperAction::AskAgain(address);
    } else {
        m_failures = 0;
        m_reconnect();
    }
}

void CSignInRecovery::__SetLine(account_line_t::state_t state, const std::wstring& reason) {
    if (const auto network = GetContext()->NetworkSolution())
        network->SetLine(state, reason);
}

void CSignInRecovery::__AwaitToken() {
    m_patience.Reset(
        UILoop::DelayPost(BindWeak(weak_from_this(), &CSignInRecovery::__OnNoTokenYet), kUsualRenewal));
}

// Until the provider wants the person, there is nothing for them to do. It may want them at any later moment.
void CSignInRecovery::__OnNoTokenYet() {
    const auto network = IEMailNetworkManager::Of(GetContext());
    m_needsConsent =
        network && IGMailoAuthWrapperAction::HasAskedPerson(network->GetCurrentConfig()->GetAccount());
    if (m_needsConsent)
        __SetLine(account_line_t::Refused);
    else if (m_failures > 0) // the mail server wants that token, too
        __SetLine(account_line_t::Away);
    // Once the person has been asked, the timer rests, and __OnToken ends the wait.
    if (!m_needsConsent)
        __AwaitToken();
    // Senders are answered though the request goes on, so none waits longer than one round: who
    // joins two seconds after a look is answered three seconds later. A token that comes
    // afterwards reaches only those who have joined since.
    __AnswerSenders(m_needsConsent ? SignedOut() : ProviderIsAway());
}

void CSignInRecovery::OnAuthError(const mail_result_t& error) {
    const std::wstring reason = CCodecConvertHelper::Utf8ToUnicode(error->What());
    if (error->IsNetworkError())
        __SetLine(AwayFor(*error), reason);
    // An account that has no folders yet has no synchronisation that would tell.
    if (const auto hub = error->IsNetworkError() ? GetContext()->UINotifyManager() : nullptr)
        hub->onEMailInFolderSyncFinished.Fire(0, kServerAway);
    // The mail layer itself comes back after a broken connection.
    if (m_failures == 0 && error->IsNetworkError())
        return;
    const auto network = IEMailNetworkManager::Of(GetContext());
    if (!network)
        return;
    const auto config = network->GetCurrentConfig();
    // Broken connections count too once a refusal has begun the series: a refusal and then a lost
    // line make two, and the delay of a password account grows from 1 to 4 seconds.
    ++m_failures;
    // An alert leads an account with a password to the token way, too, if its configuration allows
    // the switch.
    const bool alert =
        config->CanSwitchToOAuth() && boost::iequals(error->GetTextCode(), "ALERT", std::locale::classic());
    if (config->IsOAuth() || alert) {
        __OnTokenRefused(*error, alert);
    } else if (error->IsLoginError()) {
        // A password that is known to be wrong is not tried again by itself, so no reconnection is
        // planned here.
        m_retry.Reset();
        __SetLine(account_line_t::Refused, reason);
        CAppActions::Table().askForPassword(GetContext()->GetContextId(), reason, true);
    } else {
        __SetLine(AwayFor(*error), reason);
        // A lost line says nothing about the password and must not bring the question for it
        // nearer.
        m_refusals += !error->IsNetworkError();
        __ReconnectLater();
        if (m_refusals >= kMostRefusals && !error->IsNetworkError())
            __DoubtPassword(config->GetRevision(), reason);
    }
}

// The mail layer itself comes back after a broken connection, and a server that refuses a new token, too, may
// be unwell.
void CSignInRecovery::__OnTokenRefused(IEMailErrorInfoWrapper& error, bool switchToOAuth) {
    // The first refusal usually means an expired token, so a new one is fetched without delay. A
    // request that is already running is only looked at again.
    if (m_asksForToken || switchToOAuth || (m_failures == 1 && !error.IsNetworkError()))
        return __TryRefreshOAuthToken(switchToOAuth);
    __SetLine(AwayFor(error), CCodecConvertHelper::Utf8ToUnicode(error.What()));
    // The first refusal had no delay, so the count is one lower here: the second waits 1 second,
    // the third 4.
    if (!error.IsNetworkError())
        m_retry.Reset(UILoop::DelayPost(
            BindWeak(weak_from_this(), &CSignInRecovery::__TryRefreshOAuthToken, switchToOAuth),
            GetReconnectDelay(m_failures - 1)));
}

// The server may as well be unwell, so it is tried further. Each password is asked about once.
void CSignInRecovery::__DoubtPassword(int signIn, const std::wstring& reason) {
    // The revision of the configuration stands for the password: a second doubt about revision 4
    // is silent, while one about revision 5 asks again.
    if (std::exchange(m_doubtedSignIn, signIn) != signIn)
        CAppActions::Table().askForPassword(GetContext()->GetContextId(), reason, true);
}

void CSignInRecovery::__ReconnectLater() {
    // Refusals alone wait 1, 4 and 9 seconds. The third also brings up the question for the
    // password, and from the fourth on each wait lasts ten minutes.
    m_retry.Reset(UILoop::DelayPost(m_reconnect, m_refusals > kMostRefusals ? kDoubtfulPause
                                                                            : GetReconnectDelay(m_failures)));
}

void CSignInRecovery::__TryRefreshOAuthToken(bool switchToOAuth) {
    // OnAuthError may just have shown the account as away, though it is the person who has to act.
    if (m_asksForToken)
        return m_needsConsent ? __SetLine(account_line_t::Refused) : void();
    if (switchToOAuth)
        UI::Dlg::CToastDialog::ShowMessage(LangUtils::GetMText("Gmail Authentication failed."));
    const auto config = IEMailNetworkManager::Of(GetContext())->GetCurrentConfig();
    // In a switch the account's own record is still the one for its password, so the record for
    // OAuth is looked up.
    const auto record = switchToOAuth ? G::EMailDomainManager()->GetDomainInfoByDomainId(kOAuthDomainId)
                                      : config->GetDomainInfo();
    if (!record)
        return;
    std::string address, refused;
    // The token in use is the one that the server has just refused.
    config->GetAccountInfo(address, refused);
    __AskForToken(refused, record, switchToOAuth);
}

void CSignInRecovery::RenewToken(const std::string& refused, const result_callback_t& done) {
    const auto network = IEMailNetworkManager::Of(GetContext());
    if (!network)
        return done(CreateStoppedEMailErrorInfo());
    // A sender would wait here for as long as the person takes to sign in.
    if (m_needsConsent)
        return done(SignedOut());
    // Joins the queue before the request starts, so that even an immediate answer finds this
    // sender in it.
    m_senders.push_back(done);
    if (!m_asksForToken)
        __AskForToken(refused, network->GetCurrentConfig()->GetOriginDomainInfo(), false);
}

void CSignInRecovery::__AskForToken(const std::string& refused, const record_ptr& record,
                                    bool switchToOAuth) {
    // The mark and the timer come before the request. Were they set after it, an answer during the
    // call would be overwritten, and the mark would block every later request.
    m_asksForToken = true;
    __AwaitToken();
    IGMailoAuthWrapperAction::StartOAuthUntilSuccess(
        IEMailNetworkManager::Of(GetContext())->GetCurrentConfig()->GetAccount(), refused,
        BindWeak(weak_from_this(), &CSignInRecovery::__OnToken, record, switchToOAuth));
}

void CSignInRecovery::__OnToken(const record_ptr& record, bool switchToOAuth, const mail_result_t& result) {
    m_patience.Reset();
    // Cleared before the token is used and the senders are called, since either may lead back here
    // and need a new request.
    m_asksForToken = m_needsConsent = false;
    __AnswerSenders(__TakeToken(record, switchToOAuth, result) ? result : SignedOut());
}

void CSignInRecovery::__AnswerSenders(const mail_result_t& result) {
    // The list is emptied before the first call, so a callback that asks for a token again joins a
    // new list and doesn't disturb this loop.
    for (const auto& done : std::exchange(m_senders, {}))
        done(result);
}

// False when it is no token for this account.
bool CSignInRecovery::__TakeToken(const record_ptr& record, bool switchToOAuth, const mail_result_t& result) {
    const auto signedIn = oauth_token_t::From(*result);
    const auto network = IEMailNetworkManager::Of(GetContext());
    if (!signedIn || !network)
        return false;
    if (!signedIn->uid.empty())
        network->SetOAuthName(signedIn->uid);
    std::string address, current;
    network->GetCurrentConfig()->GetAccountInfo(address, current);
    if (signedIn->name != address) { // the person has several and took another one
        __SetLine(account_line_t::Refused);
        return false;
    }
    // The connection has this token already. It is tried again only if the mail server has been
    // refusing; a renewal for a sender alone leaves a working mailbox in peace.
    if (signedIn->token == current) {
        if (m_failures > 0)
            __ReconnectLater();
        return true;
    }
    network->SetConfig(address, signedIn->token, record);
    // Only a switch changes the stored account, which gets the domain of the OAuth sign-in. The
    // nickname is read before SetInfo and put back after it.
    if (const auto account = GetContext()->EMailAccountManager(); account && switchToOAuth) {
        const std::string nickName = account->GetNickName();
        account->SetInfo({address, signedIn->token, kOAuthDomainId});
        account->SetExtraInfo(nickName);
        account->Save();
    }
    return true;
}

} // namespace Varnu
