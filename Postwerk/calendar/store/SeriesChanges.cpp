#include "Postwerk/calendar/store/SeriesChanges.h"

#include <algorithm>
#include <ranges>
#include <sstream>

namespace Varnu::PluginNS {

// Both are lists of numbers with blanks between them.

namespace {

// Older programs read up to this word.
constexpr char kLengths[] = "lengths";

} // namespace

CChangedOccurrences::CChangedOccurrences(const std::string& text) {
    const std::size_t end = std::min(text.find(kLengths), text.size());
    std::istringstream stream(text.substr(0, end));
    change_t change{};
    for (int original = 0; stream >> original >> change.start >> change.told;)
        m_changes[original] = change;
    std::istringstream lengths(text.substr(std::min(end + sizeof kLengths, text.size())));
    for (int original = 0, length = 0; lengths >> original >> length;)
        m_changes[original].length = length;
}

bool CChangedOccurrences::Set(int original, change_t change) {
    constexpr std::size_t kMost = 5000; // no honest series has more, and each look at the calendar reads them
    if (m_changes.size() >= kMost && !m_changes.contains(original))
        return false;
    const auto [known, isNew] = m_changes.try_emplace(original, change);
    if (!isNew && known->second.told > change.told)
        return false;
    const change_t former = std::exchange(known->second, change);
    return isNew || former.start != change.start || former.length != change.length;
}

void CChangedOccurrences::CancelAll() {
    for (auto& one : m_changes)
        one.second.start = 0;
}

int CChangedOccurrences::CountStanding() const {
    return int(std::ranges::count_if(m_changes, [](const auto& one) { return one.second.start != 0; }));
}

std::string CChangedOccurrences::GetText() const {
    std::ostringstream stream;
    for (const auto& [original, change] : m_changes)
        stream << original << ' ' << change.start << ' ' << change.told << ' ';
    const auto hasLength = [](const auto& one) { return one.second.length != 0; };
    if (std::ranges::any_of(m_changes, hasLength))
        stream << kLengths << ' ';
    for (const auto& [original, change] : m_changes | std::views::filter(hasLength))
        stream << original << ' ' << change.length << ' ';
    return stream.str();
}

CClockChanges::CClockChanges(const std::string& text) {
    std::istringstream stream(text);
    for (int day = 0, shift = 0; stream >> day >> shift;)
        Add(day, shift);
}

int CClockChanges::GetShift(int day) const {
    const auto next = m_shifts.upper_bound(day);
    return next == m_shifts.begin() ? 0 : std::prev(next)->second;
}

std::string CClockChanges::GetText() const {
    std::ostringstream stream;
    for (const auto& [day, shift] : m_shifts)
        stream << day << ' ' << shift << ' ';
    return stream.str();
}

} // namespace Varnu::PluginNS
