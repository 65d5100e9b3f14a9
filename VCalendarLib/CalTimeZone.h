#pragma once

#include <boost/date_time/posix_time/posix_time_types.hpp>

#include <map>
#include <string>
#include <vector>

namespace Varnu::ICNS {

// A time zone as the text itself describes it.
class CCalTimeZone {
public:
    // One line of the component, also of its STANDARD and DAYLIGHT blocks.
    void SetProperty(const std::string& line);

    const std::string& GetTzid() const { return m_tzid; }
    // From what the zone's clock shows. A time that it shows twice is the first of the two; one that it skips
    // is as long after the change as it claims to be.
    boost::posix_time::ptime ToUtc(const boost::posix_time::ptime& local) const;
    // Some programs list the clock's changes only around the first day of a series, or none at all.
    bool Covers(const boost::posix_time::ptime& local) const;

private:
    // A STANDARD or DAYLIGHT block: the clock changes by it.
    struct Change {
        int offsetFrom = 0; // in seconds, as all offsets
        int offsetTo = 0;
        boost::posix_time::ptime start;
        std::vector<boost::posix_time::ptime> furtherTimes;
        std::map<std::string, std::string> rule;
    };
    struct YearlyChange {
        boost::posix_time::ptime first;
        boost::posix_time::ptime until;
        int month;
        int day;     // of the month, or the earliest one when it is a weekday
        int weekday; // from Sunday on; -1: any
        int week;    // of the month; negative: from its end
        boost::posix_time::time_duration clock;
        int offset;

        boost::gregorian::date DateIn(int year) const;
        // The last change up to that time; special when there is none.
        boost::posix_time::ptime LastBefore(const boost::posix_time::ptime& local) const;
    };

    void EndChange();

    std::string m_tzid;
    int m_offset = 0; // of standard time, for blocks that don't say when they begin
    bool m_standard = true;
    Change m_change;
    std::map<boost::posix_time::ptime, int> m_offsets; // by the time from which they hold
    std::vector<YearlyChange> m_yearly;
};

} // namespace Varnu::ICNS
