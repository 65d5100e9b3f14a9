#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/sync/connection/AccountLine.h"
#include "Postwerk/email/sync/connection/ResultCallback.h"

#include <boost/enable_shared_from_this.hpp>

#include <string>

namespace Varnu {

namespace PluginNS {
struct EMailDomainInfo;
}

// What a running account does when the mail server refuses its sign-in: it asks for a new password, gets a
// new token, or tries again later. UI thread.
class CSignInRecovery : public CBaseContextObject, public boost::enable_shared_from_this<CSignInRecovery> {
public:
    // In milliseconds, after this many failures since the last success.
    static int GetReconnectDelay(int failures);

    CSignInRecovery(const boost::shared_ptr<CEMailContext>& context, const boost::function<void()>& reconnect)
        : CBaseContextObject(context)
        , m_reconnect(reconnect) {}

    void OnAuthed();
    void OnAuthError(const mail_result_t& error);
    // The person wants mail now: a password or consent that was refused before is asked for again.
    void TryAgain();

private:
    using record_ptr = boost::shared_ptr<PluginNS::EMailDomainInfo>;

    void __SetLine(account_line_t::state_t state, const std::wstring& reason = {});
    void __TellOfMissingConsent();
    void __ReconnectLater();
    void __TryRefreshOAuthToken(bool switchToOAuth);
    void __OnToken(const record_ptr& record, bool switchToOAuth, const mail_result_t& result);

    const boost::function<void()> m_reconnect;
    int m_failures = 0;
    bool m_asksForToken = false;
};

} // namespace Varnu
