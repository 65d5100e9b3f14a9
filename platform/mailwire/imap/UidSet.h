#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace Mailwire {

using Uids = std::vector<uint32_t>;

// The UIDs, which must ascend, as sets that are short enough for one command line each.
std::vector<std::string> FormatSets(const Uids& uids);

} // namespace Mailwire
