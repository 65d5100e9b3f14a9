#include "Postwerk/account/oauth/EMailProxyConfig.h"

#include "DllUIWrapper/helper/SystemSettings.h"
#include "DllUIWrapper/helper/file/FSOrFileContentHelper.h"
#include "DllUIWrapper/helper/format/XmlSerializer.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"

namespace Varnu::PluginNS {

std::string BuiltInRelayAddress(int port) {
    const std::string& host = CSystemSettings::Get("relayHost").string_value();
    return host.empty() ? "" : host + ":" + std::to_string(port);
}

void CEMailProxyConfig::LoadFrom(XmlNS::CXmlSerializer* element, bool load) {
    element->ExchangeAttribute("token", token, load);
    element->ExchangeAttribute("imap", imap, load);
    element->ExchangeAttribute("smtp", smtp, load);
    element->ExchangeAttribute("googleapi", googleapi, load);
}

CEMailProxyConfig CEMailProxyConfig::Parse(const std::string& xml) {
    CEMailProxyConfig config;
    if (XmlNS::ReadDocument(xml, "proxy", config))
        return config;
    return {BuiltInRelayAddress(80), BuiltInRelayAddress(8993), BuiltInRelayAddress(8465),
            BuiltInRelayAddress(1081)};
}

CEMailProxyConfigManager::CEMailProxyConfigManager()
    : m_config(CEMailProxyConfig::Parse(
          FSOrFileContentHelper::Load(CGlobalPathManager::GetResFolderFile("host.fs@gmail.xml")))) {}

} // namespace Varnu::PluginNS
