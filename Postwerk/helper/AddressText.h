#pragma once

#include <string>
#include <string_view>

namespace Varnu {

// In letters. Servers take no more than 254, and comparing a million would take minutes.
constexpr std::size_t kLongestAddress = 320;

// Whether the text has the form of a mail address. Any thread.
bool IsAddress(const std::wstring& text);
bool IsAddress(const std::string& text);

// Whether it holds one address and nothing else. A mail to "a@x;b@y" would go to nobody, or to somebody whom
// the person doesn't see. An office's own names, as in "/o=Office/cn=ann", are known to its server only.
bool IsOneAddress(const std::string& text);
// The same without a remark in brackets, which a mail's head can hold: what stands there isn't written to.
bool IsOneMailbox(const std::string& text);

// Quotation marks around it all are somebody's slip, those before the "@" belong to it.
std::string WithoutQuotes(const std::string& address);

bool IsWebAddress(std::string_view text);

} // namespace Varnu
