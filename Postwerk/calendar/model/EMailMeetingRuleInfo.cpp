/*
 * Turns a stored recurrence row into the start times of a series, worked out as far as they are
 * asked for. The constructor fixes the first start, the last day and a pattern in the organizer's
 * days. GetStartTimes then follows the zone, asks CanOccur for a cheap no, and lets __SetTimes
 * extend m_times to the window's end. Dates listed beside the rule are merged in, and __Change
 * comes last to place moved occurrences and drop cancelled ones. Pattern days count from
 * m_firstDay and local days from m_localDay.
 */
#include "Postwerk/calendar/model/EMailMeetingRuleInfo.h"

#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/model/RuleText.h"
#include "Postwerk/calendar/store/RuleDays.h"
#include "VCalendarLib/CalValueUtils.h"

#include <sstream>

namespace Varnu::PluginNS {

using LocalDays::kSeconds;

namespace {

constexpr std::size_t kEndlessCount = 301;
// A daily meeting that lasts for decades would put thousands of occurrences on every day.
constexpr int kMostRunning = 31;
// Summer time moves the organizer's last occurrence against ours by this much.
constexpr int kSummerTime = 3600;

// Brings a row back to the days that its organizer wrote, and tells by how many they had been moved. The
// moved days alone can't say "the day before the first Monday".
int RestoreWrittenDays(EMailNS::CEMailMeetingRuleBean& rule) {
    // WKST is the marker: where the row's week start is the written one moved by a day, that shift
    // also tells how far the other lists were moved. Without FREQ, with an equal week start, or
    // where neither shift fits, the row stays as it is and the result is 0.
    auto written = ICNS::ParseRule(rule.rawInfo);
    const std::string weekStart = written["WKST"].empty() ? "MO" : written["WKST"];
    if (written["FREQ"].empty() || rule.WKST == weekStart)
        return 0;
    for (const int shift : {-1, 1}) {
        if (rule.WKST != EMailNS::ShiftWeekdays(weekStart, shift))
            continue;
        rule.BYDAY = written["BYDAY"];
        rule.BYMONTHDAY = written["BYMONTHDAY"];
        rule.BYYEARDAY = written["BYYEARDAY"];
        rule.BYMONTH = written["BYMONTH"];
        rule.WKST = weekStart;
        return shift;
    }
    return 0;
}

} // namespace

CEMailMeetingRuleInfo::CEMailMeetingRuleInfo(const row_t& row)
    : CBaseContextObject(row->GetContext())
    , m_row(row) {
    __Init();
}

// Runs again when the zone has moved the days. The order matters: __FindLastDay reads m_start,
// m_localDay and the clock changes, and the pattern needs the written days before the lists are
// shifted for display.
void CEMailMeetingRuleInfo::__Init() {
    const auto manager = CMeetingManager::Of(GetContext());
    if (const auto meeting = manager ? manager->GetMeeting(m_row->meetingid) : nullptr) {
        m_duration = std::max<std::int64_t>(std::int64_t(meeting->GetEndTime()) - meeting->GetStartTime(), 0);
        m_allDay = meeting->IsAllDay();
        m_changed = meeting->GetChangedOccurrences();
        m_isByOwnClock = meeting->IsAppointment();
    }
    m_clockChanges = CClockChanges(m_row->clockchanges);
    m_isByOwnClock &= !m_clockChanges.IsKnown();
    EMailNS::CEMailMeetingRuleBean rule = *m_row;
    m_start = m_allDay ? LocalDays::StartHere(rule.start) : rule.start;
    m_localDay = LocalDays::Of(m_start);
    m_lastDay = __FindLastDay();
    m_firstDay = m_allDay ? m_localDay : LocalDays::InUtc(rule.start) - RestoreWrittenDays(rule);
    m_pattern.emplace(rule, m_firstDay);

    EMailNS::ShiftRuleDays(rule, m_localDay - m_firstDay);
    m_shown = rule_lists_t(rule);
    for (const auto& [position, weekday] : m_shown.numberedWeekdays) {
        m_shown.positions.insert(position);
        m_shown.weekdays.insert(weekday);
    }
    __ListFurther();
}

void CEMailMeetingRuleInfo::__ListFurther() {
    m_further.clear();
    std::istringstream dates(ICNS::ParseRule(m_row->rawInfo)["RDATE"]);
    for (std::string date; m_further.size() < kEndlessCount && std::getline(dates, date, ',');) {
        const int start = ICNS::ParseNumber(date);
        m_further.insert(m_allDay ? LocalDays::StartHere(start) : start);
    }
}

// Whole days begin when the person's do, who may travel. All others may fall on another day there.
void CEMailMeetingRuleInfo::FollowZone() {
    if (m_allDay ? LocalDays::StartHere(m_row->start) == m_start : LocalDays::Of(m_start) == m_localDay)
        return;
    // __SetTimes only appends, so the old times must go before __Init sets up the pattern anew;
    // otherwise starts would be listed twice.
    m_times.clear();
    __Init();
}

// Takes a day as the pattern counts them. The result has 64 bits so that a start past 2038 comes
// back too large instead of wrapping, and __SetTimes can drop it.
std::int64_t CEMailMeetingRuleInfo::__StartOn(std::int64_t day) const {
    const std::int64_t number = day - m_firstDay;
    const std::int64_t start =
        m_start + number * kSeconds + m_clockChanges.GetShift(LocalDays::ClampTime(number));
    if ((!m_allDay && !m_isByOwnClock) || start != LocalDays::ClampTime(start))
        return start;
    return LocalDays::TimeAt(int(m_localDay + number), m_allDay ? 0 : TimeHelper::FetchTime(m_start));
}

std::int64_t CEMailMeetingRuleInfo::__EndOf(int start) const {
    // Rounds to whole days, as a day may have 23 or 25 hours: 90000 seconds plus 43200 make
    // 133200, which gives one day.
    if (m_allDay)
        return LocalDays::Start(LocalDays::Of(start) + int((m_duration + kSeconds / 2) / kSeconds));
    return start + m_duration;
}

std::optional<int> CEMailMeetingRuleInfo::__FindLastDay() const {
    const std::int64_t until = m_row->until;
    if (until == 0)
        return std::nullopt;
    const bool isBareDate = until % kSeconds == 0;
    if (m_allDay)
        return isBareDate ? LocalDays::InUtc(until) : LocalDays::Of(m_row->until);
    // Rounds down, so an end one hour before the start on day 100 gives day 99. What follows
    // corrects this by a day where the clock's changes call for it.
    const int day = m_localDay + LocalDays::InUtc(until - m_start);
    if (m_clockChanges.HasSummerTime()) {
        const auto isOver = [&](int last) {
            const int number = last - m_localDay;
            return m_start + std::int64_t(number) * kSeconds + m_clockChanges.GetShift(number) > until;
        };
        return isOver(day) ? day - 1 : isOver(day + 1) ? day : day + 1;
    }
    return day + (!isBareDate && __EndsInSummer(day + 1));
}

// Whether the end names that day's occurrence, which comes earlier by the organizer's clock than by ours. The
// end of the day before looks much the same.
bool CEMailMeetingRuleInfo::__EndsInSummer(int day) const {
    const std::int64_t ours = m_start + std::int64_t(day - m_localDay) * kSeconds;
    const std::int64_t early = ours - m_row->until;
    return early == kSummerTime || early == kSummerTime - 1 ||
           LocalDays::TimeAt(day, TimeHelper::FetchTime(m_start)) <= m_row->until;
}

// An end by date outranks the count. Without one the starts found so far are counted: with a count
// of 10 the eleventh is refused, and a rule with neither stops at kEndlessCount.
bool CEMailMeetingRuleInfo::__IsBeyondEnd(std::int64_t day) const {
    if (m_lastDay)
        return day - m_firstDay > *m_lastDay - m_localDay;
    return m_times.size() >= (m_row->count > 0 ? std::size_t(m_row->count) : kEndlessCount);
}

// Goes on where the last call stopped, and does nothing once m_pattern is reset. Whole periods are
// taken, so m_times may reach past `to` and GetStartTimes has to cut it.
void CEMailMeetingRuleInfo::__SetTimes(int to) {
    while (m_pattern) {
        const auto cursor = m_pattern->GetCursor();
        if (!cursor && !m_row->freq.empty()) // such as every few hours
            m_times.push_back(m_start);
        if (!cursor || m_pattern->IsBarren() || __IsBeyondEnd(*cursor))
            return m_pattern.reset();
        if (__StartOn(*cursor) >= to)
            return;
        for (const int day : m_pattern->TakePeriod())
            if (const auto start = __StartOn(day);
                !__IsBeyondEnd(day) && start < std::numeric_limits<int>::max())
                m_times.push_back(int(start));
    }
}

bool CEMailMeetingRuleInfo::IsVacated(int start) const {
    return m_changed.contains(start) &&
           std::ranges::none_of(m_changed, [&](const auto& one) { return one.second == start; });
}

void CEMailMeetingRuleInfo::__Change(std::set<int>& starts, int from, int to) {
    // All originals go before any new start comes in. With 100 moved to 200 and 200 to 300, a
    // single pass would insert 200 and then erase it.
    for (const auto& change : m_changed)
        starts.erase(change.first);
    for (const auto& [original, start] : m_changed) {
        if (start == 0 || start >= to || __EndOf(start) <= from)
            continue;
        // The original may lie after the window, where the times aren't worked out yet, and the
        // search below would miss it.
        __SetTimes(original + 1);
        // The series may have been moved since.
        if (m_row->freq.empty() || m_further.contains(original) ||
            std::ranges::binary_search(m_times, original))
            starts.insert(start);
    }
}

// An estimate from what is known already, with a day to spare: true may still mean none, but false
// saves GetStartTimes the work.
bool CEMailMeetingRuleInfo::CanOccur(int from, int to) const {
    const auto isOver = [&](int lastStart) { return lastStart + m_duration + kSeconds < from; };
    if (std::ranges::any_of(m_changed,
                            [&](const auto& one) { return one.second != 0 && !isOver(one.second); }))
        return true;
    if (!m_further.empty() && !isOver(*m_further.rbegin()))
        return true;
    return m_start <= to && !(m_row->until != 0 && isOver(m_row->until)) &&
           (m_pattern || (!m_times.empty() && !isOver(m_times.back())));
}

std::set<int> CEMailMeetingRuleInfo::GetStartTimes(int from, int to) {
    FollowZone();
    if (!CanOccur(from, to))
        return {};
    __SetTimes(to);
    const auto first = std::ranges::partition_point(
        m_times, [&](int start) { return start < from && __EndOf(start) <= from; });
    const auto begun = std::lower_bound(first, m_times.end(), from) - first;
    // Of the occurrences already running at `from`, the latest 31 stay: with 40 begun, the first 9
    // are skipped.
    const auto kept = first + std::max<std::ptrdiff_t>(begun - kMostRunning, 0);
    std::set<int> starts(kept, std::lower_bound(kept, m_times.end(), to));
    for (const int start : m_further)
        if (start < to && (start >= from || __EndOf(start) > from))
            starts.insert(start);
    __Change(starts, from, to);
    return starts;
}

std::wstring CEMailMeetingRuleInfo::GetReadableRule() const {
    return RuleText::Describe(*m_row, m_shown);
}

} // namespace Varnu::PluginNS
