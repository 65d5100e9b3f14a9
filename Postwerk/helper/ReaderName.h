#pragma once

#include <string>

namespace Varnu {

// Whether somebody bears the name that the program gives its reader, alone or among the people of a
// conversation: "Ann, me". UTF-8; any thread.
bool NamesReader(const std::string& name);

} // namespace Varnu
