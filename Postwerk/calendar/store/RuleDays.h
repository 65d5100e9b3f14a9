#pragma once

#include <string>

// A rule names the days of the organizer's clock, but its row is expanded on UTC dates. Where the two dates
// of a start differ, the days are moved by that difference when the row is written, and back when it is
// shown.
namespace Varnu::PluginNS::EMailNS {

class CEMailMeetingRuleBean;

// "MO,-1FR" by -1 gives "SU,-1TH". What is no weekday stays.
std::string ShiftWeekdays(const std::string& weekdays, int days);

// By -1, 0 or 1: its weekdays, the week's start, and the days of the month and of the year.
void ShiftRuleDays(CEMailMeetingRuleBean& rule, int days);

} // namespace Varnu::PluginNS::EMailNS
