#pragma once

#include <libetpan/mailimap.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

namespace Mailwire {

using Uids = std::vector<uint32_t>;

struct FreeSet {
    void operator()(mailimap_set* set) const { mailimap_set_free(set); }
};
using UidSet = std::unique_ptr<mailimap_set, FreeSet>;

// Calls `run` for the UIDs in sets that are short enough for one command line. They must ascend.
void ForEachSet(const Uids& uids, const std::function<void(mailimap_set*)>& run);

} // namespace Mailwire
