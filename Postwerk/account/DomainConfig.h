#pragma once

#include <boost/shared_ptr.hpp>

#include <string>
#include <vector>

namespace XmlNS {
class CXmlSerializer;
}

// A list of providers as "email.xml" and "customized.xml" hold it.
namespace Varnu::PluginNS {

struct CDomainAddressInfo {
    void LoadFrom(XmlNS::CXmlSerializer* element, bool load);

    std::string address, feature;
};

struct CDomainSiteInfo {
    void LoadFrom(XmlNS::CXmlSerializer* element, bool load);

    std::string pattern; // its domains, with "|" between them
    std::string help, id;
    CDomainAddressInfo imap, smtp;
};

struct CDomainConfig {
    // Empty when the file is missing or damaged.
    static CDomainConfig Read(const std::wstring& path);
    void Write(const std::wstring& path);
    void LoadFrom(XmlNS::CXmlSerializer* element, bool load);

    std::vector<boost::shared_ptr<CDomainSiteInfo>> sites;
    std::vector<boost::shared_ptr<CDomainSiteInfo>>
        others; // of which only the domains are known; not written
};

} // namespace Varnu::PluginNS
