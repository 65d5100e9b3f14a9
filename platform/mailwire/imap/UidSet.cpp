/*
 * Converts between ascending lists of UIDs and the IMAP notation for them, where "1:3,7" stands
 * for 1, 2, 3 and 7, and merges two such lists.
 */
#include "platform/mailwire/imap/UidSet.h"

#include <algorithm>
#include <charconv>
#include <iterator>

namespace Mailwire {

namespace {

constexpr int kMostRanges = 200;

}

Uids Union(const Uids& some, const Uids& others) {
    Uids all;
    std::ranges::set_union(some, others, std::back_inserter(all));
    return all;
}

std::vector<std::string> FormatSets(const Uids& uids) {
    std::vector<std::string> sets;
    for (auto next = uids.begin(); next != uids.end();) {
        std::string& set = sets.emplace_back();
        // Ranges are counted here, not UIDs, so a long unbroken run uses up just one.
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

Uids ReadSet(std::string_view set, std::size_t most) {
    Uids uids;
    for (const char *next = set.data(), *const end = next + set.size(); next < end; ++next) {
        uint32_t first = 0;
        next = std::from_chars(next, end, first).ptr;
        uint32_t last = first;
        if (next < end && *next == ':')
            next = std::from_chars(next + 1, end, last).ptr;
        // A "*" or a missing number leaves the first at 0, which spoils the whole set. With a
        // limit of 5, "1:5" passes, as 4 is less than 5, and "1:6" does not.
        if (first == 0 || last < first || last - first >= most - uids.size() || (next < end && *next != ','))
            return {};
        // The last one is added apart, as a loop up to and including 4294967295 would not end.
        for (; first < last; ++first)
            uids.push_back(first);
        uids.push_back(last);
    }
    return uids;
}

} // namespace Mailwire
