#pragma once

#include "VCalendarLib/CalNode.h"

#include <boost/date_time/posix_time/posix_time_types.hpp>

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>

namespace Varnu::ICNS {

// From the clock of a zone that a text only names: "Europe/Paris", also at the end of a longer path, "W.
// Europe Standard Time" or "UTC-05:00". Case, blanks and quotes don't count. Nothing for an unknown name. Any
// thread.
std::optional<boost::posix_time::ptime> NamedZoneToUtc(const std::string& tzid,
                                                       const boost::posix_time::ptime& local);

struct described_zone_t {
    std::string tzid;
    PluginNS::CCalNode component; // its VTIMEZONE
};
// The zone of the person's clock, described from that time on. Nothing unless it has summer time and a name.
std::optional<described_zone_t> DescribeOwnZone(const boost::posix_time::ptime& utc);

// By the times of a clock's changes, how far it is ahead of UTC from then on. All in seconds.
using clock_changes_t = std::map<std::int64_t, int>;
// Where a clock that shows `value` at the beginning shows another one, found by a look at each `step`.
clock_changes_t FindChanges(std::int64_t begin, std::int64_t end, std::int64_t step, int value,
                            const std::function<int(std::int64_t)>& valueAt);
// The VTIMEZONE of a clock that was that far ahead before the first of them.
PluginNS::CCalNode DescribeZone(const std::string& tzid, int offset, const clock_changes_t& changes);

} // namespace Varnu::ICNS
