#pragma once

#include "Postwerk/calendar/store/CalendarDatabaseManager.h"

namespace Varnu::ICNS {
class CCalEvent;
}

// The row that says how a meeting recurs. Write loop.
namespace Varnu::PluginNS::SeriesRule {

using calendar_t = EMailNS::CCalendarDatabaseManager;

// As its organizer has written it; empty for what doesn't recur.
std::string GetWritten(calendar_t& calendar, const std::string& meetingId);
// When it begins within the day from then on, if it recurs at a time of day. Whether it does on that day
// isn't asked.
std::optional<int> FindStartAfter(calendar_t& calendar, const std::string& meetingId, int midnight);
// Who was invited to some dates of a series has a series of those: a rule that names none itself.
void FollowDates(calendar_t& calendar, const EMailNS::CEMailMeetingBean& meeting);
// Makes the meeting recur as the event does.
void Follow(calendar_t& calendar, const EMailNS::CEMailMeetingBean& meeting, const ICNS::CCalEvent& event);

} // namespace Varnu::PluginNS::SeriesRule
