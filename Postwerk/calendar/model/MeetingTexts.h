#pragma once

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/format/WideText.h"

namespace Varnu::PluginNS {
class CEMailMeetingInfo;
} // namespace Varnu::PluginNS

// The words in which every card, row and window tells of a meeting.
namespace Varnu::PluginNS::MeetingTexts {

// In the person's language, with its placeholders filled.
template <class... Args>
std::wstring Text(const std::string& id, const Args&... args) {
    if constexpr (sizeof...(args) == 0)
        return LangUtils::GetMText(id);
    else
        return AnyFormatString(LangUtils::GetMText(id), args...);
}

constexpr const char* kWeekdays[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
constexpr const char* kMonths[] = {"Jan.", "Feb.", "Mar.", "Apr.", "May",  "Jun.",
                                   "Jul.", "Aug.", "Sep.", "Oct.", "Nov.", "Dec."};

std::wstring Clock(int time);        // 09:30
std::wstring DateAndClock(int time); // 2016-01-05 09:30

struct span_t {
    int start, end;
    bool isAllDay = false;
};
std::wstring StartWithWeekday(span_t span); // 2016-01-05 Tue 09:30
std::wstring EndWithWeekday(span_t span);   // 10:00, or in full on another day
std::wstring Span(span_t span);             // 2016-01-05 09:30 - 10:00

std::wstring Subject(const CEMailMeetingInfo& meeting); // never empty, and short enough for a question
std::wstring SubjectOf(const CEMailMeetingInfo& meeting, int occurrenceStart);
// Whether somebody else bears the same name, as strangers may call themselves.
bool HasNamesake(const CEMailMeetingInfo& meeting, const std::string& name, const std::string& address);
bool IsInvitedByAnother(const CEMailMeetingInfo& meeting); // than the organizer
// Some services give each calendar an address without end, by which nobody is known.
bool IsMadeUp(const std::string& address);
// Who gets the answer, by address where another bears the name, and who has invited in their name.
std::wstring Organizer(const CEMailMeetingInfo& meeting);
// What a meeting's text says to a person: some programs write it as HTML, or add what is for nobody.
std::string Notes(std::string text);
// The clock, or that it lasts all day.
std::wstring Beginning(const CEMailMeetingInfo& meeting, int start);
// The same in the list of one local day, on which it may not have begun.
std::wstring BeginningOn(int day, const CEMailMeetingInfo& meeting, int start);

} // namespace Varnu::PluginNS::MeetingTexts
