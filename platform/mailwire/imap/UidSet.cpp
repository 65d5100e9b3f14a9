#include "platform/mailwire/imap/UidSet.h"

namespace Mailwire {

namespace {

constexpr int kMostRanges = 200;

}

void ForEachSet(const Uids& uids, const std::function<void(mailimap_set*)>& run) {
    for (auto next = uids.begin(); next != uids.end();) {
        const UidSet set(mailimap_set_new_empty());
        for (int ranges = 0; ranges < kMostRanges && next != uids.end(); ++ranges) {
            const uint32_t first = *next;
            uint32_t last = first;
            while (++next != uids.end() && *next == last + 1)
                ++last;
            mailimap_set_add_interval(set.get(), first, last);
        }
        run(set.get());
    }
}

} // namespace Mailwire
