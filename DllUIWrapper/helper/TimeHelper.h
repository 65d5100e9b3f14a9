#pragma once

#include <boost/date_time/posix_time/posix_time_types.hpp>

#include <cstdint>
#include <string>

namespace Varnu {

// How TimeToOutlookTime writes a time.
enum time_display_format_t : int {
    time_clock,       // 09:07:02
    time_month_day,   // 03-05 09:07
    time_date,        // 2016-03-05
    time_hour_minute, // 09:07
    time_day,         // 03-05
    time_month,       // 2016-03
};

// The section of a list that a date falls in.
enum time_of_label_t : int {
    label_today,
    label_yesterday,
    label_sunday,
    label_saturday,
    label_friday,
    label_thursday,
    label_wednesday,
    label_tuesday,
    label_monday,
    label_last_week,
    label_earlier,
};

// Times are seconds since 1970-01-01 00:00 UTC; day numbers are Julian Day Numbers of local dates. Dates and
// times of day are local, by the zone's rules at that time, and all conversions between local time and UTC
// are made here. Labels are in the person's language, names of months and weekdays in English. Any thread.
class TimeHelper {
public:
    static std::int64_t TickCount();
    static int Now() { return int(TickCount()); }
    // For tests: from here on it is this time. 0 goes back to the clock.
    static void SetNow(unsigned int t);

    // From the seconds that a local clock shows, counted as if it showed UTC. A time that the clock shows
    // twice is the first of the two; one that it skips is as long after the change as it claims to be.
    static int LocalToUtcTime(int t);
    static std::string GetTimeZone(); // "UTC 08:00"

    static std::wstring TimeToShortString(unsigned int t);  // 2016-Mar-05 09:07:02
    static std::wstring TimeToShortStringB(unsigned int t); // 2016-03-05
    static std::wstring TimeToSimpleString(unsigned int t); // 09:07:02
    static std::wstring TimeToReadableString(unsigned int t) { return TimeToSimpleString(t); }
    static std::wstring OnlyTimeToShortString(unsigned int t) { return TimeToSimpleString(t); }
    // 2016-03-05 09:07:02, with `relative` also "Today" and "Yesterday" for the date.
    static std::string TimeToShortStringA(unsigned int t, bool relative);
    static std::string TimeToShortStringA(boost::posix_time::ptime utc, bool relative);
    static std::wstring TimeToOutlookTime(int t, time_display_format_t format);
    static std::wstring TimeToFormatedTime(int t, std::string pattern); // as strftime
    // The shortest form that tells the time apart from now; `wide` leaves room for more.
    static std::wstring GetTimeReadableString(int t, bool wide);
    static std::string GetUtcString(unsigned int t); // 20160305T090702Z

    static std::string DateReturnWeekShortString(unsigned int t); // Sat
    static std::string DateReturnWeekShortString(boost::posix_time::ptime utc);
    static std::string DateReturnWeekA(unsigned int t) { return DateReturnWeekShortString(t); }
    static std::string DateReturnMonth(unsigned int t); // March
    static std::string DateReturnDay(unsigned int t);   // 5

    static int GetYear(unsigned int t);
    static int GetMonth(unsigned int t);
    static int GetDay(unsigned int t);
    static int GetLocalDay(unsigned int t) { return GetDay(t); }
    static int FetchTime(unsigned int t); // seconds since local midnight
    static int FetchDate(unsigned int t); // day number
    // Clamped to the type's range; 0 for what is no time.
    static int PTimeToCTime(boost::posix_time::ptime utc);

    // Labels of day numbers.
    static std::wstring DateToReadableString(unsigned int day); // Today, Yesterday or 2016-03-05
    static std::wstring GetDateReadableString(unsigned int);    // the text for an unreadable date
    static int DateToDayOfWeek(unsigned int day, bool shift);   // 0 is Sunday, with `shift` Saturday
    static time_of_label_t TimeLabelContent(int day);
    static std::wstring GetTimeLabelString(time_of_label_t label);
    static std::wstring GetICalTimeLabelString(int day); // for the coming week

    // Both leave the result alone when they fail. ConvertDate gives 00:00 UTC of a date such as 2016-03-05,
    // 2016/3/5 or 2016-Mar-05; ConvertTime the seconds of 09:30 or 09:30:15.
    static bool ConvertDate(const std::string& text, int& t);
    static bool ConvertTime(const std::string& text, int& seconds);
};

} // namespace Varnu
