/*
 * Turns the dialog's record into the value of an RRULE, a stored rule back into a record, and a
 * record into words. GetIcalRule collects named parts in a map and writes them in a fixed order at
 * its end; GetReadableStr describes the rule it gets from there, so words and rule come from one
 * reading of the record. ConvertRule fills in times and end and leaves the days to ConvertDays.
 * Both directions use the dialog's item tables, where a list's value is an index. Nothing is kept
 * between calls.
 */
#include "Postwerk/calendar/ui/compose/CalendarRuleForm.h"

#include "Postwerk/calendar/model/EMailMeetingRuleInfo.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/model/RuleText.h"
#include "Postwerk/calendar/ui/compose/EMailCalendarFormat.h"

// Between the recurrence dialog's record and a rule's other forms.
namespace Varnu::PluginNS {

using namespace MeetingTexts;

namespace {

// Reads the record as JSON, so a key that is missing or of another type gives false, 0 or an empty
// text, not an error. It holds its own copy, and the strings it returns by reference must not
// outlive it.
class CRecordReader {
public:
    explicit CRecordReader(const rule_record_t& record) : m_record(record) {}

    int Frequency() const { return m_record["combo_freq"].int_value(); }
    bool Is(const std::string& key) const { return m_record[key].bool_value(); }
    const std::string& String(const char* key) const { return m_record[key].string_value(); }
    std::wstring Shown(const char* key) const { return Wide(String(key)); }

    // An index outside the list means its first entry.
    const rule_item_t& Item(const char* key, const rule_items_t& items) const {
        // A negative index becomes a huge number here and so fails the same test as one past the
        // end. The table must not be empty.
        const std::size_t index = m_record[key].int_value();
        return items[index < items.size() ? index : 0];
    }
    rule_items_t Weekdays() const {
        // Starts from the whole table and drops what isn't ticked, so the weekdays come out in the
        // table's order.
        rule_items_t chosen = kWeekItemInfoArr;
        std::erase_if(chosen, [&](const auto& weekday) { return !Is(weekday.textId); });
        return chosen;
    }

private:
    const json11::Json m_record;
};

int IndexOf(const std::set<int>& values, const rule_items_t& items) {
    // The set must not be empty, which the callers check. Only its smallest value counts: of the
    // 1st and the 15th, the 1st is found. A value that the table lacks gives the first entry.
    const auto found = std::ranges::find(items, std::to_string(*values.begin()), &rule_item_t::value);
    return found == items.end() ? 0 : int(found - items.begin());
}

// Just after the last day's occurrence has begun. Of whole days it is the day itself: other programs may
// refuse a time there, or look up in their own zone what day it is.
std::string Until(const CRecordReader& rule, int lastDay) {
    // Multiplied in 64 bits, as the seconds of a late day don't fit into an int; ClampTime then
    // brings them into range.
    const std::string midnight =
        TimeHelper::GetUtcString(LocalDays::ClampTime(std::int64_t(lastDay) * LocalDays::kSeconds));
    int start = 0;
    // The first eight characters are the date alone, as in 20240315.
    if (rule.Is("bFullDay"))
        return midnight.substr(0, 8);
    if (!TimeHelper::ConvertTime(rule.String("st_time"), start))
        return midnight;
    // One second after the start is enough to keep the last occurrence: one at 9:00:00 gets a
    // limit of 9:00:01 local time, written in UTC.
    return TimeHelper::GetUtcString(LocalDays::TimeAt(lastDay, start) + 1);
}

bool ConvertDays(const CEMailMeetingRuleInfo& rule, rule_record_t& record) {
    const std::string& frequency = rule.GetRawInfo()->freq;
    const std::string interval = std::to_string(rule.GetRawInfo()->interval);
    const auto &weekdays = rule.GetByDay(), &days = rule.GetByMonthDay(), &positions = rule.GetbySetPos();
    const bool byPosition = !weekdays.empty() && !positions.empty();
    if (frequency == "DAILY") {
        record["combo_freq"] = int(rule_daily);
        // With any weekday given, the option for working days is taken and the interval is not
        // stored. True therefore doesn't promise that the record says all that the rule does.
        if (weekdays.empty())
            record.insert({{"every_fewdays", true}, {"day_interval", interval}});
        else
            record["weekdays"] = true;
        return true;
    }
    if (frequency == "WEEKLY") {
        record.insert({{"combo_freq", int(rule_weekly)}, {"week_interval", interval}});
        // The weekdays that are not in the rule are written as false. If they were left out, the
        // dialog would keep the tick that ProposeDays sets for the first day.
        for (int number = 0; const auto& weekday : kWeekItemInfoArr)
            record[weekday.textId] = weekdays.contains(number++);
        return true;
    }
    if (frequency == "MONTHLY") {
        record["combo_freq"] = int(rule_monthly);
        if (!days.empty())
            record.insert({{"by_month_1", true},
                           {"month_interval_1", interval},
                           {"combo_month_day_ordinal", IndexOf(days, kDayOrdinalItemInfoArr)}});
        else if (byPosition)
            record.insert({{"by_month_2", true},
                           {"month_interval_2", interval},
                           {"combo_month_week_ordinal", IndexOf(positions, kWeekOrdinalItemInfoArr)},
                           {"combo_month_week", *weekdays.begin()}});
        // Days of the month win over a weekday with its position. A rule that has neither is
        // refused, though the record already holds its frequency.
        return !days.empty() || byPosition;
    }
    if (frequency != "YEARLY")
        return false;
    record["combo_freq"] = int(rule_yearly);
    // A yearly rule must name its month, and IndexOf below needs a set that isn't empty.
    if (rule.GetByMonth().empty())
        return false;
    const int month = IndexOf(rule.GetByMonth(), kMonthOrdinalItemInfoArr);
    if (!days.empty())
        record.insert({{"every_year_1", true},
                       {"combo_month_1", month},
                       {"combo_year_day_ordinal", IndexOf(days, kDayOrdinalItemInfoArr)}});
    else if (byPosition)
        record.insert({{"every_year_2", true},
                       {"combo_month_2", month},
                       {"combo_year_week_ordinal", IndexOf(positions, kWeekOrdinalItemInfoArr)},
                       {"combo_year_week", *weekdays.begin()}});
    return !days.empty() || byPosition;
}

} // namespace

bool CCalendarRuleForm::GetIcalRule(const rule_record_t& record, std::string& text) {
    const CRecordReader rule(record);
    std::map<std::string, std::string> parts{{"WKST", "SU"}};
    // The count wins if both ends are ticked, as a rule may have only one of them. With neither,
    // the series has no end.
    if (rule.Is("radio_repeat_times")) {
        parts["COUNT"] = rule.String("edit_repeat_times");
    } else if (rule.Is("radio_end_date")) {
        const auto lastDay = LocalDays::Parse(rule.String("end_date"));
        // The text is written only at the end of the function, so a false answer leaves it as it
        // was.
        if (!lastDay)
            return false;
        parts["UNTIL"] = Until(rule, *lastDay);
    }

    const auto onDay = [&](const char* day) {
        parts["BYMONTHDAY"] = rule.Item(day, kDayOrdinalItemInfoArr).value;
    };
    const auto onWeekday = [&](const char* position, const char* weekday) {
        // The two parts work together: BYDAY=TU names all Tuesdays of the month, and BYSETPOS=2
        // picks the second.
        parts["BYSETPOS"] = rule.Item(position, kWeekOrdinalItemInfoArr).value;
        parts["BYDAY"] = rule.Item(weekday, kWeekItemInfoArr).value;
    };
    switch (rule.Frequency()) {
    case rule_daily:
        parts["FREQ"] = "DAILY";
        parts["INTERVAL"] = rule.Is("every_fewdays") ? rule.String("day_interval") : "1";
        // An empty part is left out below, so a rule for every few days gets no BYDAY.
        parts["BYDAY"] = rule.Is("every_fewdays") ? "" : "MO,TU,WE,TH,FR";
        break;
    case rule_weekly:
        parts["FREQ"] = "WEEKLY";
        parts["INTERVAL"] = rule.String("week_interval");
        // Monday and Wednesday become "MO,WE". With nothing ticked the part stays empty and is
        // left out, and the weekday of the first day then counts.
        for (const auto& weekday : rule.Weekdays())
            parts["BYDAY"] += (parts["BYDAY"].empty() ? "" : ",") + weekday.value;
        break;
    case rule_monthly:
        parts["FREQ"] = "MONTHLY";
        if (rule.Is("by_month_1")) {
            parts["INTERVAL"] = rule.String("month_interval_1");
            onDay("combo_month_day_ordinal");
        } else if (rule.Is("by_month_2")) {
            parts["INTERVAL"] = rule.String("month_interval_2");
            onWeekday("combo_month_week_ordinal", "combo_month_week");
        }
        break;
    case rule_yearly:
        parts["FREQ"] = "YEARLY";
        parts["INTERVAL"] = "1";
        if (rule.Is("every_year_1")) {
            parts["BYMONTH"] = rule.Item("combo_month_1", kMonthOrdinalItemInfoArr).value;
            onDay("combo_year_day_ordinal");
        } else if (rule.Is("every_year_2")) {
            parts["BYMONTH"] = rule.Item("combo_month_2", kMonthOrdinalItemInfoArr).value;
            onWeekday("combo_year_week_ordinal", "combo_year_week");
        }
        break;
    default:
        return false;
    }

    // The list sets the order, as the map would sort by name, and a part whose name isn't listed
    // is not written. Every second week on Monday gives FREQ=WEEKLY;INTERVAL=2;BYDAY=MO;WKST=SU.
    // If the text already holds something, a semicolon comes first.
    for (const std::string name :
         {"FREQ", "UNTIL", "COUNT", "INTERVAL", "BYMONTH", "BYMONTHDAY", "BYSETPOS", "BYDAY", "WKST"})
        if (!parts[name].empty())
            text += (text.empty() ? "" : ";") + name + "=" + parts[name];
    return true;
}

bool CCalendarRuleForm::ConvertRule(const rule_info_ptr& rule, calendar_context_t& meeting) {
    if (!rule)
        return false;
    rule_record_t& record = meeting.rule;
    // Replaces all that the record held. The inserts that follow rely on this, as insert leaves a
    // key that exists unchanged.
    record = {{"bFullDay", meeting.fullDay},
              {"st_date", meeting.startdate},
              {"st_time", meeting.starttime},
              {"end_time", meeting.endtime}};
    // Exactly one of the three ends is set. A count of 0 stands for none and leads to "forever".
    if (const auto lastDay = rule->GetLastDay())
        record.insert({{"radio_end_date", true}, {"end_date", Utf8(LocalDays::Text(*lastDay))}});
    else if (const int count = rule->GetRawInfo()->count)
        record.insert({{"radio_repeat_times", true}, {"edit_repeat_times", std::to_string(count)}});
    else
        record["forever"] = true;
    return ConvertDays(*rule, record);
}

std::wstring CCalendarRuleForm::GetReadableStr(const rule_record_t& record) {
    const CRecordReader rule(record);
    rule_record_t endless = record;
    // The end is given to Complete separately, so the rule is described without it. This also
    // keeps an unreadable end date from making GetIcalRule fail; an unknown frequency still leaves
    // the text empty.
    endless["radio_repeat_times"] = endless["radio_end_date"] = false;
    std::string text;
    GetIcalRule(endless, text);
    return RuleText::Complete(
        RuleText::Describe(text),
        {.first = rule.Shown("st_date"),
         .last = rule.Is("radio_end_date") && !rule.Is("radio_repeat_times") ? rule.Shown("end_date") : L"",
         .times = rule.Is("radio_repeat_times") ? std::atoi(rule.String("edit_repeat_times").c_str()) : 0,
         .clock = rule.Is("bFullDay") ? Text("all day")
                                      : RuleText::ClockRange(rule.Shown("st_time"), rule.Shown("end_time"))});
}

} // namespace Varnu::PluginNS
