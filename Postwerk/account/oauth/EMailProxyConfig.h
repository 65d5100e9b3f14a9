#pragma once

#include "DllUIWrapper/helper/SingletonSupport.h"

#include <string>

namespace XmlNS {
class CXmlSerializer;
}

namespace Varnu::PluginNS {

// The operator's relay service at this port, as "host:port"; empty when the system is set to have none.
std::string BuiltInRelayAddress(int port);

// Relay servers, each "host:port" or empty.
struct CEMailProxyConfig {
    // The built-in ones when the text is empty or damaged.
    static CEMailProxyConfig Parse(const std::string& xml);
    void LoadFrom(XmlNS::CXmlSerializer* element, bool load);

    std::string token, imap, smtp, googleapi;
};

// The relay servers that come with the program, read once. Any thread.
class CEMailProxyConfigManager : public CSingletonSupportT<CEMailProxyConfigManager> {
public:
    CEMailProxyConfigManager();

    const std::string& GetOAuth2Proxy() const { return m_config.token; }
    const std::string& GetGoogleApiProxy() const { return m_config.googleapi; }

    // The program doesn't call what follows.
    const std::string& GetGmailImapProxy() const { return m_config.imap; }
    const std::string& GetGmailSmtpProxy() const { return m_config.smtp; }

private:
    const CEMailProxyConfig m_config;
};

} // namespace Varnu::PluginNS
