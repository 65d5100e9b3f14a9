#pragma once

#include "VCalendarLib/VCalendarInfo.h"

#include <string>

namespace Varnu::ICNS {

// Null unless the first line that says anything is BEGIN:VCALENDAR. Throws a std::exception with the reason
// when a date, a time or the start of an event can't be read. Any thread.
boost::shared_ptr<CCalCalendar> ParseICal(const std::string& text);

} // namespace Varnu::ICNS
