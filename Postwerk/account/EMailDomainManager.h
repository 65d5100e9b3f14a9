#pragma once

#include "Postwerk/account/EMailDomainInfo.h"

#include <boost/shared_ptr.hpp>

namespace Varnu::PluginNS {

// The known providers: "email.xml" of the resources, and over it the person's "customized.xml". Both are read
// once. Any thread; every record that is handed out is a copy.
class IEMailDomainManager {
public:
    using record_ptr = boost::shared_ptr<EMailDomainInfo>;

    // One that reads the files anew.
    static boost::shared_ptr<IEMailDomainManager> CreateNew();
    virtual ~IEMailDomainManager() = default;

    virtual std::string GetDomainId(const std::string& domain) = 0;              // empty when it is unknown
    virtual record_ptr GetDomainInfoByDomainId(const std::string& domainId) = 0; // null when it is unknown
    virtual record_ptr FindByImapAddress(const std::string& address) = 0;        // with its port
    // Whether anybody can have an address there.
    virtual bool IsPublic(const std::string& domain) = 0;

    // The program doesn't call what follows.

    // Copies the record, and writes "customized.xml" anew with the providers that it had.
    virtual record_ptr NewDomainInfo(const record_ptr& record) = 0;
};

} // namespace Varnu::PluginNS

namespace G {
// Lives until the at-exit manager ends.
Varnu::PluginNS::IEMailDomainManager* EMailDomainManager();
} // namespace G
