/*
 * Gathers the lines of an iCalendar text into a calendar with its events, attendees, rules and
 * alarms, and turns their times into UTC. SetProperty takes one line at a time; what depends on
 * other lines, such as exceptions, a missing end or the end of a rule, waits for PopupEvent, which
 * is to be called once, after the event's last line. The events share their calendar's described
 * zones, its list of unknown zone names and its allowance of dates. A described zone counts only
 * for lines that are read after it was added.
 */
#include "VCalendarLib/VCalendarInfo.h"

#include "DllUIWrapper/helper/RawLogger.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "VCalendarLib/CalStringUtils.h"
#include "VCalendarLib/CalValueUtils.h"
#include "VCalendarLib/NamedTimeZone.h"

#include <boost/algorithm/string/case_conv.hpp>
#include <boost/algorithm/string/predicate.hpp>
#include <boost/date_time/gregorian/formatters.hpp>
#include <boost/date_time/posix_time/time_formatters.hpp>
#include <boost/make_shared.hpp>

#include <algorithm>
#include <locale>
#include <optional>
#include <set>
#include <sstream>
#include <stdexcept>

namespace Varnu::ICNS {

namespace greg = boost::gregorian;
namespace posix = boost::posix_time;

namespace {

// A parameter without its quotes; empty when there is none of that name.
std::string GetParameter(const CLineParser::Parameters& params, const std::string& name) {
    const auto param = params.find(name);
    if (param == params.end())
        return {};
    const std::string& value = param->second;
    // The size matters for a lone quote, which would otherwise be both the first and the last one.
    const bool quoted = value.size() > 1 && value.front() == '"' && value.back() == '"';
    return quoted ? value.substr(1, value.size() - 2) : value;
}

// Zones are written with and without quotes, blanks and escapes, for the same zone also in one text.
std::string ZoneKey(std::string tzid) {
    // Case is kept, so names that differ in it are different zones here.
    std::erase_if(tzid, [](char c) { return c == ' ' || c == '\t' || c == '"' || c == '\\'; });
    return tzid;
}

// A zone's name may hold a colon, though it isn't quoted. No time does.
void CompleteZone(CLineParser::Parameters& params, std::string& value) {
    // When a line was split within "(UTC+01:00) Paris", the parameter holds "(UTC+01" and the
    // value "00) Paris:20240101T090000". All up to the last colon goes back to the zone. Lines
    // without a TZID, such as a description with colons, stay as they are.
    const auto zone = params.find("TZID");
    const std::size_t end = value.rfind(':');
    if (zone == params.end() || end == value.npos)
        return;
    zone->second += ":" + value.substr(0, end);
    value.erase(0, end + 1);
}

std::optional<posix::ptime> FromNamedZone(const posix::ptime& time, const std::string& tzid,
                                          const boost::shared_ptr<CCalCalendar>& calendar) {
    // The calendar's list is asked first, so a name that failed once isn't looked up again for
    // each date.
    if (tzid.empty() || (calendar && calendar->IsUnknownZone(tzid)))
        return std::nullopt;
    const auto utc = NamedZoneToUtc(tzid, time);
    if (!utc && calendar)
        calendar->NoteUnknownZone(tzid);
    return utc;
}

// A time without a zone, or in one that nobody knows, is by the person's own clock.
posix::ptime ToUtc(const std::string& value, const std::string& tzid,
                   const boost::shared_ptr<CCalCalendar>& calendar) {
    // A zone that the text describes comes first if it covers the time, and then even a Z doesn't
    // count. Next come UTC and the zone's name. A description that doesn't cover the time is still
    // better than the person's own clock, which comes last.
    const posix::ptime time = ParseDateTime(value);
    const auto described = tzid.empty() || !calendar ? nullptr : calendar->FindTimeZone(tzid);
    const bool isUtc = value.find_first_of("Zz") != value.npos;
    if (described && (isUtc || described->Covers(time)))
        return described->ToUtc(time);
    if (isUtc)
        return time;
    if (const auto named = FromNamedZone(time, tzid, calendar))
        return *named;
    return described ? described->ToUtc(time) : __LocalTime2Utc(time);
}

// Returns whether the value is a date, which is then the local midnight.
bool ___SetProperty(posix::ptime& time, const CLineParser::Parameters& params, const std::string& value,
                    const boost::shared_ptr<CCalCalendar>& calendar) {
    constexpr std::size_t kLongestZone = 255;
    std::string tzid;
    // "20240131" is a date, as its last digit has the index 7; the T in "20240131T090000" rules
    // that one out.
    bool isDate =
        value.find_first_not_of("0123456789Z \t") == value.npos && value.find_last_of("0123456789") == 7;
    // A zone's name that is too long is ignored, so the time counts as one without a zone.
    // VALUE=DATE makes a date even of a value with a time, but DATE-TIME doesn't match.
    for (const auto& [name, param] : params) {
        if (boost::istarts_with(name, "TZID") && param.size() <= kLongestZone)
            tzid = param;
        isDate = isDate || (boost::iequals(name, "VALUE") && boost::iequals(param, "DATE"));
    }
    time = isDate ? __LocalTime2Utc(posix::ptime(ParseDate(value))) : ToUtc(value, tzid, calendar);
    return isDate;
}

} // namespace

// The caller has already taken the "mailto" off the address. Whoever has no ROLE is required. The
// classic locale keeps the upper case independent of the system's language.
void CCalUserInfo::Parse(const CLineParser::Parameters& params, const std::string& value) {
    m_displayName = GetParameter(params, "CN");
    m_email = value;
    m_state = boost::to_upper_copy(GetParameter(params, "PARTSTAT"), std::locale::classic());
    m_rsvp = GetParameter(params, "RSVP") == "TRUE";
    m_required = !params.contains("ROLE") || GetParameter(params, "ROLE") == "REQ-PARTICIPANT";
}

void CCalRule::Parse(const std::string& value) {
    raw = value;
    auto parts = ParseRule(value);
    FREQ = parts["FREQ"];
    // INTERVAL stays 1 unless the rule gives one.
    if (!parts["INTERVAL"].empty())
        INTERVAL = ParseNumber(parts["INTERVAL"]);
    COUNT = ParseNumber(parts["COUNT"]);
    // Kept as text only. Its time may depend on the event's start, so SetRule and CompleteRule set
    // UNTIL.
    untilText = parts["UNTIL"];
    BYSECOND = parts["BYSECOND"];
    BYMINUTE = parts["BYMINUTE"];
    BYHOUR = parts["BYHOUR"];
    BYDAY = parts["BYDAY"];
    BYMONTHDAY = parts["BYMONTHDAY"];
    BYYEARDAY = parts["BYYEARDAY"];
    BYWEEKNO = parts["BYWEEKNO"];
    BYMONTH = parts["BYMONTH"];
    BYSETPOS = parts["BYSETPOS"];
    WKST = parts["WKST"];
}

void CCalAlarm::SetProperty(const std::string& line) {
    const auto [name, params, value] = CLineParser(line).GetResult();
    if (name == "ACTION")
        m_action = value;
    else if (name == "DESCRIPTION")
        m_description = value;
    else if (name == "TRIGGER")
        m_trigger = ParseDuration(value).value_or(m_trigger);
}

void CCalEvent::SetProperty(const std::string& line) {
    auto [name, params, value] = CLineParser(line).GetResult();
    // This has to come before all others, since each of them relies on a whole zone and a value
    // without its remains.
    CompleteZone(params, value);
    if (name == "EXDATE") { // which may give the day alone, and stand before the start
        m_exceptionLines.emplace_back(params, value);
        return;
    }
    if (name == "RDATE")
        return AddOccurrences(params, value, false, m_further);
    // With a RANGE the event is about more than one occurrence, so none is noted. Either way the
    // line goes on to SetText, which keeps the value as written.
    if (name == "RECURRENCE-ID" && !params.contains("RANGE")) {
        std::vector<posix::ptime> occurrence;
        AddOccurrences(params, value.substr(0, value.find(',')), false, occurrence);
        m_occurrence = occurrence.empty() ? posix::ptime() : occurrence.front();
    }
    // Each of the two returns false for a name that isn't its own, so that the next one is tried.
    // TRANSP is known but not used.
    if (SetText(name, value) || SetTime(name, params, value) || name == "TRANSP")
        return;
    if (name == "ORGANIZER" || name == "ATTENDEE") {
        std::string address = value;
        CalStringUtils::RemoveRNAndMailTo(address);
        const auto user = boost::make_shared<CCalUserInfo>();
        user->Parse(params, address);
        if (name == "ORGANIZER")
            m_organizer = user;
        else
            m_attendees.push_back(user);
    } else if (name == "RRULE") {
        SetRule(value);
    } else if (name == "DURATION") {
        m_duration = ParseDuration(value).value_or(0);
    } else if (!name.empty()) {
        LOG_LINE(error).RawLog("Not found key:%s value=%s", name.c_str(), value.c_str());
    }
}

bool CCalEvent::SetText(const std::string& name, const std::string& value) {
    // A further text property needs only its row here.
    static const std::map<std::string, std::string CCalEvent::*> texts = {
        {"UID", &CCalEvent::m_uid},
        {"CLASS", &CCalEvent::m_class},
        {"STATUS", &CCalEvent::m_status},
        {"SUMMARY", &CCalEvent::m_topic},
        {"LOCATION", &CCalEvent::m_address},
        {"DESCRIPTION", &CCalEvent::m_description},
        {"PRIORITY", &CCalEvent::m_priority},
        {"SEQUENCE", &CCalEvent::m_sequence},
        {"RECURRENCE-ID", &CCalEvent::m_recurrenceId},
        {"X-ZORVAN-GOES-ON", &CCalEvent::m_goesOn},
    };
    const auto text = texts.find(name);
    if (text == texts.end())
        return false;
    this->*text->second = value;
    CalStringUtils::RemoveRN(this->*text->second);
    return true;
}

// The try covers the whole function. A field is assigned only after its value was converted, so a
// time that can't be read leaves it as it was, and true keeps the line from being logged as
// unknown. A bad start or end is passed on to the caller.
bool CCalEvent::SetTime(const std::string& name, const CLineParser::Parameters& params,
                        const std::string& value) try {
    static const std::map<std::string, posix::ptime CCalEvent::*> times = {
        {"DTSTART", &CCalEvent::m_start},
        {"DTEND", &CCalEvent::m_end},
        {"CREATED", &CCalEvent::m_created},
        {"DTSTAMP", &CCalEvent::m_stamp},
        {"LAST-MODIFIED", &CCalEvent::m_lastModified},
    };
    const auto time = times.find(name);
    if (time == times.end())
        return false;
    const bool isDate = ___SetProperty(this->*time->second, params, value, m_calendar.lock());
    // The start is kept as written, too: later days, exceptions and the end of a rule are worked
    // out by its own clock.
    if (name == "DTSTART") {
        m_allDay = isDate;
        m_startParams = params;
        m_startValue = value;
    }
    return true;
} catch (const std::exception&) {
    // Some programs write that an event was created in the year 0. It is still an event.
    if (name == "DTSTART" || name == "DTEND")
        throw;
    return true;
}

void CCalEvent::AddOccurrences(const CLineParser::Parameters& params, const std::string& values,
                               bool isPlaced, std::vector<posix::ptime>& list) const {
    constexpr std::size_t kMost = 5000;  // as the calendar keeps
    constexpr std::size_t kShortest = 8; // of a date; to find that out by reading it takes long
    const auto calendar = m_calendar.lock();
    std::istringstream stream(values);
    // The order of the conditions matters: a date is taken from the calendar's allowance only once
    // a value was read. Values that are too short or unreadable use it up as well. Without a
    // calendar nothing is read.
    for (std::string value;
         list.size() < kMost && calendar && std::getline(stream, value, ',') && calendar->TakeDate();)
        try {
            CalStringUtils::RemoveRN(value);
            if (value.size() < kShortest)
                continue;
            posix::ptime time;
            const bool isDate = ___SetProperty(time, params, value, calendar);
            // With a start of 20240101T090000, the exception 20240108 lies seven days later and
            // becomes 09:00 on that day, so that it equals the start of the occurrence.
            if (isPlaced && (isDate || IsMidnightOfStart(params, value)))
                time = GetStartAfter(int((ParseDate(value) - ParseDate(m_startValue)).days()));
            list.push_back(time);
        } catch (const std::exception&) { // the others still count
        }
}

// By whose clock a day begins there.
bool CCalEvent::IsMidnightOfStart(const CLineParser::Parameters& params, const std::string& value) const {
    // A midnight with a Z, or in another zone than the start's, doesn't match and stays the time
    // that it is.
    return value.ends_with("T000000") && GetParameter(params, "TZID") == GetParameter(m_startParams, "TZID");
}

void CCalEvent::SetRule(const std::string& value) {
    constexpr std::size_t kLongest = 5000; // with all that it may list
    std::string text = value;
    CalStringUtils::RemoveRN(text);
    if (text.size() > kLongest)
        text = "FREQ=..."; // it counts as one that isn't known
    m_rule = boost::make_shared<CCalRule>();
    m_rule->Parse(text);
    // Read as it stands, which is right for one with a Z; CompleteRule replaces the others. An end
    // without a time has to wait for the start, which may come after the rule.
    if (const std::string until = m_rule->GetOrginUtil(); until.find('T') != until.npos)
        m_rule->SetUtil(ParseDateTime(until));
}

boost::shared_ptr<CCalAlarm> CCalEvent::CreateNewAlarm() {
    // The event keeps the alarm, and the caller fills in the same object.
    return m_alarms.emplace_back(boost::make_shared<CCalAlarm>());
}

void CCalEvent::PopupEvent() {
    // Only such a start has a time of day by some zone's clock that an exception without a time
    // can take over.
    const bool hasClock = !m_start.is_special() && !m_allDay && !m_startValue.ends_with('Z');
    // This needs the start as written, so it can't be done while the lines come in. A second call
    // would add all of them again.
    for (const auto& [params, values] : m_exceptionLines)
        AddOccurrences(params, values, hasClock, m_exceptions);
    // Answers and cancellations may name the event by its UID alone.
    static const std::set<std::string> withoutStart = {"REPLY", "CANCEL", "REFRESH", "DECLINECOUNTER"};
    const auto calendar = m_calendar.lock();
    // The calendar must know its METHOD by now. Without a start, no end and no rule are worked
    // out.
    if (m_start.is_special()) {
        if (!calendar || !withoutStart.contains(calendar->GetMethod()))
            throw std::runtime_error("an event has no DTSTART");
        return;
    }
    constexpr int day = 86400;
    // Days are added to the date before it becomes UTC, so a day of 23 or 25 hours still ends at
    // midnight. A duration of 172800 seconds gives two days; none, or less than a day, gives one.
    if (m_allDay && (m_end.is_special() || m_end <= m_start)) // many write a day as its own end
        m_end = __LocalTime2Utc(
            posix::ptime(ParseDate(m_startValue) + greg::days(std::max(m_duration / day, 1))));
    else if (m_end.is_special())
        m_end = m_start + posix::seconds(m_duration);
    if (m_rule)
        CompleteRule();
    AddFurtherDates();
}

// Some programs list the dates of a series, beside its rule or instead of one.
void CCalEvent::AddFurtherDates() {
    // The dates are added to the rule's raw text alone, as numbers of seconds; its separate parts
    // don't show them. The start itself is left out, as it is the first of the series anyway.
    // Without a rule, one with a single occurrence is made to carry them.
    std::string dates;
    for (const posix::ptime& time : m_further)
        if (time != m_start)
            dates += (dates.empty() ? "" : ",") + std::to_string(TimeHelper::PTimeToCTime(time));
    if (dates.empty())
        return;
    if (!m_rule)
        SetRule("FREQ=DAILY;COUNT=1");
    m_rule->raw += ";RDATE=" + dates;
}

int CCalEvent::GetUtcDayShift() const {
    // 23:00 on 1 January, five hours behind UTC, is 04:00 on the 2nd and gives 1; 08:00 on 2
    // January in Tokyo is 23:00 on the 1st and gives -1.
    return m_start.is_special() ? 0 : static_cast<int>((m_start.date() - ParseDate(m_startValue)).days());
}

posix::ptime CCalEvent::GetStartAfter(int days) const {
    // The date is moved in the text and then converted anew, with the offset of that day. In Paris
    // 20240330T090000 is 08:00 UTC, but a day later it is 07:00 UTC. The start must begin with the
    // eight digits of its date.
    posix::ptime time;
    ___SetProperty(time, m_startParams,
                   greg::to_iso_string(ParseDate(m_startValue) + greg::days(days)) + m_startValue.substr(8),
                   m_calendar.lock());
    return time;
}

posix::ptime CCalEvent::GetStartOnDayOf(const posix::ptime& time) const {
    const auto midnight = [&](int days) {
        posix::ptime start;
        ___SetProperty(start, m_startParams,
                       greg::to_iso_string(ParseDate(m_startValue) + greg::days(days)) + "T000000" +
                           (m_startValue.ends_with('Z') ? "Z" : ""),
                       m_calendar.lock());
        return start;
    };
    // The estimate is a day too low on purpose: days of 25 hours could make it too high, and for
    // times before the start the division rounds towards zero. The loop then moves up to the last
    // midnight that isn't later than the time.
    int day = int((time - midnight(0)).hours() / 24) - 1; // not all have 24 hours
    while (midnight(day + 1) <= time)
        ++day;
    return GetStartAfter(day);
}

// A series may end with a day, which is included: it ends just behind the beginning of that day's event.
void CCalEvent::CompleteRule() {
    const std::string until = m_rule->GetOrginUtil();
    if (until.empty())
        return;
    // SetRule has set this one already, and for events with a time of day it stays.
    if (until.find('T') != until.npos && until.ends_with('Z')) {
        if (m_allDay && m_startParams.contains("TZID"))
            EndWithDayOfOrganizer();
        return;
    }
    posix::ptime last;
    if (until.find('T') != until.npos) { // by the clock of its start
        ___SetProperty(last, m_startParams, until + (m_startValue.ends_with('Z') ? "Z" : ""),
                       m_calendar.lock());
        return m_rule->SetUtil(last);
    }
    if (m_allDay) // the same day wherever the person is
        return m_rule->SetUtil(posix::ptime(ParseDate(until)));
    // UNTIL=20240131 with a start of 20240101T090000 becomes 09:00:01 on 31 January by the start's
    // clock, so that the occurrence at 09:00 lies before it.
    ___SetProperty(last, m_startParams, until.substr(0, 8) + m_startValue.substr(8), m_calendar.lock());
    m_rule->SetUtil(last + posix::seconds(1));
}

// Whole days that were written as times end with a day, too: that of the organizer's clock.
void CCalEvent::EndWithDayOfOrganizer() {
    // The limit leaves room to add an offset, as Boost's dates end with the year 9999.
    const posix::ptime end = std::min(m_rule->UNTIL, posix::ptime(greg::date(9999, 1, 1)));
    posix::ptime local = end, utc;
    for (int i = 0; i < 2; ++i) { // the clock may change in between
        // Looks for the local time that converts to `end`. Five hours behind UTC, 20240201T045959Z
        // is first taken as local and gives 09:59:59; the difference moves it to 23:59:59 on 31
        // January, and the second round confirms that. A start marked as a date has no such clock,
        // so the rule's end stays.
        if (___SetProperty(utc, m_startParams, posix::to_iso_string(local), m_calendar.lock()))
            return;
        local += end - utc;
    }
    m_rule->SetUtil(posix::ptime(local.date()));
}

void CCalCalendar::SetProperty(const std::string& line) {
    std::string name, params, value;
    if (!___ParseProperty(line, name, params, value))
        return;
    CalStringUtils::RemoveRN(value);
    // In upper case because PopupEvent and IsRequestMethod compare it exactly.
    if (name == "METHOD")
        m_method = boost::to_upper_copy(value, std::locale::classic());
    else if (name == "PRODID")
        m_productId = value;
    else if (name == "VERSION")
        m_version = value;
}

boost::shared_ptr<CCalEvent> CCalCalendar::CreateNewEvent() {
    // The calendar must already be held by a shared_ptr, or the event gets none. The event's
    // pointer is weak because the calendar owns its events, and they would otherwise keep each
    // other alive.
    const auto event = boost::make_shared<CCalEvent>(weak_from_this());
    AddEvent(event);
    return event;
}

void CCalCalendar::AddTimeZone(const boost::shared_ptr<CCalTimeZone>& timeZone) {
    // The zone must have its TZID by now. When two have the same key, the first one stays.
    m_timeZones.try_emplace(ZoneKey(timeZone->GetTzid()), timeZone);
}

boost::shared_ptr<CCalTimeZone> CCalCalendar::FindTimeZone(const std::string& tzid) const {
    // Reduced like the names in AddTimeZone, so a quoted parameter finds a zone that was written
    // without quotes.
    const auto timeZone = m_timeZones.find(ZoneKey(tzid));
    return timeZone == m_timeZones.end() ? nullptr : timeZone->second;
}

} // namespace Varnu::ICNS
