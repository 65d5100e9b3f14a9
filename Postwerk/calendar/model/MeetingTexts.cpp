#include "Postwerk/calendar/model/MeetingTexts.h"

#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/calendar/model/EMailMeetingInfo.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/helper/ReaderName.h"

namespace Varnu::PluginNS::MeetingTexts {
namespace {

std::wstring Moment(int time, bool isAllDay, bool withWeekday) {
    const int day = LocalDays::Of(time);
    return LocalDays::Text(day) + (withWeekday ? L" " + Text(kWeekdays[LocalDays::Weekday(day)]) : L"") +
           (isAllDay ? L"" : L" " + Clock(time));
}

// On the day of the start, the clock is enough. Whole days end at a midnight, which is not their last day.
std::wstring End(span_t span, bool withWeekday) {
    const int end = span.isAllDay ? std::max(span.end - 1, span.start) : span.end;
    if (LocalDays::Of(span.start) == LocalDays::Of(end))
        return span.isAllDay ? Text("all day") : Clock(end);
    return Moment(end, span.isAllDay, withWeekday);
}

} // namespace

std::wstring Clock(int time) {
    return TimeHelper::TimeToOutlookTime(time, time_hour_minute);
}

std::wstring DateAndClock(int time) {
    return TimeHelper::TimeToFormatedTime(time, "%Y-%m-%d %H:%M");
}

std::wstring StartWithWeekday(span_t span) {
    return Moment(span.start, span.isAllDay, true);
}

std::wstring EndWithWeekday(span_t span) {
    return End(span, true);
}

std::wstring Span(span_t span) {
    return Moment(span.start, span.isAllDay, false) + L" - " + End(span, false);
}

std::wstring Subject(const CEMailMeetingInfo& meeting) {
    return meeting.GetSubject().empty() ? Text("No Subject") : Wide(meeting.GetSubject());
}

std::wstring SubjectOf(const CEMailMeetingInfo& meeting, int occurrenceStart) {
    const std::string subject = meeting.GetSubjectOf(occurrenceStart);
    return subject.empty() ? Text("No Subject") : Wide(subject);
}

bool HasNamesake(const CEMailMeetingInfo& meeting, const CEMailAddress& person) {
    const std::string name = person.GetDisplayName();
    return WhoIsCalled(meeting.GetContext(), name, person.GetEMail()) != bearer_t::Owner &&
           !CModelServices(meeting).Addresses()->GetNamesakes(name, person.GetEMail()).empty();
}

std::wstring Organizer(const CEMailMeetingInfo& meeting) {
    const std::string& address = meeting.GetOrganizer();
    if (address.empty())
        return {};
    const auto organizer = CModelServices(meeting).Addresses()->GetOrInsert(address);
    const std::string name = organizer->GetName();
    const std::string own = AsciiText::Lower(GetOwnAddress(*meeting.GetContext()));
    const bool isClear =
        address == own || (!name.empty() && !NamesReader(name) && !HasNamesake(meeting, *organizer));
    const std::wstring shown = Wide(isClear ? organizer->GetDisplayName() : address);
    // A service, or somebody who only looks like the organizer. The person's own answer may be all there is.
    const std::string& inviter = meeting.GetInviter();
    const bool isByAnother = !inviter.empty() && inviter != address && inviter != own;
    if (!isByAnother || meeting.IsOwn())
        return shown;
    return shown + L" (" + Wide(inviter == EMailNS::kSomebody ? own : inviter) + L")";
}

std::wstring Beginning(const CEMailMeetingInfo& meeting, int start) {
    return meeting.IsAllDay() ? Text("all day") : Clock(start);
}

std::wstring BeginningOn(int day, const CEMailMeetingInfo& meeting, int start) {
    return LocalDays::Of(start) == day ? Beginning(meeting, start) : Text("Multi days");
}

} // namespace Varnu::PluginNS::MeetingTexts
