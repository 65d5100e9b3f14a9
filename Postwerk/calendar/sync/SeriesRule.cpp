/*
 * Keeps the stored rule of a meeting in step with what its organizer has written, and reads it
 * back. Follow creates, rewrites or deletes the row to suit the event, and hands a meeting known
 * only by single dates to FollowDates, whose rows have neither a frequency nor a written text.
 * Both take the start from the meeting, so that must be up to date before they are called.
 */
#include "Postwerk/calendar/sync/SeriesRule.h"

#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/calendar/store/RuleDays.h"
#include "Postwerk/calendar/store/SeriesChanges.h"
#include "VCalendarLib/NamedTimeZone.h"
#include "VCalendarLib/VCalendarInfo.h"

#include <algorithm>

namespace Varnu::PluginNS::SeriesRule {

using namespace EMailNS;
using ICNS::CCalEvent;

namespace {

// Looks at the series' clock once in four weeks, and for the day of the change where it has been moved.
CClockChanges FindClockChanges(const CCalEvent& event) {
    constexpr int kStep = 28;
    const boost::posix_time::ptime start = event.GetStartTime();
    const auto dayOf = [&](int year) {
        return int((boost::gregorian::date(year, 1, 1) - start.date()).days());
    };
    // How many seconds the start on that day is off from whole days of 24 hours. A series at 09:00
    // in New York that begins in January has -3600 in July.
    const auto shiftOn = [&](std::int64_t day) {
        return int(
            (event.GetStartAfter(int(day)) - start - boost::posix_time::hours(24 * day)).total_seconds());
    };
    CClockChanges changes;
    // Must come before dayOf is called, which can't count days from a special time.
    if (start.is_special())
        return changes;
    changes.Add(0, 0);
    for (const auto& [day, shift] :
         ICNS::FindChanges(std::max(dayOf(1970), 0), dayOf(2038), kStep, 0, shiftOn))
        changes.Add(int(day), shift);
    return changes;
}

void Fill(CEMailMeetingRuleBean& rule, const CEMailMeetingBean& meeting, const CCalEvent& event) {
    // The event must have a rule; Follow calls this only when it does.
    const ICNS::CCalRule& written = *event.GetRule();
    rule.meetingid = meeting.meetingid;
    rule.freq = written.FREQ;
    rule.interval = written.INTERVAL;
    rule.count = written.COUNT;
    rule.start = meeting.starttime;
    rule.until = TimeHelper::PTimeToCTime(written.UNTIL);
    const auto parts = [](auto& of) {
        return std::tie(of.BYSECOND, of.BYMINUTE, of.BYHOUR, of.BYDAY, of.BYMONTHDAY, of.BYYEARDAY,
                        of.BYWEEKNO, of.BYMONTH, of.BYSETPOS, of.WKST);
    };
    parts(rule) = parts(written);
    rule.rawInfo = written.raw;
    // The bean may be that of a stored row, and a meeting that has become an all-day one must not
    // keep its old shifts.
    rule.clockchanges.clear();
    if (!event.IsAllDay()) { // whole days are local ones wherever they are shown
        // Works on the days copied above, so it has to follow them. Monday 00:30 in Berlin is
        // still Sunday in UTC.
        ShiftRuleDays(rule, event.GetUtcDayShift());
        rule.clockchanges = FindClockChanges(event).GetText();
    }
}

} // namespace

std::string GetWritten(calendar_t& calendar, const std::string& meetingId) {
    const meeting_rule_ptr_t stored = calendar.QueryMeetingRuleBean(meetingId);
    // Also empty for a row that FollowDates has made.
    return stored.IsValid() ? stored->rawInfo : "";
}

std::optional<int> FindStartAfter(calendar_t& calendar, const std::string& meetingId, int midnight) {
    constexpr int kDay = 24 * 3600;
    const meeting_rule_ptr_t stored = calendar.QueryMeetingRuleBean(meetingId);
    if (!stored.IsValid() || stored->freq.empty())
        return std::nullopt;
    const CClockChanges changes(stored->clockchanges);
    // For a start of 32400 (09:00) and a midnight of 864000 (day 10) this is 9 + 1 = 10. Day 9
    // begins at 810000, too early; day 10 at 896400, which fits. Neighbouring days are tried
    // because a clock shift can move a start across midnight.
    const int last = (midnight - stored->start) / kDay + 1;
    for (int day = std::max(last - 2, 0); day <= last; ++day) {
        const std::int64_t start = stored->start + std::int64_t(day) * kDay + changes.GetShift(day);
        if (start >= midnight && start < std::int64_t(midnight) + kDay)
            return int(start);
    }
    return std::nullopt;
}

void FollowDates(calendar_t& calendar, const CEMailMeetingBean& meeting) {
    meeting_rule_ptr_t stored = calendar.QueryMeetingRuleBean(meeting.meetingid);
    const bool isSeries = CChangedOccurrences(meeting.occurrences).CountStanding() > 1;
    // Such a row already says all that would be written, so it isn't touched.
    if (stored.IsValid() && isSeries && stored->rawInfo.empty() && stored->start == meeting.starttime)
        return;
    // Replaced rather than updated, so that nothing of an earlier written rule stays in it.
    if (stored.IsValid())
        stored.Delete();
    if (!isSeries)
        return;
    CEMailMeetingRuleBean rule;
    rule.meetingid = meeting.meetingid;
    rule.start = meeting.starttime;
    calendar.CreateMeetingRuleBean(rule);
}

void Follow(calendar_t& calendar, const CEMailMeetingBean& meeting, const CCalEvent& event) {
    // Asked before the row is looked at, since the branch below would delete the rule of such a
    // meeting.
    if (!event.GetRule() && meeting.createtime == kDatesOnly)
        return FollowDates(calendar, meeting);
    meeting_rule_ptr_t stored = calendar.QueryMeetingRuleBean(meeting.meetingid);
    if (!event.GetRule()) {
        if (stored.IsValid())
            stored.Delete();
    } else if (stored.IsValid()) {
        Fill(*stored.GetBean(), meeting, event);
        stored.Update();
    } else {
        CEMailMeetingRuleBean rule;
        Fill(rule, meeting, event);
        calendar.CreateMeetingRuleBean(rule);
    }
}

} // namespace Varnu::PluginNS::SeriesRule
