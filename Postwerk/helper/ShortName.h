#pragma once

#include <string>

namespace Varnu {

// What somebody is called where several people stand in one line: the first name, or the family's where that
// stands before a comma.
std::wstring ShortName(const std::wstring& name);
std::string ShortName(const std::string& name);

} // namespace Varnu
