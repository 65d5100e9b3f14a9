#pragma once

#include <map>
#include <string>

// What a rule alone doesn't say of a series, as the calendar keeps it. Times are seconds since 1970, UTC.
namespace Varnu::PluginNS {

// Occurrences that were moved or cancelled, by the start that the rule gives them.
class CChangedOccurrences {
public:
    struct change_t {
        int start;      // 0: it doesn't take place
        int told;       // when that was said
        int length = 0; // in seconds; 0: that of the series
    };

    explicit CChangedOccurrences(const std::string& text = {});
    // False when it changes nothing, as something newer is known.
    bool Set(int original, change_t change);
    void CancelAll();
    int CountStanding() const; // those that take place
    std::string GetText() const;
    const std::map<int, change_t>& Get() const { return m_changes; }

private:
    std::map<int, change_t> m_changes;
};

// How many seconds earlier (negative) or later than the first one the occurrences of a series are in UTC,
// as its clock has summer time.
class CClockChanges {
public:
    explicit CClockChanges(const std::string& text = {});
    void Add(int day, int shift) { m_shifts[day] = shift; } // from that day of the series on
    int GetShift(int day) const;
    const std::map<int, int>& Get() const { return m_shifts; }
    std::string GetText() const;
    bool IsKnown() const { return !m_shifts.empty(); }
    bool HasSummerTime() const { return m_shifts.size() > 1; }

private:
    std::map<int, int> m_shifts;
};

} // namespace Varnu::PluginNS
