#include "Postwerk/calendar/store/SeriesChanges.h"

#include <sstream>

namespace Varnu::PluginNS {

// Both are lists of numbers with blanks between them.

CChangedOccurrences::CChangedOccurrences(const std::string& text) {
    std::istringstream stream(text);
    change_t change{};
    for (int original = 0; stream >> original >> change.start >> change.told;)
        m_changes[original] = change;
}

bool CChangedOccurrences::Set(int original, change_t change) {
    const auto [known, isNew] = m_changes.try_emplace(original, change);
    if (!isNew && known->second.told > change.told)
        return false;
    return std::exchange(known->second, change).start != change.start || isNew;
}

void CChangedOccurrences::CancelAll() {
    for (auto& one : m_changes)
        one.second.start = 0;
}

std::string CChangedOccurrences::GetText() const {
    std::ostringstream stream;
    for (const auto& [original, change] : m_changes)
        stream << original << ' ' << change.start << ' ' << change.told << ' ';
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
