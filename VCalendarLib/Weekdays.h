#pragma once

#include <array>
#include <optional>
#include <string_view>

namespace Varnu::ICNS {

// How a rule writes the days of the week. Sunday is 0.
constexpr std::array<std::string_view, 7> kWeekdayCodes{"SU", "MO", "TU", "WE", "TH", "FR", "SA"};

// The day of an item such as "TU" or "-1FR".
constexpr std::optional<int> ParseWeekday(std::string_view item) {
    for (int day = 0; day < 7; ++day)
        if (item.ends_with(kWeekdayCodes[day]))
            return day;
    return std::nullopt;
}

} // namespace Varnu::ICNS
