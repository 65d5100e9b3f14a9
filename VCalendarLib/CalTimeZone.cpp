#include "VCalendarLib/CalTimeZone.h"

#include "VCalendarLib/CalValueUtils.h"
#include "VCalendarLib/Weekdays.h"

#include <algorithm>

namespace Varnu::ICNS {

namespace greg = boost::gregorian;
namespace posix = boost::posix_time;

namespace {

// Some programs begin their zones in the year 1, before the first one that dates can hold.
posix::ptime ParseStart(std::string value) {
    const std::string earliest = "1601";
    if (value < earliest)
        value.replace(0, earliest.size(), earliest);
    return ParseDateTime(value);
}

posix::ptime ParseUntil(const std::string& value) {
    if (value.empty())
        return posix::ptime(posix::max_date_time);
    return value.find('T') == value.npos ? posix::ptime(ParseDate(value), posix::hours(24))
                                         : ParseDateTime(value);
}

} // namespace

void CCalTimeZone::SetProperty(const std::string& line) try {
    std::string name, params, value;
    if (!___ParseProperty(line, name, params, value))
        return;
    if (name == "BEGIN") {
        m_standard = value != "DAYLIGHT";
        m_change = {};
    } else if (name == "END") {
        EndChange();
    } else if (name == "TZID") {
        m_tzid = value;
    } else if (name == "TZOFFSETTO" || name == "TZOFFSETFROM") {
        const int offset = ___ParseTimeOffset(value);
        (name == "TZOFFSETTO" ? m_change.offsetTo : m_change.offsetFrom) = offset;
        if (m_standard == (name == "TZOFFSETTO"))
            m_offset = offset;
    } else if (name == "DTSTART") {
        m_change.start = ParseStart(value);
    } else if (name == "RDATE") {
        for (std::size_t from = 0; from < value.size();
             from = std::min(value.find(',', from), value.size()) + 1)
            m_change.furtherTimes.push_back(ParseStart(value.substr(from, value.find(',', from) - from)));
    } else if (name == "RRULE") {
        m_change.rule = ParseRule(value);
    }
} catch (const std::exception&) { // no date: without this change the zone is still of use
}

void CCalTimeZone::EndChange() {
    // No zone has changed its rules more often, and every one is asked for every time.
    constexpr std::size_t maxRules = 100;

    const posix::ptime& start = m_change.start;
    if (start.is_special())
        return;
    // The hour that the clock skips still belongs to the old offset.
    const posix::seconds skipped(std::max(m_change.offsetTo - m_change.offsetFrom, 0));
    m_offsets.insert_or_assign(start + skipped, m_change.offsetTo);
    for (const posix::ptime& time : m_change.furtherTimes)
        m_offsets.insert_or_assign(time + skipped, m_change.offsetTo);

    auto& rule = m_change.rule;
    if (rule["FREQ"] != "YEARLY" || m_yearly.size() == maxRules)
        return;
    const bool anyDay = rule["BYDAY"].empty();
    YearlyChange yearly;
    yearly.first = start + skipped;
    yearly.until = ParseUntil(rule["UNTIL"]);
    if (!rule["UNTIL"].empty()) // which is UTC
        yearly.until += posix::seconds(m_change.offsetFrom) + skipped;
    yearly.month = start.date().month();
    if (!rule["BYMONTH"].empty())
        yearly.month = std::clamp(ParseNumber(rule["BYMONTH"]), 1, 12);
    yearly.day = anyDay ? static_cast<int>(start.date().day()) : 1;
    if (!rule["BYMONTHDAY"].empty())
        yearly.day = std::clamp(ParseNumber(rule["BYMONTHDAY"]), 1, 31);
    yearly.weekday = ParseWeekday(rule["BYDAY"]).value_or(-1);
    yearly.week = std::clamp(ParseNumber(rule["BYDAY"]), -5, 5);
    yearly.clock = start.time_of_day() + skipped;
    yearly.offset = m_change.offsetTo;
    m_yearly.push_back(yearly);
}

greg::date CCalTimeZone::YearlyChange::DateIn(int year) const {
    const greg::date monthStart(static_cast<unsigned short>(year), static_cast<unsigned short>(month), 1);
    if (weekday >= 0 && week < 0) {
        const greg::date monthEnd = monthStart.end_of_month();
        return monthEnd - greg::days((monthEnd.day_of_week() - weekday + 7) % 7 - 7 * (week + 1));
    }
    const greg::date earliest = monthStart + greg::days(day - 1);
    if (weekday < 0)
        return earliest;
    return earliest + greg::days((weekday - earliest.day_of_week() + 7) % 7 + 7 * std::max(week - 1, 0));
}

posix::ptime CCalTimeZone::YearlyChange::LastBefore(const posix::ptime& local) const {
    int year = std::min<int>(local.date().year(), until.date().year());
    for (; year >= first.date().year(); --year) {
        const posix::ptime time(DateIn(year), clock);
        if (time <= local && time <= until)
            return time >= first ? time : posix::ptime();
    }
    return posix::ptime();
}

posix::ptime CCalTimeZone::ToUtc(const posix::ptime& local) const {
    int offset = m_offset;
    posix::ptime since(posix::neg_infin);
    if (auto next = m_offsets.upper_bound(local); next != m_offsets.begin()) {
        --next;
        since = next->first;
        offset = next->second;
    }
    for (const YearlyChange& yearly : m_yearly) {
        const posix::ptime time = yearly.LastBefore(local);
        if (!time.is_special() && time > since) {
            since = time;
            offset = yearly.offset;
        }
    }
    return local - posix::seconds(offset);
}

bool CCalTimeZone::Covers(const posix::ptime& local) const {
    return !m_yearly.empty() || m_offsets.size() == 1 ||
           (!m_offsets.empty() && local < m_offsets.rbegin()->first);
}

} // namespace Varnu::ICNS
