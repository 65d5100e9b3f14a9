/*
 * Sets a time zone and a pretended present, then checks how local times are converted, written,
 * named and read. The zone comes from the environment and the present from SetNow. Both reach
 * beyond the single test, so the fixture sets them back. Clock turns a text into seconds without
 * regard to the zone, Local makes the real time of it, and Day the number of its day. The zone
 * therefore has to be set before Local or Day is called.
 */
#include "DllUIWrapper/helper/TimeHelper.h"

#include <gtest/gtest.h>

#include <cstdlib>

using Varnu::TimeHelper;

namespace {

class TimeHelperTest : public testing::Test {
protected:
    TimeHelperTest() { SetZone("UTC"); }
    ~TimeHelperTest() override {
        // Neither the set time nor the variable ends with the test object, so the next test would
        // otherwise inherit them.
        TimeHelper::SetNow(0);
        unsetenv("TZ");
        tzset();
    }

    static void SetZone(const char* name) {
        setenv("TZ", name, 1);
        // The C library may keep the old zone until it is told to read the variable again.
        tzset();
    }

    // What the local clock shows, such as "2024-03-31 09:30:00", as if it were UTC.
    static int Clock(const std::string& text) {
        int date = 0;
        int time = 0;
        // Characters 0 to 9 are the date and the time starts at 11, behind the blank. The date
        // gives the seconds up to midnight and the time those since, hence the sum.
        EXPECT_TRUE(TimeHelper::ConvertDate(text.substr(0, 10), date));
        EXPECT_TRUE(TimeHelper::ConvertTime(text.substr(11), time));
        return date + time;
    }
    static int Local(const std::string& text) { return TimeHelper::LocalToUtcTime(Clock(text)); }
    // Counted in days, so that a test can subtract days from it.
    static int Day(const std::string& date) { return TimeHelper::FetchDate(Local(date + " 12:00:00")); }
};

// The expected values come from the program "date".
TEST_F(TimeHelperTest, LocalTimeFollowsTheRulesOfItsOwnDay) {
    // Pairs of rows stand around a change of the clock. In London's spring 00:59:59 and 02:00:00
    // are one second apart. In autumn it is 1729994400 - 1729987199 = 7201, as the hour between
    // them passes twice. In Shanghai in 1991 the clock moves from 1 to 4 while 7200 seconds pass.
    const struct {
        const char* zone;
        const char* local;
        int utc;
    } cases[] = {
        {"Europe/London", "2024-03-31 00:59:59", 1711846799},
        {"Europe/London", "2024-03-31 02:00:00", 1711846800},
        {"Europe/London", "2024-10-27 00:59:59", 1729987199},
        {"Europe/London", "2024-10-27 02:00:00", 1729994400},
        {"Europe/London", "1970-01-01 12:00:00", 39600}, // summer time all that winter
        {"America/New_York", "2024-03-10 01:59:59", 1710053999},
        {"America/New_York", "2024-03-10 03:00:00", 1710054000},
        {"America/New_York", "2024-11-03 00:59:59", 1730609999},
        {"America/New_York", "2024-11-03 02:00:00", 1730617200},
        {"Asia/Kolkata", "2024-07-01 00:00:00", 1719772200},
        {"Asia/Shanghai", "2024-07-01 00:00:00", 1719763200},
        {"Asia/Shanghai", "1991-04-14 01:00:00", 671562000},
        {"Asia/Shanghai", "1991-04-14 04:00:00", 671569200},
    };
    for (const auto& [zone, local, utc] : cases) {
        SCOPED_TRACE(std::string(zone) + " " + local);
        SetZone(zone);
        EXPECT_EQ(Local(local), utc);
        // The way back has to give the same text, which is why no row uses an hour that is shown
        // twice or never.
        EXPECT_EQ(TimeHelper::TimeToShortStringA(utc, false), local);
    }
}

TEST_F(TimeHelperTest, ClockThatIsChangedShowsATimeTwiceOrNever) {
    SetZone("Europe/London");
    // 01:30 comes twice that night, and the first one is taken, an hour after 00:30 and still in
    // summer time.
    EXPECT_EQ(Local("2024-10-27 01:30:00"), Local("2024-10-27 00:30:00") + 3600);
    // 01:30 is skipped that night. Read with the winter offset, it is the moment at which the
    // clock shows 02:30.
    EXPECT_EQ(Local("2024-03-31 01:30:00"), Local("2024-03-31 02:30:00"));
}

TEST_F(TimeHelperTest, ZoneIsWrittenAsItIsNow) {
    const struct {
        const char* zone;
        const char* now;
        const char* text;
    } cases[] = {{"Asia/Shanghai", "2024-01-01 00:00:00", "UTC 08:00"},
                 {"America/New_York", "2024-01-01 00:00:00", "UTC -05:00"},
                 {"America/New_York", "2024-07-01 00:00:00", "UTC -04:00"}};
    for (const auto& [zone, now, text] : cases) {
        SetZone(zone);
        // Clock ignores the zone, so this is some hours off the local midnight, which does not
        // matter so far from a change of the clock.
        TimeHelper::SetNow(Clock(now));
        EXPECT_EQ(TimeHelper::GetTimeZone(), text);
    }
}

TEST_F(TimeHelperTest, WritesLocalDatesAndTimes) {
    SetZone("Asia/Kolkata");
    const int t = Local("2016-03-05 09:07:02");
    EXPECT_EQ(TimeHelper::TimeToShortString(t), L"2016-Mar-05 09:07:02");
    EXPECT_EQ(TimeHelper::TimeToShortStringB(t), L"2016-03-05");
    EXPECT_EQ(TimeHelper::TimeToSimpleString(t), L"09:07:02");
    // The pattern is UTF-8 and the result wide: the three bytes become the single U+20AC.
    EXPECT_EQ(TimeHelper::TimeToFormatedTime(t, "%d/%m \xe2\x82\xac %H"), L"05/03 \x20ac 09");
    EXPECT_EQ(TimeHelper::TimeToOutlookTime(t, Varnu::time_month_day), L"03-05 09:07");
    // India is 5:30 ahead, so 09:07:02 becomes 03:37:02.
    EXPECT_EQ(TimeHelper::GetUtcString(t), "20160305T033702Z");
    EXPECT_EQ(TimeHelper::DateReturnWeekA(t) + TimeHelper::DateReturnMonth(t) + TimeHelper::DateReturnDay(t),
              "SatMarch5");
    EXPECT_EQ(TimeHelper::FetchTime(t), 9 * 3600 + 7 * 60 + 2);
    // The day was a Saturday, which is 6 without the flag and 0 with it.
    EXPECT_EQ(TimeHelper::DateToDayOfWeek(TimeHelper::FetchDate(t), false), 6);
    EXPECT_EQ(TimeHelper::DateToDayOfWeek(TimeHelper::FetchDate(t), true), 0);
}

TEST_F(TimeHelperTest, ShortFormTellsATimeApartFromNow) {
    SetZone("America/New_York");
    TimeHelper::SetNow(Local("2016-03-09 23:30:00")); // the next day in UTC
    // Calendar days count, not hours: 23:59 on the 8th is less than 24 hours before now and still
    // yesterday. Narrow text drops the time for another day of this year and the day for another
    // year, while wide text keeps one part more.
    const struct {
        const char* time;
        const wchar_t* narrow;
        const wchar_t* wide;
        const char* relative;
    } cases[] = {{"2016-03-09 00:05:00", L"00:05", L"00:05", "Today 00:05:00"},
                 {"2016-03-08 23:59:00", L"03-08", L"03-08 23:59", "Yesterday 23:59:00"},
                 {"2015-12-01 10:00:00", L"2015-12", L"2015-12-01", "2015-12-01 10:00:00"}};
    for (const auto& [time, narrow, wide, relative] : cases) {
        EXPECT_EQ(TimeHelper::GetTimeReadableString(Local(time), false), narrow);
        EXPECT_EQ(TimeHelper::GetTimeReadableString(Local(time), true), wide);
        EXPECT_EQ(TimeHelper::TimeToShortStringA(Local(time), true), relative);
    }
    EXPECT_EQ(TimeHelper::DateToReadableString(Day("2016-03-09")), L"Today");
    // Tomorrow has no name here and is written as a date.
    EXPECT_EQ(TimeHelper::DateToReadableString(Day("2016-03-10")), L"2016-03-10");
    EXPECT_EQ(TimeHelper::DateToReadableString(-1), L"error date");
}

TEST_F(TimeHelperTest, SectionsOfAListFollowTheWeekFromMonday) {
    // Taken from Wednesday the 9th, 2 days back is this week's Monday and 3 back is Sunday,
    // already last week. 9 back is February 29, the Monday on which last week began, so 10 back is
    // earlier. A negative number lies ahead and counts as today.
    const struct {
        const char* today;
        int daysBack;
        Varnu::time_of_label_t label;
    } cases[] = {
        {"2016-03-09", -1, Varnu::label_today},    {"2016-03-09", 1, Varnu::label_yesterday}, // a Wednesday
        {"2016-03-09", 2, Varnu::label_monday},    {"2016-03-09", 3, Varnu::label_last_week},
        {"2016-03-09", 9, Varnu::label_last_week}, {"2016-03-09", 10, Varnu::label_earlier},
        {"2016-03-12", 2, Varnu::label_thursday},  {"2016-03-12", 5, Varnu::label_monday},  // a Saturday
        {"2016-03-13", 2, Varnu::label_last_week}, {"2016-03-13", 7, Varnu::label_earlier}, // a Sunday
    };
    for (const auto& [today, daysBack, label] : cases) {
        SCOPED_TRACE(std::string(today) + " back " + std::to_string(daysBack));
        TimeHelper::SetNow(Local(std::string(today) + " 12:00:00"));
        EXPECT_EQ(TimeHelper::TimeLabelContent(Day(today) - daysBack), label);
    }
    EXPECT_EQ(TimeHelper::GetTimeLabelString(Varnu::label_last_week), L"Last week");
    // Values outside the known labels give an empty text instead of reading past them.
    EXPECT_EQ(TimeHelper::GetTimeLabelString(Varnu::time_of_label_t(11)), L"");
    EXPECT_EQ(TimeHelper::GetTimeLabelString(Varnu::time_of_label_t(-1)), L"");
}

TEST_F(TimeHelperTest, MeetingDatesOfTheComingWeekAreNamed) {
    TimeHelper::SetNow(Local("2016-03-09 12:00:00"));
    // From Wednesday the 9th on, the days up to Sunday have a plain name and Monday the 14th
    // belongs to the next week. The 16th is a week ahead, where the bare name of a day could
    // mislead, and so is written as a date, like days gone by.
    const std::pair<const char*, const wchar_t*> cases[] = {
        {"2016-03-08", L"2016-03-08"}, {"2016-03-09", L"Today"},    {"2016-03-11", L"Fri"},
        {"2016-03-13", L"Sun"},        {"2016-03-14", L"Next Mon"}, {"2016-03-16", L"2016-03-16"}};
    for (const auto& [date, text] : cases)
        EXPECT_EQ(TimeHelper::GetICalTimeLabelString(Day(date)), text) << date;
}

TEST_F(TimeHelperTest, ReadsDatesAndTimesOrLeavesTheResult) {
    // No text below means 7, so a result that still holds it has not been touched. The exchange
    // puts it back after each success.
    int t = 7;
    for (const char* text : {"2016-03-05", "2016/3/5", "2016-Mar-05", "2016.March 5"}) {
        EXPECT_TRUE(TimeHelper::ConvertDate(text, t)) << text;
        // Midnight UTC of that day, whatever the way of writing: 16865 days of 86400 seconds.
        EXPECT_EQ(std::exchange(t, 7), 1457136000) << text;
    }
    for (const char* text : {"2016-02-30", "2016-03", "", "tomorrow", "2016-13-01"})
        EXPECT_FALSE(TimeHelper::ConvertDate(text, t)) << text;

    // 9 * 3600 + 30 * 60 = 34200. Fractions of a second are cut, not rounded, and hours may exceed
    // a day: 25 * 3600 = 90000.
    for (const auto& [text, seconds] : {std::pair("09:30", 34200), {"09:30:15.9", 34215}, {"25:00", 90000}}) {
        EXPECT_TRUE(TimeHelper::ConvertTime(text, t)) << text;
        EXPECT_EQ(std::exchange(t, 7), seconds) << text;
    }
    // The last text is well formed, but so many hours give about 36 billion seconds, more than an
    // int holds.
    for (const char* text : {"noon", "", "9999999:00"})
        EXPECT_FALSE(TimeHelper::ConvertTime(text, t)) << text;
    EXPECT_EQ(t, 7);
}

} // namespace

TEST_F(TimeHelperTest, TimesBeyondTheTypeAreClamped) {
    using boost::gregorian::date;
    using boost::posix_time::ptime;
    // An int counts seconds only up to January 2038, so later times stop at its largest value.
    EXPECT_EQ(TimeHelper::PTimeToCTime(ptime(date(2099, 1, 1))), 2147483647);
    // Written as a difference because 2147483648 does not fit an int before the minus applies.
    EXPECT_EQ(TimeHelper::PTimeToCTime(ptime(date(1601, 1, 1))), -2147483647 - 1);
    // A time that is not set at all becomes 0, not one of the two ends.
    EXPECT_EQ(TimeHelper::PTimeToCTime(ptime()), 0);
}
