#include "Postwerk/calendar/model/MeetingTexts.h"

#include "Postwerk/calendar/model/EMailMeetingInfo.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"

namespace Varnu::PluginNS::MeetingTexts {
namespace {

// On the day of the start, the clock is enough.
std::wstring EndAfter(int start, int end, std::wstring (*inFull)(int)) {
    return LocalDays::Of(start) == LocalDays::Of(end) ? TimeHelper::TimeToFormatedTime(end, "%H:%M")
                                                      : inFull(end);
}

} // namespace

std::wstring Clock(int time) {
    return TimeHelper::TimeToOutlookTime(time, time_hour_minute);
}

std::wstring DateAndClock(int time) {
    return TimeHelper::TimeToFormatedTime(time, "%Y-%m-%d %H:%M");
}

std::wstring WithWeekday(int time) {
    return TimeHelper::TimeToFormatedTime(time, "%Y-%m-%d ") +
           Text(kWeekdays[LocalDays::Weekday(LocalDays::Of(time))]) +
           TimeHelper::TimeToFormatedTime(time, " %H:%M");
}

std::wstring EndWithWeekday(int start, int end) {
    return EndAfter(start, end, WithWeekday);
}

std::wstring Span(int start, int end) {
    return DateAndClock(start) + L" - " + EndAfter(start, end, DateAndClock);
}

std::wstring Subject(const CEMailMeetingInfo& meeting) {
    return meeting.GetSubject().empty() ? Text("No Subject") : Wide(meeting.GetSubject());
}

std::wstring Organizer(const CEMailMeetingInfo& meeting) {
    if (meeting.GetOrganizer().empty())
        return {};
    return Wide(CModelServices(meeting).Addresses()->GetOrInsert(meeting.GetOrganizer())->GetDisplayName());
}

std::wstring Beginning(const CEMailMeetingInfo& meeting, int start) {
    return meeting.IsAllDay() ? Text("all day") : Clock(start);
}

std::wstring BeginningOn(int day, const CEMailMeetingInfo& meeting, int start) {
    return LocalDays::Of(start) == day ? Beginning(meeting, start) : Text("Multi days");
}

} // namespace Varnu::PluginNS::MeetingTexts
