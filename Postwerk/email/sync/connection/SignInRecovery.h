#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/email/sync/connection/AccountLine.h"
#include "Postwerk/email/sync/connection/ResultCallback.h"

#include <boost/enable_shared_from_this.hpp>

#include <optional>
#include <string>
#include <vector>

namespace Varnu {

namespace PluginNS {
struct EMailDomainInfo;
}

// What a running account does when a mail server refuses its sign-in: it asks for a new password, gets a new
// token, or tries again later. UI thread.
class CSignInRecovery : public CBaseContextObject, public boost::enable_shared_from_this<CSignInRecovery> {
public:
    // In milliseconds, after this many failures since the last success.
    static int GetReconnectDelay(int failures);
    // By the sending server.
    static bool IsSendingRefused(PluginNS::IEMailErrorInfoWrapper& error);

    CSignInRecovery(const boost::shared_ptr<CEMailContext>& context, const boost::function<void()>& reconnect)
        : CBaseContextObject(context)
        , m_reconnect(reconnect) {}

    void OnAuthed();
    void OnAuthError(const mail_result_t& error);
    // The person wants mail now: a password or consent that was refused before is asked for again.
    void TryAgain();
    // Before an OAuth account sends: sees to a token that is fresh and not the refused one. The answer
    // comes within some seconds. It is a refusal while the person is asked to sign in again, which happens
    // once.
    void RenewToken(const std::string& refused, const result_callback_t& done);

private:
    using record_ptr = boost::shared_ptr<PluginNS::EMailDomainInfo>;

    void __SetLine(account_line_t::state_t state, const std::wstring& reason = {});
    void __AwaitToken();
    void __OnNoTokenYet();
    void __OnTokenRefused(PluginNS::IEMailErrorInfoWrapper& error, bool switchToOAuth);
    void __DoubtPassword(int signIn, const std::wstring& reason);
    void __ReconnectLater();
    void __TryRefreshOAuthToken(bool switchToOAuth);
    void __AskForToken(const std::string& refused, const record_ptr& record, bool switchToOAuth);
    bool __TakeToken(const record_ptr& record, bool switchToOAuth, const mail_result_t& result);
    void __AnswerSenders(const mail_result_t& result);
    void __OnToken(const record_ptr& record, bool switchToOAuth, const mail_result_t& result);

    const boost::function<void()> m_reconnect;
    int m_failures = 0;
    int m_refusals = 0;                 // among them, those in unknown words
    std::optional<int> m_doubtedSignIn; // for which the person has been asked
    UIPostScope m_retry;
    bool m_asksForToken = false, m_needsConsent = false;
    std::vector<result_callback_t> m_senders; // who wait for the token
    UIPostScope m_patience;
};

} // namespace Varnu
