/*
 * Moves the days that a recurrence rule names. ShiftRuleDays picks the shift for each column, and
 * the shifts pass their comma-separated lists through ChangeItems, which rewrites item by item and
 * joins them again.
 */
#include "Postwerk/calendar/store/RuleDays.h"

#include "Postwerk/calendar/store/MeetingBeans.h"
#include "VCalendarLib/CalValueUtils.h"
#include "VCalendarLib/Weekdays.h"

#include <algorithm>
#include <sstream>

namespace Varnu::PluginNS::EMailNS {

namespace {

template <class Change>
std::string ChangeItems(const std::string& list, const Change& change) {
    std::string changed;
    std::istringstream items(list);
    for (std::string item; std::getline(items, item, ',');)
        changed += (changed.empty() ? "" : ",") + change(item);
    return changed;
}

// Days count from the start (1) or from the end (-1): there is no 0 between them.
std::string ShiftNumberedDays(const std::string& list, int days) {
    return ChangeItems(list, [days](const std::string& item) {
        const int day = std::clamp(ICNS::ParseNumber(item), -366, 366);
        // Steps over the missing 0: 1 by -1 gives -1, the last day of the period before, and -1 by
        // 1 gives 1.
        return day == 0 ? item : std::to_string(day + days == 0 ? days : day + days);
    });
}

std::string ShiftMonths(const std::string& list, int months) {
    return ChangeItems(list, [months](const std::string& item) {
        const int month = ICNS::ParseNumber(item);
        // Wraps around the year: 1 by -1 gives 11 % 12 + 1 = 12, and 12 by 1 gives 24 % 12 + 1 =
        // 1.
        return month < 1 || month > 12 ? item : std::to_string((month + months + 11) % 12 + 1);
    });
}

} // namespace

std::string ShiftWeekdays(const std::string& weekdays, int days) {
    return ChangeItems(weekdays, [days](std::string item) {
        // Only the last two letters change, so a number before them stays.
        if (const auto day = ICNS::ParseWeekday(item))
            item.replace(item.size() - 2, 2, ICNS::kWeekdayCodes[(*day + days % 7 + 7) % 7]);
        return item;
    });
}

void ShiftRuleDays(CEMailMeetingRuleBean& rule, int days) {
    if (days == 0)
        return;
    // Has to be asked before BYMONTHDAY is moved: by -1, day 1 of month 3 becomes day -1 of month
    // 2.
    if (rule.BYMONTHDAY == std::to_string(-days)) // the day lies in the month beside
        rule.BYMONTH = ShiftMonths(rule.BYMONTH, days);
    rule.BYMONTHDAY = ShiftNumberedDays(rule.BYMONTHDAY, days);
    rule.BYYEARDAY = ShiftNumberedDays(rule.BYYEARDAY, days);
    rule.BYDAY = ShiftWeekdays(rule.BYDAY, days);
    // An empty week start means Monday, which has to be written out once it moves.
    rule.WKST = ShiftWeekdays(rule.WKST.empty() ? "MO" : rule.WKST, days);
}

} // namespace Varnu::PluginNS::EMailNS
