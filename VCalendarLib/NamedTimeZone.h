#pragma once

#include "VCalendarLib/CalNode.h"

#include <boost/date_time/posix_time/posix_time_types.hpp>

#include <optional>
#include <string>

namespace Varnu::ICNS {

// From the clock of a zone that a text only names: "Europe/Paris", also at the end of a longer path, or
// "W. Europe Standard Time". Case, blanks and quotes don't count. Nothing for an unknown name. Any thread.
std::optional<boost::posix_time::ptime> NamedZoneToUtc(const std::string& tzid,
                                                       const boost::posix_time::ptime& local);

struct own_zone_t {
    std::string tzid;
    PluginNS::CCalNode component; // its VTIMEZONE
};
// The zone of the person's clock, described from that time on. Nothing unless it has summer time and a name.
std::optional<own_zone_t> DescribeOwnZone(const boost::posix_time::ptime& utc);

} // namespace Varnu::ICNS
