/*
 * Decides which occurrence a reminder speaks of, tells in words how far off it is, and fills the
 * card and the snooze choice with that. CReminderCard asks DisplayStart once and passes the result
 * on, so that all its texts mean the same occurrence. Times are in seconds.
 */
#include "Postwerk/calendar/ui/reminder/Reminders.h"

#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/email/ui/editor/address/RecipientBook.h"

namespace Varnu::UI::Reminders {

using namespace PluginNS;
using LocalDays::ClampTime;
using MeetingTexts::Text;

namespace {

struct unit_t {
    int seconds;
    const char *one, *many; // text ids
};
constexpr unit_t kMinutes{60, "%1% minute", "%1% minutes"}, kHours{3600, "%1% hour", "%1% hours"},
    kDays{86400, "%1% day", "%1% days"}, kWeeks{604800, "%1% week", "%1% weeks"};

// The order is that of the choices on show, and GetSeconds uses the selected index in the same
// table.
constexpr std::pair<int, unit_t> delayTimeInfo[] = {
    {5, kMinutes}, {10, kMinutes}, {15, kMinutes}, {30, kMinutes}, {1, kHours}, {2, kHours}, {4, kHours},
    {8, kHours},   {1, kDays},     {2, kDays},     {3, kDays},     {4, kDays},  {1, kWeeks}, {2, kWeeks},
};

// The suffix becomes part of the text id, so "%1% hour overdue" is looked up as a text of its own.
std::wstring Duration(std::int64_t count, const unit_t& unit, const std::string& suffix = {}) {
    return Text((count == 1 ? unit.one : unit.many) + suffix, count);
}

} // namespace

int DisplayStart(CEMailMeetingInfo& meeting) {
    const std::int64_t now = TimeHelper::Now();
    const auto starts = meeting.GetStartTimes(0, ClampTime(now + kDays.seconds));
    if (starts.empty())
        return meeting.GetStartTime();
    // The nearest start, past or ahead. For a daily meeting at 9:00, at 20:00 today's is 11 hours
    // off and tomorrow's 13, so today's is shown. With no start up to a day ahead, the meeting's
    // own start is used.
    return std::ranges::min(starts, {}, [now](int start) { return std::abs(start - now); });
}

std::wstring RelativeTime(int time) {
    const std::int64_t ahead = std::int64_t(time) - TimeHelper::Now(), seconds = std::abs(ahead);
    if (seconds < kMinutes.seconds)
        return Text("Now");
    const unit_t& unit = seconds >= kDays.seconds ? kDays : seconds >= kHours.seconds ? kHours : kMinutes;
    // Minutes are rounded up, larger units down: 61 seconds give (61 + 59) / 60 = 2 minutes, 7199
    // seconds give 1 hour. The unit is told by its address, so it must stay a reference and not
    // become a copy.
    const auto count = (seconds + (&unit == &kMinutes ? unit.seconds - 1 : 0)) / unit.seconds;
    return ahead < 0 ? Duration(count, unit, " overdue") : Duration(count, unit) + Text("later");
}

std::wstring RelativeTime(const CEMailMeetingInfo& meeting, int start) {
    const int now = TimeHelper::Now();
    // A meeting of several days that began yesterday reads "Now" until it ends, and not as a day
    // overdue.
    const bool isRunning = meeting.LastsDays() && start <= now && now < meeting.GetEndOf(start);
    return RelativeTime(isRunning ? now : start);
}

bool StartsWithin(CEMailMeetingInfo& meeting, int low, int high) {
    // Both ends count, so one second more is asked for, in 64 bits as high may be the largest int.
    // The bounds below then leave out any start outside low to high.
    const auto starts = meeting.GetStartTimes(low, ClampTime(high + std::int64_t(1)));
    return starts.lower_bound(low) != starts.upper_bound(high);
}

bool IsAgreedTo(const meeting_info_ptr& meeting) {
    if (meeting->IsAppointment() || (meeting->IsOwn() && !meeting->MayBeForged()))
        return true;
    const auto own = meeting->GetOwnMember();
    // Depends on the order of the response values: all up to tentative count as agreed. Without an
    // own member there is no agreement.
    return own && own->GetResponseType() <= ical_response_tentative;
}

void CSnoozeChoice::Attach(ZQ::UI::IUIObject* control) {
    std::vector<std::wstring> titles;
    for (const auto& [count, unit] : delayTimeInfo)
        titles.push_back(L" " + Duration(count, unit));
    m_button.Attach(control);
    m_button.SetChoices(titles);
    m_button.SetSelectedIndex(0);
}

int CSnoozeChoice::GetSeconds() const {
    // A negative index, with nothing selected, falls back to the first choice, 5 * 60 = 300
    // seconds.
    const auto& [count, unit] = delayTimeInfo[std::max(m_button.GetSelectedIndex(), 0)];
    return count * unit.seconds;
}

void CReminderCard::Attach(ZQ::UI::IUIObject* view) {
    m_subject.Attach(view->FindChild("ical_name"));
    m_start.Attach(view->FindChild("ical_time"));
    m_relativeTime.Attach(view->FindChild("reminder_time"));
    m_details.Attach(view, {});
}

void CReminderCard::Show(const meeting_info_ptr& meeting) {
    const int start = DisplayStart(*meeting);
    m_subject.SetText(MeetingTexts::SubjectOf(*meeting, start));
    m_start.SetText(MeetingTexts::DateAndClock(start));
    m_relativeTime.SetText(RelativeTime(*meeting, start));
    m_details.Show(meeting, start);
}

} // namespace Varnu::UI::Reminders
