/*
 * Turns a recurrence rule into a sentence in the person's language. Describe starts from the
 * frequency and wraps the text so far in further templates for months, days of the month, days of
 * the year and weekdays, so the order of its steps is the order of the words. Complete then joins
 * such a text with the dates and the clock. Nothing is kept between calls.
 */
#include "Postwerk/calendar/model/RuleText.h"

#include "Postwerk/calendar/model/MeetingTexts.h"

#include <map>

namespace Varnu::PluginNS::RuleText {

using MeetingTexts::Text;

namespace {

constexpr const char* kOrdinals[] = {"1st", "2nd", "3rd", "4th", "5th"};

// Values come in the set's ascending order, so -1 stands before 1. An empty set gives an empty
// string.
template <class Word>
std::wstring List(const std::set<int>& values, const Word& word) {
    std::wstring list;
    for (const int value : values)
        list = list.empty() ? word(value) : Text("%1%, %2%", list, word(value));
    return list;
}

// The table ends at 5: 6 and -2 come out as the bare numbers "6" and "-2".
std::wstring Ordinal(int place) {
    if (place == -1)
        return Text("last");
    return place >= 1 && place <= std::ssize(kOrdinals) ? Text(kOrdinals[place - 1]) : std::to_wstring(place);
}

std::wstring DayOfMonth(int day) {
    if (day == -1)
        return Text("the last day");
    // -3 reads "day 3 from the end".
    return day > 0 ? Text("day %1%", day) : Text("day %1% from the end", -day);
}

std::wstring Month(int month) {
    return month >= 1 && month <= 12 ? Text(MeetingTexts::kMonths[month - 1]) : std::to_wstring(month);
}

// Needs 0 to 6, Sunday being 0: the table is read unchecked, relying on rule_lists_t to leave out
// what is no weekday.
std::wstring Weekday(int weekday) {
    return Text(MeetingTexts::kWeekdays[weekday]);
}

// Empty for an unknown frequency, which Describe takes as the sign to show the rule as written.
// Keys must match in case; intervals of 1 or less read as "Every day" and the like.
std::wstring Frequency(const std::string& frequency, int interval) {
    static const std::map<std::string, std::pair<const char*, const char*>> texts{
        {"DAILY", {"Every day", "Every %1% days"}},
        {"WEEKLY", {"Every week", "Every %1% weeks"}},
        {"MONTHLY", {"Every month", "Every %1% months"}},
        {"YEARLY", {"Every year", "Every %1% years"}}};
    const auto found = texts.find(frequency);
    if (found == texts.end())
        return {};
    return interval > 1 ? Text(found->second.second, interval) : Text(found->second.first);
}

} // namespace

std::wstring Describe(const EMailNS::CEMailMeetingRuleBean& rule, const rule_lists_t& lists) {
    std::wstring text = Frequency(rule.freq, rule.interval);
    if (text.empty())
        return Wide(rule.rawInfo);
    // 1 to 5 are Monday to Friday. "Every 2 days" on those is another rule, hence the look at the
    // interval.
    if (rule.freq == "DAILY" && lists.weekdays == std::set{1, 2, 3, 4, 5} && rule.interval <= 1)
        return Text("Every workday");
    const auto on = [&](const std::wstring& days) { text = Text("%1% on %2%", text, days); };
    if (!lists.months.empty())
        text = Text("%1% in %2%", text, List(lists.months, Month));
    if (!lists.monthDays.empty())
        on(List(lists.monthDays, DayOfMonth));
    if (!lists.yearDays.empty())
        on(List(lists.yearDays, [](int day) { return Text("day %1% of the year", day); }));
    if (lists.weekdays.empty() || lists.weekdays.size() == 7)
        return text;
    const std::wstring weekdays = List(lists.weekdays, Weekday);
    const bool namesOnlyWeekdays =
        lists.months.empty() && lists.monthDays.empty() && lists.yearDays.empty() && lists.positions.empty();
    if (rule.freq == "WEEKLY" && rule.interval <= 1 && namesOnlyWeekdays)
        return Text("Every week on %1%", weekdays);
    // MONTHLY with position -1 and weekday 5 gives "Every month on the last" and then Friday's
    // name.
    on(lists.positions.empty() ? weekdays : Text("the %1% %2%", List(lists.positions, Ordinal), weekdays));
    return text;
}

std::wstring Describe(const std::string& ruleText) {
    const auto rule = MakeRuleRow(ruleText);
    return Describe(rule, rule_lists_t(rule));
}

std::wstring Complete(const std::wstring& days, const range_t& range) {
    // A last day wins over a count. Without either, only the first day is told.
    const std::wstring when = !range.last.empty() ? Text("from %1% to %2%", range.first, range.last)
                              : range.times == 1  ? Text("once from %1%", range.first)
                              : range.times > 0   ? Text("%1% times from %2%", range.times, range.first)
                                                  : Text("from %1%", range.first);
    return Text("%1%, %2%, %3%", days, when, range.clock);
}

std::wstring ClockRange(const std::wstring& start, const std::wstring& end) {
    return start + L" - " + end;
}

} // namespace Varnu::PluginNS::RuleText
