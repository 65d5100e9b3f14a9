#pragma once

#include "Postwerk/calendar/model/MeetingTexts.h"
#include "platform/json11/Json.h"

// The lists of the recurrence dialog. A rule record holds indexes into them.
namespace Varnu::PluginNS {

// What the dialog's controls say, by their names, and "bFullDay".
using rule_record_t = json11::Json::object;

struct rule_item_t {
    std::string textId;
    std::string value; // in a rule's text; for a frequency the name of its page
};
using rule_items_t = std::vector<rule_item_t>;

enum rule_frequency_t : int { rule_daily, rule_weekly, rule_monthly, rule_yearly };

inline const rule_items_t s_freqItemInfo{{"By Day", "meeting_setting_by_day"},
                                         {"By Week", "meeting_setting_by_week"},
                                         {"By Month", "meeting_setting_by_month"},
                                         {"By Year", "meeting_setting_by_year"}};

inline const rule_items_t kDayOrdinalItemInfoArr = [] {
    rule_items_t days;
    for (int day = 1; day <= 31; ++day)
        days.push_back({std::to_string(day), std::to_string(day)});
    days.push_back({"last_day", "-1"});
    return days;
}();

inline const rule_items_t kWeekOrdinalItemInfoArr{
    {"1st", "1"}, {"2nd", "2"}, {"3rd", "3"}, {"4th", "4"}, {"last", "-1"}};

inline const rule_items_t kMonthOrdinalItemInfoArr = [] {
    rule_items_t months;
    for (const char* month : MeetingTexts::kMonths)
        months.push_back({month, std::to_string(months.size() + 1)});
    return months;
}();

// The text id also names the weekday's check box.
inline const rule_items_t kWeekItemInfoArr{{"Sun", "SU"}, {"Mon", "MO"}, {"Tue", "TU"}, {"Wed", "WE"},
                                           {"Thu", "TH"}, {"Fri", "FR"}, {"Sat", "SA"}};

} // namespace Varnu::PluginNS
