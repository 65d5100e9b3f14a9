#pragma once

#include "Postwerk/calendar/store/MeetingBeans.h"

#include <optional>
#include <set>
#include <vector>

namespace Varnu::PluginNS {

// What an iCalendar rule says of its days, and how it was written.
EMailNS::CEMailMeetingRuleBean MakeRuleRow(const std::string& ruleText);

// The BY parts of a rule. What is no value of its kind is left out. Weekdays count from Sunday, 0; negative
// numbers from the end.
struct rule_lists_t {
    rule_lists_t() = default;
    explicit rule_lists_t(const EMailNS::CEMailMeetingRuleBean& row);

    std::set<int> weekdays;
    std::set<std::pair<int, int>> numberedWeekdays; // "-1FR" is {-1, 5}
    std::set<int> monthDays, yearDays, weeks, months, positions;
    int weekStart = 1;
};

// The days that a rule names, period by period: day, week, month or year. It knows no clock, no zone and no
// end. Days count from 1970-01-01.
class CRulePattern {
public:
    CRulePattern(const EMailNS::CEMailMeetingRuleBean& row, int firstDay);

    // Where the next period begins; nothing for an unknown frequency.
    std::optional<std::int64_t> GetCursor() const;
    // Its days, none before the first day. The cursor must lie within the years that a date can hold.
    std::vector<int> TakePeriod();
    // No day will come any more: from 1901 to 2099, dates and weekdays meet again every 28 years.
    bool IsBarren() const;

private:
    enum class Frequency { Daily, Weekly, Monthly, Yearly, Unknown };

    std::int64_t __StartOf(std::int64_t period) const;
    bool __IsRuleDate(int day) const;
    bool __IsRuleWeekday(int day) const;

    rule_lists_t m_lists;
    const int m_firstDay;
    const int m_interval;
    Frequency m_frequency;
    std::int64_t m_period = 0; // counted from that of the first day
    int m_daysInVain = 0;      // since the last that fitted
};

} // namespace Varnu::PluginNS
