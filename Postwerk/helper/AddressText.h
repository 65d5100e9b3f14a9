#pragma once

#include <string>

namespace Varnu {

// Whether the text has the form of a mail address. Any thread.
bool IsAddress(const std::wstring& text);
bool IsAddress(const std::string& text);

// Whether it holds one address and nothing else. A mail to "a@x;b@y" would go to nobody, or to somebody whom
// the person doesn't see. An office's own names, as in "/o=Office/cn=ann", are known to its server only.
bool IsOneAddress(const std::string& text);

} // namespace Varnu
