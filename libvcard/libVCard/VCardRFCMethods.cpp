#include "libvcard/libVCard/VCardRFCMethods.h"

#include "libvcard/libVCard/Additions.h"

#include <boost/algorithm/string/predicate.hpp>

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <optional>
#include <string_view>

namespace lvc4 {

namespace {

bool IsDigit(char c) {
    return c >= '0' && c <= '9';
}

// "d" in the form stands for a digit, anything else for itself.
bool HasForm(std::string_view text, std::string_view form) {
    return std::ranges::equal(
        text, form, [](char c, char expected) { return expected == 'd' ? IsDigit(c) : c == expected; });
}

int TwoDigits(std::string_view text, std::size_t at) {
    return (text[at] - '0') * 10 + (text[at + 1] - '0');
}

int DaysIn(int month, bool leapYear) {
    static constexpr int days[] = {31, 31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    return days[month] + (month == 2 && leapYear);
}

// HH, HHMM or HHMMSS.
bool IsClock(std::string_view text) {
    if (!std::ranges::all_of(text, IsDigit) || TwoDigits(text, 0) > 24)
        return false;
    const std::string_view rest = text.substr(2);
    for (std::size_t i = 0; i < rest.size(); i += 2)
        if (rest[i] > '5')
            return false;
    return TwoDigits(text, 0) < 24 || rest.find_first_not_of('0') == rest.npos;
}

std::vector<std::string> Split(const std::string& text, char delimiter) {
    std::vector<std::string> tokens;
    return lvc4a::string::split(text, delimiter, tokens);
}

// A decimal number without a plus sign.
std::optional<std::int64_t> ParseInteger(std::string_view text) {
    std::int64_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

bool IsInteger(std::string_view text) {
    if (text == "-0")
        return true;
    if (text.starts_with('+') && !text.starts_with("+-"))
        text.remove_prefix(1);
    const auto number = ParseInteger(text);
    return number && std::to_string(*number) == text;
}

bool IsFloat(std::string_view text) {
    if (text == "inf" || text == "-inf" || text == "NaN")
        return true;
    if (text.starts_with('+') || text.starts_with('-'))
        text.remove_prefix(1);
    if (text.find_first_not_of("0123456789.") != text.npos)
        return false;
    if (const auto points = std::ranges::count(text, '.'))
        return points == 1;
    constexpr std::int64_t largest = std::int64_t(1) << 53; // that a floating point number holds exactly
    return ParseInteger(text).value_or(largest + 1) <= largest;
}

} // namespace

bool isValidDate(const std::string& text) {
    switch (text.size()) {
    case 4:
        return HasForm(text, "dddd");
    case 5:
        return HasForm(text, "---dd") && text[3] <= '3';
    case 6:
        return HasForm(text, "--dddd") && TwoDigits(text, 2) <= 12 &&
               TwoDigits(text, 4) <= DaysIn(TwoDigits(text, 2), true);
    case 7:
        return HasForm(text, "dddd-dd") && TwoDigits(text, 5) <= 12;
    case 8:
        return HasForm(text, "dddddddd") && TwoDigits(text, 4) <= 12 && TwoDigits(text, 6) >= 1 &&
               TwoDigits(text, 6) <= DaysIn(TwoDigits(text, 4), TwoDigits(text, 2) % 4 == 0);
    default:
        return false;
    }
}

bool isValidTime(const std::string& text) {
    switch (text.size()) {
    case 2:
    case 6:
        return IsClock(text);
    case 4:
        return text[0] == '-' ? HasForm(text, "--dd") && text[2] <= '5' : IsClock(text);
    case 5:
        return HasForm(text, "-dddd") && text[1] <= '5' && text[3] <= '5';
    case 7:
        return text.back() == 'Z' && IsClock(text.substr(0, 6));
    case 9:
    case 11:
        return IsClock(text.substr(0, 6)) && isValidUTCOffset(text.substr(6));
    default:
        return false;
    }
}

bool isValidUTCOffset(const std::string& text) {
    if (text == "Z")
        return true;
    if ((text.size() != 3 && text.size() != 5) || (text[0] != '+' && text[0] != '-') || text == "-0000")
        return false;
    const int hour = TwoDigits(text, 1);
    return hour >= 0 && hour <= 23 &&
           (text.size() == 3 || (IsDigit(text[3]) && text[3] <= '5' && IsDigit(text[4])));
}

bool isValidDateTime(const std::string& text) {
    const auto parts = Split(text, 'T');
    return parts.size() == 2 && std::ranges::all_of(parts[1], IsDigit) && isValidDate(parts[0]) &&
           isValidTime(parts[1]);
}

bool isValidDateAndOrTime(const std::string& text) {
    if (text.empty() || text.back() == 'T')
        return false;
    const auto parts = Split(text, 'T');
    if (parts.size() == 1)
        return text.front() == 'T' ? isValidTime(parts[0]) : isValidDate(parts[0]);
    return parts.size() == 2 && isValidDate(parts[0]) && isValidTime(parts[1]);
}

bool isValidTimestamp(const std::string& text) {
    const auto parts = Split(text, 'T');
    return parts.size() == 2 && parts[0].size() == 8 && parts[1].size() >= 6 && isValidDate(parts[0]) &&
           isValidTime(parts[1]);
}

bool isValidBoolean(const std::string& text) {
    return boost::iequals(text, "true") || boost::iequals(text, "false");
}

bool isValidInteger(const std::string& text) {
    const auto numbers = Split(text, ',');
    return !numbers.empty() && std::ranges::all_of(numbers, IsInteger);
}

bool isValidFloat(const std::string& text) {
    const auto numbers = Split(text, ',');
    return !numbers.empty() && std::ranges::all_of(numbers, IsFloat);
}

bool isValidLanguageTag(const std::string& text) {
    return text.size() >= 2 && lvc4a::string::conformsToCharacterSet(
                                   text, "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ-_");
}

} // namespace lvc4
