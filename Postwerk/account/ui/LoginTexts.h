#pragma once

#include <string>

namespace Varnu::PluginNS {
struct EMailDomainInfo;
class IEMailErrorInfoWrapper;
} // namespace Varnu::PluginNS

// What the sign-in windows say, in the person's language.
namespace Varnu::UI::LoginTexts {

// The text with the address for its "%1%".
std::wstring WithAddress(const char* textId, const std::string& address);
// The text, and what to do about this AddrCheckResult.
std::wstring ForUnreachableServer(const char* textId, int checkResult);
// What is wrong and what to do, and the server's own words. The provider is null for unknown servers.
std::wstring ForFailedLogin(PluginNS::IEMailErrorInfoWrapper& error,
                            const PluginNS::EMailDomainInfo* provider);

} // namespace Varnu::UI::LoginTexts
