#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Mailwire {

using Uids = std::vector<uint32_t>;

// Of UIDs that ascend.
Uids Union(const Uids& some, const Uids& others);

// The UIDs, which must ascend, as sets that are short enough for one command line each.
std::vector<std::string> FormatSets(const Uids& uids);

// The UIDs of a set in its order; none when it is unreadable or holds more than `most`.
Uids ReadSet(std::string_view set, std::size_t most);

} // namespace Mailwire
