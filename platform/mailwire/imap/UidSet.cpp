#include "platform/mailwire/imap/UidSet.h"

namespace Mailwire {

namespace {

constexpr int kMostRanges = 200;

}

std::vector<std::string> FormatSets(const Uids& uids) {
    std::vector<std::string> sets;
    for (auto next = uids.begin(); next != uids.end();) {
        std::string& set = sets.emplace_back();
        for (int ranges = 0; ranges < kMostRanges && next != uids.end(); ++ranges) {
            const uint32_t first = *next;
            uint32_t last = first;
            while (++next != uids.end() && *next == last + 1)
                ++last;
            set += (set.empty() ? "" : ",") + std::to_string(first);
            if (last != first)
                set += ":" + std::to_string(last);
        }
    }
    return sets;
}

} // namespace Mailwire
