#pragma once

#include <string>

namespace Varnu::PluginNS {

// The two providers that the program itself has to know.
inline constexpr char kGmailDomainId[] = "gmail.com";
inline constexpr char kOAuthDomainId[] = "oauth2";

// The servers of a provider. Addresses are "host:port", features words between commas ("ssl,oauth2").
struct EMailDomainInfo {
    std::string domainId; // empty for servers that the person typed
    std::string imapAddress;
    std::string smtpAddress;
    std::string imapFeature;
    std::string smtpFeature;
    std::string helpUrl;
    bool imapRelayed = false; // the address is that of a relay server
    bool smtpRelayed = false;
};

} // namespace Varnu::PluginNS
