#include "VCalendarLib/CalValueUtils.h"

#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/format/ContentLineText.h"

#include <boost/date_time/posix_time/conversion.hpp>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <limits>
#include <stdexcept>

namespace Varnu::ICNS {

namespace greg = boost::gregorian;
namespace posix = boost::posix_time;

namespace {

constexpr int kMinInt = std::numeric_limits<int>::min();
constexpr int kMaxInt = std::numeric_limits<int>::max();

// Takes a number of at most `length` digits off the text.
int TakeNumber(std::string_view& text, std::size_t length) {
    int number = 0;
    std::size_t i = 0;
    for (; i < std::min(length, text.size()) && text[i] >= '0' && text[i] <= '9'; ++i)
        number = number * 10 + (text[i] - '0');
    if (i == 0)
        throw std::invalid_argument("digits expected at \"" + std::string(text.substr(0, 20)) + "\"");
    text.remove_prefix(i);
    return number;
}

posix::time_duration ParseClock(std::string_view text) {
    const int hours = TakeNumber(text, 2);
    const int minutes = text.empty() ? 0 : TakeNumber(text, 2);
    const int seconds = text.empty() ? 0 : TakeNumber(text, 2);
    return posix::time_duration(hours, minutes, seconds);
}

} // namespace

bool ___ParseProperty2(std::string_view line, std::string& name, std::string& value, char separator) {
    const std::size_t end = ContentLineText::Find(line, separator);
    if (end == line.npos)
        return false;
    name = line.substr(0, end);
    value = line.substr(end + 1);
    return true;
}

bool ___ParseProperty(std::string_view line, std::string& name, std::string& params, std::string& value) {
    if (!___ParseProperty2(line, name, value, ':'))
        return false;
    const std::size_t end = std::min(name.find(';'), name.size());
    params = name.substr(std::min(end + 1, name.size()));
    name.resize(end);
    return true;
}

std::map<std::string, std::string> ParseRule(std::string_view value) {
    std::map<std::string, std::string> parts;
    for (std::string name, part; !value.empty();) {
        const std::size_t end = std::min(value.find(';'), value.size());
        if (___ParseProperty2(value.substr(0, end), name, part, '='))
            parts[name] = part;
        value.remove_prefix(std::min(end + 1, value.size()));
    }
    return parts;
}

greg::date ParseDate(std::string_view value) {
    constexpr std::size_t length = 8;
    std::string_view rest = value.substr(0, length);
    const int year = TakeNumber(rest, 4);
    const int month = TakeNumber(rest, 2);
    const int day = TakeNumber(rest, 2);
    if (value.size() < length || !rest.empty())
        throw std::invalid_argument("no date: \"" + std::string(value.substr(0, length)) + "\"");
    return greg::date(static_cast<unsigned short>(year), static_cast<unsigned short>(month),
                      static_cast<unsigned short>(day));
}

posix::ptime ParseDateTime(std::string_view value) {
    const std::size_t separator = value.find('T');
    if (separator == value.npos)
        throw std::invalid_argument("no time of day in \"" + std::string(value.substr(0, 20)) + "\"");
    return posix::ptime(ParseDate(value.substr(0, separator)), ParseClock(value.substr(separator + 1)));
}

int ParseNumber(const std::string& text) {
    return static_cast<int>(std::clamp<long>(std::strtol(text.c_str(), nullptr, 10), kMinInt, kMaxInt));
}

std::optional<int> ParseDuration(std::string_view value) {
    static constexpr struct {
        char letter;
        std::int64_t seconds;
    } units[] = {{'W', 604800}, {'D', 86400}, {'H', 3600}, {'M', 60}, {'S', 1}};

    if (value.starts_with('+') || value.starts_with('-'))
        value.remove_prefix(1);
    if (!value.starts_with('P'))
        return std::nullopt;
    value.remove_prefix(1);
    std::int64_t sum = 0;
    for (const auto& unit : units) {
        if (unit.letter == 'H' && value.starts_with('T'))
            value.remove_prefix(1);
        const std::size_t digits = value.find_first_not_of("0123456789");
        if (digits == 0 || digits == value.npos || value[digits] != unit.letter)
            continue;
        sum += ParseNumber(std::string(value.substr(0, digits))) * unit.seconds;
        value.remove_prefix(digits + 1);
    }
    if (!value.empty())
        return std::nullopt;
    return static_cast<int>(std::min<std::int64_t>(sum, kMaxInt));
}

int ___ParseTimeOffset(std::string text) {
    if (text.empty())
        return 0;
    if (text.size() == 4)
        text.insert(0, "+");
    if (text.size() < 5 || (text[0] != '+' && text[0] != '-'))
        return -TimeHelper::LocalToUtcTime(0);
    const auto number = [&text](std::size_t at) { return (text[at] - '0') * 10 + (text[at + 1] - '0'); };
    const int seconds = number(1) * 3600 + number(3) * 60 + (text.size() == 7 ? number(5) : 0);
    return text[0] == '-' ? -seconds : seconds;
}

posix::ptime __LocalTime2Utc(const posix::ptime& localTime) {
    // The helper's type ends in 2038; later years keep the rules of that time.
    constexpr std::int64_t margin = 2 * 86400;
    const int seconds = static_cast<int>(
        std::clamp<std::int64_t>(posix::to_time_t(localTime), kMinInt + margin, kMaxInt - margin));
    return localTime - posix::seconds(seconds - TimeHelper::LocalToUtcTime(seconds));
}

} // namespace Varnu::ICNS
