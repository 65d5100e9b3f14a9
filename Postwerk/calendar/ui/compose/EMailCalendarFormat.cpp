/*
 * Turns the JSON record of a meeting in a draft into iCalendar text, and a stored meeting back
 * into such a record. Save puts the start's UTC time beside its clock readings, and Load uses it
 * to move the meeting to the clock that the person has now. CheckAndSetCalendar loads a record,
 * puts a series on its first occurrence, builds the event from people, texts, times, rule and
 * reminder, and then asks for conflicts. ConvertMeeting2Json goes the other way through Save, and
 * KeepsSeries tells whether a record still has the days of the stored series.
 */
#include "Postwerk/calendar/ui/compose/EMailCalendarFormat.h"

#include "DllUIWrapper/helper/format/ContentLineText.h"
#include "Postwerk/calendar/model/EMailMeetingRuleInfo.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/model/RulePattern.h"
#include "Postwerk/calendar/send/MeetingMail.h"
#include "Postwerk/calendar/ui/ConflictMeetingForm.h"
#include "Postwerk/calendar/ui/compose/CalendarRuleForm.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/part/EMailTextContentHandler.h"
#include "Postwerk/email/send/loop/EMailSendInfo.h"
#include "VCalendarLib/NamedTimeZone.h"

#include <boost/date_time/posix_time/conversion.hpp>
#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

using json11::Json;
using LocalDays::kSeconds;
using namespace MeetingTexts;

namespace {

// Bounds the searches through a rule at 3660 days, so that a rule that matches no day still comes
// to an end.
constexpr int kFarAway = 10 * 366; // days

// A reading of the person's clock.
struct moment_t {
    // Gives nothing for a date or time that can't be read. Times are int seconds, whose last
    // moment falls in day 24855 since 1970, so 24853 is the last day taken. The day that a
    // whole-day meeting adds to its end still fits.
    static std::optional<moment_t> Parse(const std::string& date, const std::string& time) {
        const auto day = LocalDays::Parse(date);
        int seconds = 0;
        // A day outside the calendar's years would be written as some other.
        if (!day || *day < 1 || *day > LocalDays::InUtc(std::numeric_limits<int>::max()) - 2 ||
            !TimeHelper::ConvertTime(time, seconds))
            return {};
        return moment_t{*day, seconds};
    }
    // The real instant of this reading, which depends on the zone that the system has now.
    int Utc() const { return LocalDays::TimeAt(day, seconds); }
    // The reading itself, counted as if the clock showed UTC. Shown() less Utc() is therefore the
    // offset of the clock: 7200 where it is two hours ahead.
    int Shown() const { return LocalDays::ClampTime(std::int64_t(day) * kSeconds + seconds); }
    auto operator<=>(const moment_t&) const = default;

    // The order of these two matters: the defaulted comparison looks at the day first and at the
    // seconds only within the same day.
    int day, seconds;
};

// Takes two UTC times and writes them as dates and hours of the person's clock.
void SetTimes(calendar_context_t& meeting, int start, int end) {
    meeting.startdate = Utf8(LocalDays::Text(LocalDays::Of(start)));
    meeting.starttime = Utf8(Clock(start));
    meeting.enddate = Utf8(LocalDays::Text(LocalDays::Of(end)));
    meeting.endtime = Utf8(Clock(end));
}

// The record may have been written elsewhere. A series that would begin on another day here stays as it is:
// its rule names the days of the clock that it was written by.
void FollowJourney(calendar_context_t& meeting, int start) {
    // These are the readings of the clock that the record was written by. Their Utc() takes them
    // for readings of the present clock, so it differs from the start that was saved once the zone
    // has changed.
    const auto from = moment_t::Parse(meeting.startdate, meeting.starttime);
    const auto to = moment_t::Parse(meeting.enddate, meeting.endtime);
    // A start of 0 means that the record names none. Whole days belong to no clock and stay, and
    // so does what can't be read.
    if (start <= 0 || meeting.fullDay || !from || !to || from->Utc() == start ||
        (meeting.bHasRule && LocalDays::Of(start) != from->day))
        return;
    // The length is taken from the two readings, so 09:00 to 10:30 stays an hour and a half on the
    // new clock. The sum is made in 64 bits and clamped, as it might not fit an int.
    SetTimes(meeting, start, LocalDays::ClampTime(std::int64_t(start) + to->Shown() - from->Shown()));
    if (meeting.bHasRule) {
        // The rule's record holds its own copy of the hours, which would otherwise still be those
        // of the former clock.
        meeting.rule["st_time"] = meeting.starttime;
        meeting.rule["end_time"] = meeting.endtime;
    }
}

// Null for any other kind of attachment, which CheckAndSetCalendar answers with format_error.
const char* MethodOf(int kind) {
    switch (kind) {
    case draft_file_invitation:
    case draft_file_meeting_update:
        return "REQUEST";
    case draft_file_meeting_reply:
        return "REPLY";
    case draft_file_meeting_cancel:
        return "CANCEL";
    default:
        return nullptr;
    }
}

// The first day of the series on which its rule lets it happen; the day itself when there is none.
int FirstOccurrence(const std::string& ruleText, int day) {
    // TakePeriod may return no days for a period in which the rule doesn't match, so the search
    // goes on to the next. A pattern that is over has no cursor; INT_MAX then ends the loop. A
    // weekly rule for Wednesdays that starts on a Monday gives day + 2.
    CRulePattern pattern(MakeRuleRow(ruleText), day);
    while (pattern.GetCursor().value_or(INT_MAX) < day + kFarAway)
        if (const auto days = pattern.TakePeriod(); !days.empty())
            return days.front();
    return day;
}

// A series begins with its first occurrence: other programs take the day of its start for one, whatever the
// rule says. False when it would end before.
bool BeginWithOccurrence(rule_record_t& record, std::string& rule, moment_t& start, moment_t& end) {
    // Both ends move by the same number of days, so the meeting keeps its length and its hours.
    const int day = FirstOccurrence(rule, start.day);
    end.day += day - start.day;
    start.day = day;
    record["st_date"] = Utf8(LocalDays::Text(day));
    // The text was made for the former first day, so it is made again from the record with the new
    // one.
    rule.clear();
    CCalendarRuleForm::GetIcalRule(record, rule);
    const Json now(record);
    // The end date counts only if the series ends by date and not after a number of times. One
    // that can't be read passes as the day itself.
    return !now["radio_end_date"].bool_value() || now["radio_repeat_times"].bool_value() ||
           LocalDays::Parse(now["end_date"].string_value()).value_or(day) >= day;
}

// Where the times stay as they are, who comes is still known, and needn't answer again.
std::map<std::string, std::string> FindAnswers(CEMailMeetingInfo& stored, moment_t start, moment_t end,
                                               const std::string& rule) {
    // Answers are kept only if start, end and rule text are all unchanged; otherwise the map is
    // empty and everybody is asked anew. The keys are lower-case addresses, as AddPeople looks
    // them up, so that a different spelling still finds its answer. Members without an answer get
    // no entry.
    const auto series = stored.GetRule();
    std::map<std::string, std::string> answers;
    if (stored.GetStartTime() == start.Utc() && stored.GetEndTime() == end.Utc() &&
        (series ? series->GetRawInfo()->rawInfo : "") == rule)
        for (const auto& member : stored.GetMembers())
            if (const std::string answer = CEMailMeetingResponseInfo::TextOf(member->GetResponseType());
                !answer.empty())
                answers[AsciiText::Lower(member->GetEMail())] = ";PARTSTAT=" + answer;
    return answers;
}

// The map comes by value because operator[] adds an empty text for an address it doesn't have, and
// that adds nothing to the line. With an answer, PARTSTAT stands between ROLE and RSVP as one more
// parameter.
void AddPeople(CCalNode& event, IEMailAccountManager& account, CEMailDraftItemInfo& draft,
               std::map<std::string, std::string> answers) {
    event.AddProperty("ORGANIZER;CN=" + ContentLineText::QuoteParameter(account.GetNickName()),
                      "MAILTO:" + account.GetAccount());
    // Those in To become REQ-PARTICIPANT, those in Cc OPT-PARTICIPANT. Entries that are no plain
    // address are passed over; the caller hands in a draft whose groups are already resolved.
    for (const auto& [list, role] : {std::pair(draft.GetTo(), "REQ"), std::pair(draft.GetCc(), "OPT")})
        for (const auto& entry : list->GetList())
            if (entry->GetType() == CDraftAddressMetaInfo::type_address)
                event.AddProperty("ATTENDEE;CN=" + ContentLineText::QuoteParameter(entry->GetDisplayName()) +
                                      ";ROLE=" + role + "-PARTICIPANT" +
                                      answers[AsciiText::Lower(entry->GetEMail())] + ";RSVP=TRUE",
                                  "MAILTO:" + entry->GetEMail());
}

std::string PlainTextOf(const std::string& html) {
    // The mail's own words are preferred to those it quotes. If nothing but a quotation is there,
    // all of it is taken, so that the description isn't empty.
    const auto words = EMailTextContentHandler::WordsOfHtml(html);
    return words.unquoted.empty() ? words.all : words.unquoted;
}

std::optional<ICNS::described_zone_t> FindOwnZone(moment_t start) {
    using boost::posix_time::from_time_t;
    // The zone is used only if its name, looked up in the zone table, leads from the start's
    // reading back to the same instant. Otherwise guests would see another hour, and AddTimes
    // falls back to UTC or to a fixed offset.
    auto zone = ICNS::DescribeOwnZone(from_time_t(start.Utc()));
    const bool isOurs =
        zone && ICNS::NamedZoneToUtc(zone->tzid, from_time_t(start.Shown())) == from_time_t(start.Utc());
    return isOurs ? zone : std::nullopt;
}

// Of a series that goes by another clock than the person's, who is on a journey: to edit it must not move it
// for its guests when that clock changes. What the person moves who comes alone goes by the person's.
std::optional<CClockChanges> FindForeignClock(CEMailMeetingInfo& stored, moment_t start, bool hasGuests) {
    // Works on the series as it is stored, while `start` is the first occurrence as it is now
    // edited. No rule, whole days, or a changed start without guests give nothing, and the series
    // goes by the person's clock.
    const auto rule = stored.GetRule();
    const int former = stored.GetStartTime();
    if (!rule || stored.IsAllDay() || (former != start.Utc() && !hasGuests))
        return {};
    // Occurrences that were moved singly say nothing about the clock of the series, so the
    // comparison below leaves them out.
    std::set<int> moved; // by themselves, and so to any hour
    for (const auto& change : stored.GetChangedOccurrences())
        moved.insert(change.second);
    // The series goes by the person's clock if each occurrence shows the same time of day here as
    // the first. One that is at 09:00 in winter and at 10:00 in summer goes by another.
    const bool isOurs =
        std::ranges::all_of(stored.GetStartTimes(0, std::numeric_limits<int>::max()), [&](int time) {
            return TimeHelper::FetchTime(time) == TimeHelper::FetchTime(former) || moved.contains(time);
        });
    const CClockChanges clock(rule->GetRawInfo()->clockchanges);
    // The clock's changes are counted in days from the first occurrence. If the edit moves that
    // one by 3 days, they have to be counted from 3 days later.
    return isOurs || !clock.IsKnown() ? std::nullopt
                                      : std::optional(clock.Since(start.day - LocalDays::Of(former)));
}

// It has changed by each first occurrence that it moves. A zone begins with a change, too.
std::optional<ICNS::described_zone_t> DescribeClock(const CClockChanges& clock, moment_t start) {
    // Without changes no zone of its own is needed: AddTimes then writes UTC or a fixed offset.
    if (!clock.HasSummerTime())
        return std::nullopt;
    // The zone starts with the offset that the person's clock has at the start, so the start keeps
    // its reading there.
    const int offset = start.Shown() - start.Utc();
    ICNS::clock_changes_t changes;
    // Each entry maps an instant to the offset that holds from then on. It lies half a day before
    // the first occurrence that it moves. When that one comes an hour earlier in UTC, the shift is
    // -3600 and an offset of 3600 grows to 7200, so the reading in this zone stays the same.
    for (const auto& [day, shift] : clock.Get())
        if (day > 0)
            changes[start.Utc() + day * std::int64_t(kSeconds) + shift - kSeconds / 2] = offset - shift;
    // The offset before the start is taken from the first later change. It must be read before the
    // next line, whose entry would come first in the map.
    const int before = changes.begin()->second;
    changes[start.Utc() - kSeconds] = offset;
    // The name tells the offset in minutes: 7200 seconds give Journey/120.
    const std::string name = "Journey/" + std::to_string(offset / 60);
    return ICNS::described_zone_t{name, ICNS::DescribeZone(name, before, changes)};
}

// The rule tells its end by the person's clock.
void EndByClock(std::string& rule, const CClockChanges& clock, moment_t start, const rule_record_t& record) {
    // A rule without UNTIL ends by count or not at all and stays as it is, and so does one whose
    // end date can't be read.
    const std::string name = "UNTIL=";
    const auto end = rule.find(name);
    const auto lastDay = LocalDays::Parse(Json(record)["end_date"].string_value());
    if (end == rule.npos || !lastDay)
        return;
    // The end is put one second after the occurrence on the last day, at the hour that the other
    // clock gives it. With a start at 08:00 UTC, an end date 30 days later and a shift of -3600,
    // the rule ends on that day at 07:00:01 UTC.
    const int day = *lastDay - start.day;
    const std::string last = TimeHelper::GetUtcString(
        LocalDays::ClampTime(start.Utc() + day * std::int64_t(kSeconds) + clock.GetShift(day) + 1));
    // As many characters are replaced as the new text has, so both texts must have the same form
    // and length.
    rule.replace(end + name.size(), last.size(), last);
}

// Times are in UTC. But a rule names days by the clock of its start, and follows that clock's summer time. So
// a series is written in the person's zone, or where it starts on another date than in UTC, at least in one
// that keeps the offset.
void AddTimes(CCalNode& calendar, CCalNode& event, const calendar_context_t& meeting, moment_t start,
              moment_t end, const std::optional<CClockChanges>& clock) {
    // The offset at the start. The branches for a foreign clock and for a fixed offset count the
    // end with it too, since the person's own clock may change between start and end while the
    // written zone doesn't.
    const int offset = start.Shown() - start.Utc();
    // Cuts a text such as 20300701T093000Z: 8 characters leave the date, 15 the date and time
    // without the Z that would mark it as UTC.
    const auto digits = [](int time, int count) { return TimeHelper::GetUtcString(time).substr(0, count); };
    // The end here is the day after the last one, as iCalendar wants it; CheckAndSetCalendar has
    // already added that day.
    if (meeting.fullDay) {
        event.AddProperty("DTSTART;VALUE=DATE", digits(start.Shown(), 8));
        event.AddProperty("DTEND;VALUE=DATE", digits(end.Shown(), 8));
    } else if (const auto zone = clock              ? DescribeClock(*clock, start)
                                 : meeting.bHasRule ? FindOwnZone(start)
                                                    : std::nullopt) {
        // The component goes into the calendar beside the event, whose TZID refers to it by name.
        calendar.AddChild(zone->component);
        event.AddProperty("DTSTART;TZID=" + zone->tzid, digits(start.Shown(), 15));
        event.AddProperty("DTEND;TZID=" + zone->tzid, digits(clock ? end.Utc() + offset : end.Shown(), 15));
    } else if (!meeting.bHasRule || LocalDays::InUtc(start.Utc()) == start.day) {
        // A single meeting needs no more than its instant, and a rule fits UTC if the start has
        // the same date there.
        event.AddProperty("DTSTART", TimeHelper::GetUtcString(start.Utc()));
        event.AddProperty("DTEND", TimeHelper::GetUtcString(end.Utc()));
    } else {
        // Tuesday 01:00 at +0200 is still Monday in UTC, and a rule for Tuesdays would miss its
        // own start. The offset is written as hours and minutes of the first day of 1970: 7200
        // gives 0200 and so +0200, while -12600 gives -0330.
        const std::string hours = (offset < 0 ? "-" : "+") + digits(std::abs(offset), 13).substr(9);
        CCalNode zone("VTIMEZONE"), always("STANDARD");
        // Both offsets are equal, so the zone has no summer time and its one part holds for good.
        always.AddProperty("DTSTART", "19700101T000000");
        always.AddProperty("TZOFFSETFROM", hours);
        always.AddProperty("TZOFFSETTO", hours);
        zone.AddProperty("TZID", "UTC" + hours);
        zone.AddChild(always);
        calendar.AddChild(zone);
        event.AddProperty("DTSTART;TZID=UTC" + hours, digits(start.Shown(), 15));
        event.AddProperty("DTEND;TZID=UTC" + hours, digits(end.Utc() + offset, 15));
    }
}

// Of the reminders on offer the one that comes closest to so many seconds.
int FindReminder(int lead) {
    // Indexed by CAlertTable::unit_t, so it must keep the order of that enum.
    static constexpr int kUnits[] = {0, 60, 3600, kSeconds};
    const auto distance = [lead](const CAlertTable::entry_t& entry) {
        return std::abs(entry.amount * kUnits[entry.unit] - lead);
    };
    // The first of two equally close entries wins: a lead of 450 seconds is 150 from both 5 and 10
    // minutes and becomes 5.
    return int(std::ranges::min_element(CAlertTable::kEntries, {}, distance) - CAlertTable::kEntries);
}

void AddReminder(CCalNode& event, std::size_t index) {
    // Also indexed by the unit. A duration has a T before minutes and hours but none before days:
    // -PT15M, -P1D.
    constexpr const char* triggers[] = {"", "-PT%1%M", "-PT%1%H", "-P%1%D"};
    // A negative index from a record becomes a huge std::size_t here, so this one bound refuses it
    // too.
    if (index >= std::size(CAlertTable::kEntries) || CAlertTable::kEntries[index].unit == CAlertTable::none)
        return;
    const auto [amount, unit] = CAlertTable::kEntries[index];
    CCalNode alarm("VALARM");
    alarm.AddProperty("ACTION", "DISPLAY");
    alarm.AddProperty("TRIGGER", AnyFormatString(triggers[unit], amount));
    alarm.AddProperty("DESCRIPTION", "Reminder");
    event.AddChild(alarm);
}

} // namespace

// Only text that isn't JSON fails. A field that is missing or of another type loads as empty, 0 or
// false, so unreadable dates come to light only when a caller parses them.
bool IEMailCalendarFormat::Load(calendar_context_t& meeting, const std::string& json) {
    std::string error;
    const Json record = Json::parse(json, error);
    if (!error.empty())
        return false;
    meeting = {.startdate = record["startdate"].string_value(),
               .starttime = record["starttime"].string_value(),
               .enddate = record["enddate"].string_value(),
               .endtime = record["endtime"].string_value(),
               .address = record["address"].string_value(),
               .alertIndex = record["alertIndex"].int_value(),
               .fullDay = record["fullDay"].bool_value(),
               .bHasRule = record["bHasRule"].bool_value(),
               .rule = record["rule"].object_items()};
    FollowJourney(meeting, record["startsAt"].int_value());
    return true;
}

std::string IEMailCalendarFormat::Save(const calendar_context_t& meeting) {
    // A start that can't be read is saved as 0, for which FollowJourney leaves the record alone.
    const auto start = moment_t::Parse(meeting.startdate, meeting.starttime);
    return Json(Json::object{{"startdate", meeting.startdate},
                             {"starttime", meeting.starttime},
                             {"enddate", meeting.enddate},
                             {"endtime", meeting.endtime},
                             {"address", meeting.address},
                             {"alertIndex", meeting.alertIndex},
                             {"fullDay", meeting.fullDay},
                             {"bHasRule", meeting.bHasRule},
                             {"rule", meeting.rule},
                             {"startsAt", start ? start->Utc() : 0}})
        .dump();
}

bool IEMailCalendarFormat::CompareCalendar(const part_ptr& first, const part_ptr& second) {
    if (!first || !second)
        return !first && !second;
    // Of a rule only what it comes to counts.
    const auto read = [](const part_ptr& part, calendar_context_t& meeting, std::string& rule) {
        // The rule is taken out of the record before its text is made, so that the comparison
        // below sees two empty ones and the texts alone decide. A failure to make the text matters
        // only if the meeting has a rule. A record that can't be loaded equals none, not even
        // itself.
        return Load(meeting, part->GetFullPath()) &&
               (CCalendarRuleForm::GetIcalRule(std::exchange(meeting.rule, {}), rule) || !meeting.bHasRule);
    };
    calendar_context_t one, other;
    std::string oneRule, otherRule;
    return read(first, one, oneRule) && read(second, other, otherRule) && one == other &&
           (!one.bHasRule || oneRule == otherRule);
}

bool IEMailCalendarFormat::ConvertMeeting2Json(const context_ptr& context, const std::string& meetingId,
                                               std::string& json) {
    const auto manager = CMeetingManager::Of(context);
    const auto stored = manager ? manager->GetMeeting(meetingId) : nullptr;
    if (!stored)
        return false;
    const int start = stored->GetStartTime(), end = stored->GetEndTime();
    calendar_context_t meeting;
    SetTimes(meeting, start, end);
    // A stored whole-day meeting ends at the start of the next day, but the record names the last
    // day itself: an end on 6 March becomes 5 March. The maximum keeps one without length from
    // ending before it starts.
    meeting.enddate =
        Utf8(LocalDays::Text(std::max(LocalDays::Of(end) - stored->IsAllDay(), LocalDays::Of(start))));
    meeting.address = stored->GetAddress();
    meeting.alertIndex = FindReminder(stored->GetReminder().lead);
    meeting.fullDay = stored->IsAllDay();
    meeting.bHasRule = stored->GetRule() != nullptr;
    // `json` is written only after this, so a refusal leaves it as it was.
    if (meeting.bHasRule && !CCalendarRuleForm::ConvertRule(stored->GetRule(), meeting))
        return false;
    json = Save(meeting);
    return true;
}

bool IEMailCalendarFormat::KeepsSeries(CEMailMeetingInfo& stored, const std::string& json) {
    const auto rule = stored.GetRule();
    calendar_context_t meeting;
    std::string text;
    if (!rule)
        return true;
    if (!Load(meeting, json) || !CCalendarRuleForm::GetIcalRule(meeting.rule, text))
        return false;
    const std::int64_t start = stored.GetStartTime();
    const std::int64_t length = stored.GetEndTime() - start;
    // Single changes can't be told in the record. One counts if its second time isn't 0, it has
    // another time or length, and either of its times is still ahead; what is over does no harm.
    for (const auto& [original, moved] : stored.GetChangedOccurrences()) {
        const bool isOther =
            moved != original || (!stored.IsAllDay() && stored.GetEndOf(moved) != moved + length);
        if (moved != 0 && isOther && std::max(original, moved) > TimeHelper::Now())
            return false;
    }
    const int firstDay = LocalDays::Of(int(start));
    std::vector<int> days, kept;
    // Start times become day numbers, rounded to the nearest day. An occurrence a week later but
    // an hour earlier in UTC lies 6.96 days after the start; half a day added makes it 7, where
    // plain division would give 6.
    for (const int time :
         rule->GetStartTimes(int(start), LocalDays::ClampTime(start + std::int64_t(kFarAway) * kSeconds)))
        days.push_back(firstDay + int((time - start + kSeconds / 2) / kSeconds)); // summer time moves some
    CRulePattern pattern(MakeRuleRow(text), firstDay);
    // With no days the first condition ends the loop before back() is called on an empty vector.
    while (kept.size() < days.size() && pattern.GetCursor().value_or(INT_MAX) <= days.back())
        std::ranges::copy(pattern.TakePeriod(), back_inserter(kept));
    // The last period may bring more days than the series has. They are cut off, so a rule that
    // goes on longer still passes, but a day too many in between doesn't.
    kept.resize(std::min(kept.size(), days.size()));
    return kept == days;
}

// The steps depend on each other: the first occurrence has to be found before the times are used,
// and the rule's end must be settled before its text is compared or written.
calendar_check_result_t IEMailCalendarFormat::CheckAndSetCalendar(const context_ptr& context,
                                                                  const draft_ptr& draft,
                                                                  const part_ptr& part,
                                                                  const std::string& html) {
    using Result = calendar_check_result_t;
    calendar_context_t meeting;
    if (!Load(meeting, part->GetFullPath()))
        return {Result::format_error};
    auto start = moment_t::Parse(meeting.startdate, meeting.starttime);
    auto end = moment_t::Parse(meeting.enddate, meeting.endtime);
    if (!start || !end)
        return {Result::format_error};
    if (*end < *start)
        return {Result::ends_too_early};
    std::string rule;
    const char* const method = MethodOf(part->GetFileType());
    const auto account = context->EMailAccountManager();
    if (!method || !account || (meeting.bHasRule && !CCalendarRuleForm::GetIcalRule(meeting.rule, rule)))
        return {Result::format_error};
    // This changes start, end, record and rule text together, so everything below sees the same
    // first day.
    if (meeting.bHasRule && !BeginWithOccurrence(meeting.rule, rule, *start, *end))
        return {Result::ends_too_early};
    // The hours are dropped and the end moves to midnight after the last day: 5 March alone runs
    // until 6 March, 00:00.
    if (meeting.fullDay) {
        start = {start->day, 0};
        end = {end->day + 1, 0};
    }

    CCalNode calendar = MeetingMail::NewCalendar(method), event("VEVENT");
    // The part's content ID is the meeting's UID, and the same ID finds the stored meeting below.
    event.AddProperty("UID", part->GetCID());
    event.AddProperty("CLASS", "PUBLIC");
    const auto manager = CMeetingManager::Of(context);
    const auto stored = manager ? manager->GetMeeting(part->GetCID()) : nullptr;
    const bool isUpdate = stored && part->GetFileType() == draft_file_meeting_update;
    const auto clock = stored && meeting.bHasRule && !meeting.fullDay
                           ? FindForeignClock(*stored, *start, isUpdate)
                           : std::nullopt;
    // This comes before FindAnswers, which compares the finished rule text with the stored one.
    if (clock)
        EndByClock(rule, *clock, *start, meeting.rule);
    AddPeople(event, *account, *CopyForSending(draft), // the members of a group are attendees too
              isUpdate ? FindAnswers(*stored, *start, *end, rule) : std::map<std::string, std::string>());
    event.AddProperty("LOCATION", meeting.address);
    event.AddProperty("DESCRIPTION", PlainTextOf(html));
    event.AddProperty("SUMMARY", draft->GetRawSubject());
    AddTimes(calendar, event, meeting, *start, *end, clock);
    const int now = TimeHelper::Now();
    for (const char* stamp : {"CREATED", "DTSTAMP", "LAST-MODIFIED"})
        event.AddProperty(stamp, TimeHelper::GetUtcString(now));
    // Some of the attendees' programs pass over a change that isn't counted.
    if (stored && (stored->GetSequence() >= 0 || part->GetFileType() != draft_file_invitation))
        event.AddProperty("SEQUENCE", std::to_string(stored->GetNextSequence()));
    if (meeting.bHasRule)
        event.AddProperty("RRULE", rule);
    AddReminder(event, meeting.alertIndex);
    // The event is added once its properties and alarm are complete, after any zone that its times
    // name.
    calendar.AddChild(event);
    // From here on the part has its content, so conflicts or a start in the past are reported for
    // a meeting that is fully written.
    part->SetContent(calendar.GetContent());
    if (part->GetFileType() == draft_file_meeting_cancel) // whatever its time is
        return {Result::fine};

    // The action captures copies of these, the ID and the context, so it can be called after this
    // function has returned.
    const int from = start->Utc(), to = end->Utc();
    using Conflicts = UI::IConflictMeetingFormAction;
    if (const std::string id = part->GetCID(); Conflicts::HasConflictMeeting(context, from, to, id))
        return {Result::has_conflicts, [=] { Conflicts::ShowForm(context, from, to, id); }};
    // Conflicts are reported before a past start. Whole days are never called past, since today's
    // began at midnight.
    return {!meeting.fullDay && from < now ? Result::lies_in_the_past : Result::fine};
}

} // namespace Varnu::PluginNS
