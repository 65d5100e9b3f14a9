#pragma once

#include <string>

namespace Varnu {

// Whether the text has the form of a mail address. Any thread.
bool IsAddress(const std::wstring& text);
bool IsAddress(const std::string& text);

} // namespace Varnu
