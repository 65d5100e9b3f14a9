/*
 * Works out the days on which a recurrence rule falls, one day, week, month or year at a time.
 * MakeRuleRow splits the rule's text into a row, rule_lists_t parses the row's lists, and
 * CRulePattern tests each day of a period against them. Days are whole numbers counted from
 * 1970-01-01. A caller asks GetCursor where the next period begins, then TakePeriod for its days,
 * which also moves on; IsBarren tells when to give up. Where a rule ends is not looked at here.
 */
#include "Postwerk/calendar/model/RulePattern.h"

#include "Postwerk/calendar/model/LocalDays.h"
#include "VCalendarLib/CalValueUtils.h"
#include "VCalendarLib/Weekdays.h"

#include <chrono>
#include <sstream>

namespace Varnu::PluginNS {
namespace {

namespace chrono = std::chrono;

chrono::year_month_day DateOf(int day) {
    return chrono::sys_days(chrono::days(day));
}

int DayOf(const chrono::sys_days& date) {
    return int(date.time_since_epoch().count());
}

// Where a day stands in a month or a year: 1 is the first, -1 the last.
struct place_t {
    int fromStart, fromEnd;

    bool Passes(const std::set<int>& places) const {
        return places.empty() || places.contains(fromStart) || places.contains(fromEnd);
    }
};

place_t PlaceInMonth(int day) {
    const auto date = DateOf(day);
    // In a month of 31 days, the 30th gives 30 and 30 - 31 - 1 = -2.
    return {int(unsigned(date.day())), day - DayOf(date.year() / date.month() / chrono::last) - 1};
}

place_t PlaceInYear(int day) {
    const auto year = DateOf(day).year();
    return {day - DayOf(year / 1 / 1) + 1, day - DayOf(year / 12 / 31) - 1};
}

// As ISO 8601 counts: a week belongs to the year of its Thursday.
place_t PlaceOfWeek(int day) {
    // Goes back to Monday, then on to Thursday. Friday, 2021-01-01, leads to 2020-12-31, day 366
    // of its year: (366 + 6) / 7 = 53, and from the end (-1 - 6) / 7 = -1.
    const place_t thursday = PlaceInYear(day - (LocalDays::Weekday(day) + 6) % 7 + 3);
    return {(thursday.fromStart + 6) / 7, (thursday.fromEnd - 6) / 7};
}

std::vector<std::string> Items(const std::string& list) {
    std::vector<std::string> items;
    std::istringstream stream(list);
    for (std::string item; std::getline(stream, item, ',');)
        items.push_back(item);
    return items;
}

// What no year has that many of stays as one number that never fits.
int ParsePlace(const std::string& item) {
    return std::clamp(ICNS::ParseNumber(item), -367, 367);
}

std::set<int> ParseNumbers(const std::string& list) {
    std::set<int> numbers;
    for (const auto& item : Items(list))
        numbers.insert(ParsePlace(item));
    // Places begin at 1 and -1, so 0 names none. A number that is too large stays, clamped: it
    // makes the list fit no day, whereas an empty list would allow every day.
    numbers.erase(0);
    return numbers;
}

} // namespace

EMailNS::CEMailMeetingRuleBean MakeRuleRow(const std::string& ruleText) {
    auto parts = ICNS::ParseRule(ruleText);
    EMailNS::CEMailMeetingRuleBean row;
    row.freq = parts["FREQ"];
    row.interval = ICNS::ParseNumber(parts["INTERVAL"]);
    row.BYDAY = parts["BYDAY"];
    row.BYMONTHDAY = parts["BYMONTHDAY"];
    row.BYYEARDAY = parts["BYYEARDAY"];
    row.BYWEEKNO = parts["BYWEEKNO"];
    row.BYMONTH = parts["BYMONTH"];
    row.BYSETPOS = parts["BYSETPOS"];
    row.WKST = parts["WKST"];
    // Keeps the whole text, including parts that have no field above.
    row.rawInfo = ruleText;
    return row;
}

rule_lists_t::rule_lists_t(const EMailNS::CEMailMeetingRuleBean& row)
    : monthDays(ParseNumbers(row.BYMONTHDAY))
    , yearDays(ParseNumbers(row.BYYEARDAY))
    , weeks(ParseNumbers(row.BYWEEKNO))
    , months(ParseNumbers(row.BYMONTH))
    , positions(ParseNumbers(row.BYSETPOS))
    , weekStart(ICNS::ParseWeekday(row.WKST).value_or(1)) {
    const bool countsWeekdays = row.freq == "MONTHLY" || row.freq == "YEARLY";
    for (const auto& item : Items(row.BYDAY)) {
        const auto weekday = ICNS::ParseWeekday(item);
        // In a monthly rule, 2TU becomes the pair (2, 2), the second Tuesday. In a daily or weekly
        // one the number is ignored, and it means every Tuesday.
        if (weekday && countsWeekdays && ParsePlace(item) != 0)
            numberedWeekdays.emplace(ParsePlace(item), *weekday);
        else if (weekday)
            weekdays.insert(*weekday);
    }
}

CRulePattern::CRulePattern(const EMailNS::CEMailMeetingRuleBean& row, int firstDay)
    : m_lists(row)
    , m_firstDay(firstDay)
    , m_interval(std::max(row.interval, 1)) {
    constexpr std::string_view names[] = {"DAILY", "WEEKLY", "MONTHLY", "YEARLY"};
    // Frequency must keep the order of these names, with Unknown behind them: for any other text,
    // find gives the end, which is 4.
    m_frequency = Frequency(std::ranges::find(names, row.freq) - names);

    // A rule that names no days means those like its first.
    if (!m_lists.weekdays.empty() || !m_lists.numberedWeekdays.empty() || !m_lists.monthDays.empty() ||
        !m_lists.yearDays.empty() || !m_lists.weeks.empty())
        return;
    if (m_frequency == Frequency::Weekly)
        m_lists.weekdays = {LocalDays::Weekday(firstDay)};
    else if (m_frequency != Frequency::Daily)
        m_lists.monthDays = {PlaceInMonth(firstDay).fromStart};
    // A yearly rule with its own months keeps them and takes only the day from its first. One that
    // starts on 29 February falls in leap years alone.
    if (m_frequency == Frequency::Yearly && m_lists.months.empty())
        m_lists.months = {int(unsigned(DateOf(firstDay).month()))};
}

std::int64_t CRulePattern::__StartOf(std::int64_t period) const {
    if (m_frequency == Frequency::Daily)
        return m_firstDay + period;
    // Shifting by weekStart makes that weekday count as 0. With weeks from Monday (1) and a first
    // day on Wednesday, the shifted day is a Tuesday (2), and two days back is Monday.
    if (m_frequency == Frequency::Weekly)
        return m_firstDay - LocalDays::Weekday(m_firstDay - m_lists.weekStart) + 7 * period;
    const int near = int(std::min<std::int64_t>(period, 10'000)); // far enough, and still a date
    const auto first = DateOf(m_firstDay);
    if (m_frequency == Frequency::Monthly)
        return DayOf((first.year() / first.month() + chrono::months(near)) / 1);
    return DayOf((first.year() + chrono::years(near)) / 1 / 1);
}

std::optional<std::int64_t> CRulePattern::GetCursor() const {
    // No day of the next TakePeriod comes before this one, so a caller can stop once it is past
    // its range. Without a known frequency there is nothing to take.
    return m_frequency == Frequency::Unknown ? std::nullopt : std::optional(__StartOf(m_period));
}

bool CRulePattern::IsBarren() const {
    constexpr int kCycle = 28 * 1461 / 4, kFirstPeriod = 366; // of which only the end may count
    // That is 10227 + 366 days, the first being 28 years with their leap days. Days that the
    // interval skips are not counted.
    return m_daysInVain > kCycle + kFirstPeriod;
}

std::vector<int> CRulePattern::TakePeriod() {
    std::vector<int> fitting, days;
    const int begin = int(__StartOf(m_period)), end = int(__StartOf(m_period + 1));
    for (int day = begin; day < end; ++day)
        if (__IsRuleDate(day))
            fitting.push_back(day);
    // Days before the first are dropped only now, as they still count for the positions. If
    // Monday, Wednesday and Friday fit and the series starts on Wednesday, position 2 is that
    // Wednesday.
    for (int i = 0, count = int(fitting.size()); i < count; ++i)
        if (fitting[i] >= m_firstDay && place_t{i + 1, i - count}.Passes(m_lists.positions))
            days.push_back(fitting[i]);
    m_daysInVain = days.empty() ? m_daysInVain + end - begin : 0;
    m_period += m_interval;
    return days;
}

bool CRulePattern::__IsRuleDate(int day) const {
    // Each list only narrows the choice: day 13 together with Friday leaves the Fridays that are a
    // 13th.
    return __IsRuleWeekday(day) &&
           (m_lists.months.empty() || m_lists.months.contains(int(unsigned(DateOf(day).month())))) &&
           (m_lists.monthDays.empty() || PlaceInMonth(day).Passes(m_lists.monthDays)) &&
           (m_lists.yearDays.empty() || PlaceInYear(day).Passes(m_lists.yearDays)) &&
           (m_lists.weeks.empty() || PlaceOfWeek(day).Passes(m_lists.weeks));
}

bool CRulePattern::__IsRuleWeekday(int day) const {
    const int weekday = LocalDays::Weekday(day);
    if (m_lists.weekdays.contains(weekday))
        return true;
    if (m_lists.numberedWeekdays.empty())
        return m_lists.weekdays.empty();
    // Numbered weekdays count within the year only if a yearly rule names no months.
    const place_t place =
        m_frequency == Frequency::Yearly && m_lists.months.empty() ? PlaceInYear(day) : PlaceInMonth(day);
    // The 14th gives (14 + 6) / 7 = 2, the 15th gives 3. From the end, the 25th of 31 days is at
    // -7, and (-7 - 6) / 7 = -1, the last of its weekday.
    return m_lists.numberedWeekdays.contains({(place.fromStart + 6) / 7, weekday}) ||
           m_lists.numberedWeekdays.contains({(place.fromEnd - 6) / 7, weekday});
}

} // namespace Varnu::PluginNS
