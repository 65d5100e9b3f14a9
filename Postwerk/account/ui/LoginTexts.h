#pragma once

#include <string>

namespace Varnu::PluginNS {
class IEMailErrorInfoWrapper;
}

// What the sign-in windows say, in the person's language.
namespace Varnu::UI::LoginTexts {

// The text with the address for its "%1%".
std::wstring WithAddress(const char* textId, const std::string& address);
// The text, and what to do about this AddrCheckResult.
std::wstring ForUnreachableServer(const char* textId, int checkResult);
// The server's own words; where it was not reached, what is wrong and what to do.
std::wstring ForFailedLogin(PluginNS::IEMailErrorInfoWrapper& error);

} // namespace Varnu::UI::LoginTexts
