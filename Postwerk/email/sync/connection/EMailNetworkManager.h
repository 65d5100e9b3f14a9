#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <string>

namespace Varnu {

namespace PluginNS {
struct EMailDomainInfo;
class IEMailInfoConfig;
} // namespace PluginNS

// Keeps an account's connection settings and hands every change to its connection. UI thread;
// GetCurrentConfig on any.
class IEMailNetworkManager : public CBaseContextObject {
public:
    using record_ptr = boost::shared_ptr<PluginNS::EMailDomainInfo>;

    static boost::shared_ptr<IEMailNetworkManager> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    // Null once the account has stopped.
    static boost::shared_ptr<IEMailNetworkManager> Of(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    // From now on new mail on the server starts the inbox's synchronisation.
    virtual void InitPlugin() = 0;
    virtual boost::shared_ptr<PluginNS::IEMailInfoConfig> GetCurrentConfig() = 0; // never null
    void Reset() {}
    // Does nothing without a record.
    virtual void SetConfig(const std::string& account, const std::string& password,
                           const record_ptr& record) = 0;
    virtual void SetOAuthName(const std::string& name) = 0;
    // Configures again with what the provider database says of the current provider.
    virtual void RefreshConfig() = 0;
    // Deletes the stored OAuth token.
    virtual void Logout() = 0;

    // The program doesn't call what follows.
    virtual void ChangeAuthInfo(const std::string& account, const std::string& password) = 0;
    virtual void SetServerAddress(const std::string& host) = 0;
    // Makes the OAuth record the current one, without telling the connection.
    virtual void RefreshOAuthToken() = 0;
    // Configures again through a relay, where the record asks for one.
    virtual void HandleAsBridge() = 0;
};

} // namespace Varnu
