#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <set>
#include <string>
#include <tuple>

namespace Varnu::PluginNS {

struct EMailDomainInfo; // the provider's record

// An account's stored identity. All texts are UTF-8. Any thread.
class IEMailAccountManager : public CBaseContextObject {
public:
    static boost::shared_ptr<IEMailAccountManager> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    virtual std::string GetAccount() = 0; // the address
    virtual std::string GetDomainId() = 0;
    virtual std::string GetPassword() = 0;
    // Address, password and provider. Saves nothing.
    virtual void SetInfo(const std::tuple<std::string, std::string, std::string>& info) = 0;
    virtual std::string GetNickName() = 0;
    virtual void UpdateDomainId(const std::string& domainId) = 0;
    virtual void SetIMapInfo(const boost::shared_ptr<EMailDomainInfo>& record) = 0;
    virtual boost::shared_ptr<EMailDomainInfo> GetDomainInfo() = 0; // null when the account has none
    virtual bool LoadFromFolder(const std::string& folder) = 0;
    virtual bool Save() = 0; // false when a file is still the old one
    // Forgets the identity and deletes its files.
    virtual void Clear() = 0;
    // False when nothing changed; otherwise the change is saved.
    virtual bool SetExtraInfo(const std::string& nickName) = 0;
    virtual bool SaveExtraInfo() = 0;
    virtual bool SetPassword(const std::string& password) = 0;
    // Those of the account's servers that have kept a line secure which began in clear. Somebody on the way
    // could leave out their offer to do so, so the next start has to know.
    virtual std::set<std::string> GetSecureServers() = 0;
    virtual void KeepSecureServer(const std::string& server) = 0; // saves an account that is listed
};

} // namespace Varnu::PluginNS
