#pragma once

#include "DllUIWrapper/helper/TimeHelper.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>

// Days of the person's calendar, counted from 1970-01-01. Not all of them have 24 hours.
namespace Varnu::PluginNS::LocalDays {

constexpr int kSeconds = 86400;

// The calendar's times end in 1901 and 2038.
inline int ClampTime(std::int64_t time) {
    return int(
        std::clamp<std::int64_t>(time, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

// The day that it is in UTC.
inline int InUtc(std::int64_t time) {
    return int((time - (time < 0 ? kSeconds - 1 : 0)) / kSeconds);
}

// When the clock shows that many seconds after the day's midnight.
inline int TimeAt(int day, int seconds) {
    const std::int64_t shown = std::int64_t(day) * kSeconds + seconds;
    const int inRange =
        ClampTime(ClampTime(ClampTime(shown + 2 * kSeconds) - std::int64_t(4 * kSeconds)) + 2 * kSeconds);
    return ClampTime(shown - inRange + TimeHelper::LocalToUtcTime(inRange));
}

inline int Start(int day) {
    return TimeAt(day, 0);
}

inline int Of(int time) {
    const int day = InUtc(time);
    return time < Start(day) ? day - 1 : time < Start(day + 1) ? day : day + 1;
}

// When a whole day begins here that was stored with its midnight in any zone. Where two zones with people in
// them are a day apart, the western one is taken to be Hawaii, and the eastern one New Zealand.
inline int StartHere(int storedStart) {
    constexpr int kEasternmost = 13 * 3600;
    const int day = Of(storedStart);
    return storedStart == Start(day) ? storedStart : Start(InUtc(std::int64_t(storedStart) + kEasternmost));
}

inline int Today() {
    return Of(TimeHelper::Now());
}

inline int Weekday(int day) {
    return (day % 7 + 11) % 7;
} // 0 is Sunday

// From and to "2016-03-05".
inline std::optional<int> Parse(const std::string& text) {
    int time = 0;
    return TimeHelper::ConvertDate(text, time) ? std::optional(InUtc(time)) : std::nullopt;
}
inline std::wstring Text(int day) {
    return TimeHelper::TimeToFormatedTime(Start(day), "%Y-%m-%d");
}

} // namespace Varnu::PluginNS::LocalDays
