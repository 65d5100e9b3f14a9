#include "DllUIWrapper/helper/TimeHelper.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"

#include <boost/date_time/posix_time/posix_time.hpp>
#include <boost/numeric/conversion/cast.hpp>

#include <algorithm>
#include <atomic>
#include <ctime>
#include <limits>
#include <sstream>

namespace Varnu {

namespace greg = boost::gregorian;
namespace posix = boost::posix_time;

namespace {

std::atomic<std::int64_t> g_now = 0; // as a test set it

// What the local clock is ahead of UTC at that moment, in seconds.
long OffsetAt(std::time_t utc) {
    // The computer may move to another zone while the program runs. Looking for that costs more than the
    // rest.
    static std::atomic<std::time_t> looked = 0;
    if (const std::time_t now = std::time(nullptr); looked.exchange(now) != now)
        tzset();
    std::tm local{};
    localtime_r(&utc, &local);
    return local.tm_gmtoff;
}

posix::ptime ToLocal(std::time_t utc) {
    return posix::from_time_t(utc + OffsetAt(utc));
}

std::wstring Widen(const std::string& text) {
    return CCodecConvertHelper::Utf8ToUnicode(text);
}

greg::date ToDate(int day) {
    return greg::date(greg::gregorian_calendar::from_day_number(day));
}

int Today() {
    return TimeHelper::FetchDate(TimeHelper::TickCount());
}

// "Today", "Yesterday" or the date.
std::wstring RelativeDate(const greg::date& date) {
    const int past = Today() - int(date.day_number());
    if (past == 0 || past == 1)
        return TimeHelper::GetTimeLabelString(past == 0 ? label_today : label_yesterday);
    return Widen(greg::to_iso_extended_string(date));
}

} // namespace

std::int64_t TimeHelper::TickCount() {
    const std::int64_t now = g_now;
    return now ? now : std::time(nullptr);
}

void TimeHelper::SetNow(unsigned int t) {
    g_now = t;
}

int TimeHelper::LocalToUtcTime(int t) {
    constexpr int DAY = 86400;
    const std::time_t local = t;
    // They differ when the clock is changed about then.
    const long before = OffsetAt(local - DAY);
    const long after = OffsetAt(local + DAY);
    const bool changed = OffsetAt(local - before) != before && OffsetAt(local - after) == after;
    return int(local - (changed ? after : before));
}

std::string TimeHelper::GetTimeZone() {
    const std::string offset = posix::to_simple_string(posix::seconds(OffsetAt(TickCount())));
    return "UTC " + offset.substr(0, offset.rfind(':'));
}

std::wstring TimeHelper::TimeToShortString(unsigned int t) {
    return Widen(posix::to_simple_string(ToLocal(t)));
}

std::wstring TimeHelper::TimeToShortStringB(unsigned int t) {
    return Widen(greg::to_iso_extended_string(ToLocal(t).date()));
}

std::wstring TimeHelper::TimeToSimpleString(unsigned int t) {
    return Widen(posix::to_simple_string(ToLocal(t).time_of_day()));
}

std::string TimeHelper::TimeToShortStringA(unsigned int t, bool relative) {
    const posix::ptime local = ToLocal(t);
    const std::wstring date = relative ? RelativeDate(local.date()) : TimeToShortStringB(t);
    return CCodecConvertHelper::UnicodeToUtf8(date) + " " + posix::to_simple_string(local.time_of_day());
}

std::string TimeHelper::TimeToShortStringA(posix::ptime utc, bool relative) {
    return TimeToShortStringA(PTimeToCTime(utc), relative);
}

std::wstring TimeHelper::TimeToOutlookTime(int t, time_display_format_t format) {
    static constexpr const char* PATTERNS[] = {"%H:%M:%S", "%m-%d %H:%M", "%Y-%m-%d",
                                               "%H:%M",    "%m-%d",       "%Y-%m"};
    return TimeToFormatedTime(t, PATTERNS[format]);
}

std::wstring TimeHelper::TimeToFormatedTime(int t, std::string pattern) {
    std::ostringstream text;
    text.imbue(std::locale(std::locale::classic(), new posix::time_facet(pattern.c_str())));
    text << ToLocal(t);
    return Widen(text.str());
}

std::wstring TimeHelper::GetTimeReadableString(int t, bool wide) {
    if (FetchDate(t) == Today())
        return TimeToOutlookTime(t, time_hour_minute);
    if (posix::from_time_t(t).date().year() == posix::from_time_t(TickCount()).date().year())
        return TimeToOutlookTime(t, wide ? time_month_day : time_day);
    return TimeToOutlookTime(t, wide ? time_date : time_month);
}

std::string TimeHelper::GetUtcString(unsigned int t) {
    return posix::to_iso_string(posix::from_time_t(t)) + "Z";
}

std::string TimeHelper::DateReturnWeekShortString(unsigned int t) {
    return ToLocal(t).date().day_of_week().as_short_string();
}

std::string TimeHelper::DateReturnWeekShortString(posix::ptime utc) {
    return utc.is_special() ? "" : DateReturnWeekShortString(PTimeToCTime(utc));
}

std::string TimeHelper::DateReturnMonth(unsigned int t) {
    return ToLocal(t).date().month().as_long_string();
}

std::string TimeHelper::DateReturnDay(unsigned int t) {
    return std::to_string(GetDay(t));
}

int TimeHelper::GetYear(unsigned int t) {
    return ToLocal(t).date().year();
}

int TimeHelper::GetMonth(unsigned int t) {
    return ToLocal(t).date().month();
}

int TimeHelper::GetDay(unsigned int t) {
    return ToLocal(t).date().day();
}

int TimeHelper::FetchTime(unsigned int t) {
    return int(ToLocal(t).time_of_day().total_seconds());
}

int TimeHelper::FetchDate(unsigned int t) {
    return int(ToLocal(t).date().day_number());
}

int TimeHelper::PTimeToCTime(posix::ptime utc) {
    using Limits = std::numeric_limits<int>;
    return utc.is_special()
               ? 0
               : int(std::clamp<std::time_t>(posix::to_time_t(utc), Limits::min(), Limits::max()));
}

std::wstring TimeHelper::DateToReadableString(unsigned int day) try {
    return RelativeDate(ToDate(int(day)));
} catch (const std::out_of_range&) { // no day of the calendar
    return GetDateReadableString(day);
}

std::wstring TimeHelper::GetDateReadableString(unsigned int) {
    return LangUtils::GetMText("error date");
}

int TimeHelper::DateToDayOfWeek(unsigned int day, bool shift) {
    return int((day + (shift ? 2 : 1)) % 7);
}

time_of_label_t TimeHelper::TimeLabelContent(int day) {
    const int today = Today();
    const int weekday = DateToDayOfWeek(today, false);
    const int past = std::max(today - day, 0);
    if (past < 2)
        return past == 0 ? label_today : label_yesterday;
    if (past < weekday) // the week began on Monday
        return time_of_label_t(label_monday - (DateToDayOfWeek(day, false) - 1));
    return past < weekday + 7 ? label_last_week : label_earlier;
}

std::wstring TimeHelper::GetTimeLabelString(time_of_label_t label) {
    static constexpr const char* TEXTS[] = {"Today",  "Yesterday", "Sunday",    "Saturday",
                                            "Friday", "Thursday",  "Wednesday", "Tuesday",
                                            "Monday", "Last week", "Earlier"};
    return label >= label_today && label <= label_earlier ? LangUtils::GetMText(TEXTS[label]) : L"";
}

std::wstring TimeHelper::GetICalTimeLabelString(int day) {
    static constexpr const char* NEXT_WEEK[] = {"Sun",      "Next Mon", "Next Tue", "Next Wed",
                                                "Next Thu", "Next Fri", "Next Sat"};
    const int today = Today();
    if (day < today || day >= today + 7)
        return Widen(greg::to_iso_extended_string(ToDate(day)));
    if (day == today)
        return GetTimeLabelString(label_today);
    const int weekday = DateToDayOfWeek(day, false);
    if (weekday <= DateToDayOfWeek(today, false))
        return LangUtils::GetMText(NEXT_WEEK[weekday]);
    return LangUtils::GetMText(ToDate(day).day_of_week().as_short_string());
}

bool TimeHelper::ConvertDate(const std::string& text, int& t) try {
    t = PTimeToCTime(posix::ptime(greg::from_string(text)));
    return true;
} catch (const std::exception&) {
    return false;
}

bool TimeHelper::ConvertTime(const std::string& text, int& seconds) try {
    seconds = boost::numeric_cast<int>(posix::duration_from_string(text).total_seconds());
    return true;
} catch (const std::exception&) {
    return false;
}

} // namespace Varnu
