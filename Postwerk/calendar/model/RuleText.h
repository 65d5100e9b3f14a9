#pragma once

#include "Postwerk/calendar/model/RulePattern.h"

// How a series recurs, as one would say it in the person's language.
namespace Varnu::PluginNS::RuleText {

// "Every 2 weeks on Mon, Wed". The lists are those of the person's own clock. An unknown frequency stays as
// it was written.
std::wstring Describe(const EMailNS::CEMailMeetingRuleBean& rule, const rule_lists_t& lists);
std::wstring Describe(const std::string& ruleText);

struct range_t {
    std::wstring first; // day
    std::wstring last;  // empty: it doesn't end with a day
    int times = 0;      // 0: it isn't counted
    std::wstring clock; // "10:00 - 11:00", or that it lasts all day
};
// The whole sentence.
std::wstring Complete(const std::wstring& days, const range_t& range);
std::wstring ClockRange(const std::wstring& start, const std::wstring& end);

} // namespace Varnu::PluginNS::RuleText
