#pragma once

#include "Postwerk/account/EMailDomainInfo.h"
#include "platform/json11/Json.h"

#include <boost/shared_ptr.hpp>

#include <mutex>

namespace Varnu::PluginNS {

class IOAuth2Info {
public:
    virtual ~IOAuth2Info() = default;
    virtual std::string GetOAuthName() = 0;
};

// With what an account signs in, and where. Any thread; records are handed out as copies, and are null until
// the first SetConfig.
class IEMailInfoConfig : public IOAuth2Info {
public:
    using record_ptr = boost::shared_ptr<EMailDomainInfo>;

    bool CanSwitchToOAuth();
    bool IsOAuth();
    void SwitchToOAuth();
    record_ptr GetDomainInfo();       // as it is used, perhaps with a relay's addresses
    record_ptr GetOriginDomainInfo(); // as it was given
    std::string GetAccount();
    bool GetAccountInfo(std::string& account, std::string& password);
    std::string GetOAuthName() override;
    // Answers "IOAuth2Info" for an OAuth account.
    bool QueryInterface(const std::string& name, void** out);
    // What the mail layer is configured with; null without a record.
    json11::Json GenerateJson();

    void SetConfig(const std::string& account, const std::string& password, const record_ptr& current,
                   const record_ptr& origin);
    // Another one after each SetConfig: a password that is given once more may be right by now. A token
    // isn't.
    int GetRevision();
    // A mail is being sent with what is set now. What is refused may have been replaced when one hears of it.
    void NoteSending();
    int GetSendingRevision();
    void SetDomainInfo(const record_ptr& current);
    void SetOAuthName(const std::string& name);

private:
    bool __HasDomainId(const char* domainId);

    std::mutex m_mutex;
    std::string m_account;
    std::string m_password; // or the access token
    std::string m_oauthName;
    record_ptr m_current;
    record_ptr m_origin;
    int m_revision = 0, m_sendingRevision = 0;
};

} // namespace Varnu::PluginNS
