#pragma once

#include "Postwerk/email/sync/connection/ResultCallback.h"

#include <string>

namespace Varnu {

class CEMailContext;

namespace PluginNS {
struct EMailDomainInfo;
class IEMailAccountManager;
} // namespace PluginNS

// An account while the person signs in to it. It leaves nothing behind unless it is adopted; once it is
// adopted or given up, nothing more may be asked of it. UI thread.
class CNewAccount {
public:
    static bool IsListed(const std::string& address);

    CNewAccount();
    CNewAccount(const CNewAccount&) = delete;
    CNewAccount& operator=(const CNewAccount&) = delete;
    ~CNewAccount() { GiveUp(); }

    bool IsOpen() const { return m_context != nullptr; }
    PluginNS::IEMailAccountManager& Identity() const;

    // With the identity's address and password. The callback comes on the UI thread.
    void Login(const boost::shared_ptr<PluginNS::EMailDomainInfo>& servers,
               const result_callback_t& callback);
    // Completes the identity after a successful login: OAuth tells only then who has signed in.
    void TakeOverLogin();
    void RecordFailure(const std::string& error) const;

    // Makes it one of the person's accounts, and the current one.
    void Adopt(bool asDefault);
    void GiveUp();

private:
    boost::shared_ptr<CEMailContext> m_context;
};

} // namespace Varnu
