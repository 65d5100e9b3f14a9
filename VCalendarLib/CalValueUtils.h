#pragma once

#include <boost/date_time/posix_time/posix_time_types.hpp>

#include <map>
#include <optional>
#include <string>
#include <string_view>

// The kinds of values in an iCalendar text. What can't be read as a date or a time throws a std::exception
// that says so.
namespace Varnu::ICNS {

// Splits at the first separator outside double quotes; false when there is none.
bool ___ParseProperty2(std::string_view line, std::string& name, std::string& value, char separator);
// The same at ":", with the parameters taken off the name.
bool ___ParseProperty(std::string_view line, std::string& name, std::string& params, std::string& value);

// The parts of an RRULE.
std::map<std::string, std::string> ParseRule(std::string_view value);

// 20240105, whatever follows it.
boost::gregorian::date ParseDate(std::string_view value);
// 20240105T090000 as the clock shows it. A "Z" behind it doesn't count.
boost::posix_time::ptime ParseDateTime(std::string_view value);

// Leading blanks, a sign and digits, clamped to the type's range; 0 without digits.
int ParseNumber(const std::string& text);
// The length of -PT15M in seconds, without its sign.
std::optional<int> ParseDuration(std::string_view value);
// The seconds of +0130 or -013000; of any other text what the computer's clock was ahead of UTC in 1970.
int ___ParseTimeOffset(std::string text);

boost::posix_time::ptime __LocalTime2Utc(const boost::posix_time::ptime& localTime);

} // namespace Varnu::ICNS
