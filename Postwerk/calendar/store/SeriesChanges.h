#pragma once

#include <functional>
#include <map>
#include <string>
#include <tuple>

// What a rule alone doesn't say of a series, as the calendar keeps it. Times are seconds since 1970, UTC.
namespace Varnu::PluginNS {

// Occurrences that were moved or cancelled, or that the person has declined, by the start that the rule gives
// them.
class CChangedOccurrences {
public:
    struct change_t {
        int start;      // 0: it doesn't take place, or without the person
        int told;       // when that was said
        int length = 0; // in seconds; 0: that of the series
        std::string subject = {}, place = {}, notes = {};
        int alone = 0;       // when it was said of this one alone; 0: never
        int mail = 0;        // that said so; 0: unknown
        std::string by = {}; // who said it; empty: unknown

        // All that a person sees of it.
        auto GetFacts() const { return std::tie(start, length, subject, place, notes); }
    };

    explicit CChangedOccurrences(const std::string& text = {});
    // What the organizer says. False when it changes nothing, as something newer is known.
    bool Set(int original, change_t change);
    // What the person answers to that one alone. It holds until the organizer says something newer of it.
    bool Answer(int original, bool isDeclined, int time);
    bool HasAnswers() const { return !m_answers.empty(); }
    bool IsAccepted() const;         // one that takes place
    void AnswerAll(bool isDeclined); // as they are known by now
    void CancelAll();
    // When they were to start may have been unclear as long as the rule wasn't known.
    void Rename(const std::function<int(int original, int start)>& nameOf);
    void ForgetOrganizer(); // who may have been somebody else
    // False when nobody else has said anything.
    bool ForgetOthersThan(const std::string& speaker);
    int CountStanding() const; // those that take place
    // What the organizer tells, by whatever mail.
    bool SaysTheSameAs(const CChangedOccurrences& other) const;
    std::string GetText() const;
    const std::map<int, change_t>& Get() const { return m_changes; }
    const std::map<int, change_t>& GetTold() const { return m_told; } // by the organizer alone

private:
    struct answer_t {
        bool isDeclined;
        int time;
    };
    bool IsFull(int original) const;
    bool Combine(int original);

    std::map<int, change_t> m_told;
    std::map<int, answer_t> m_answers;
    std::map<int, change_t> m_changes; // what comes of both
};

// How many seconds earlier (negative) or later than the first one the occurrences of a series are in UTC,
// as its clock has summer time.
class CClockChanges {
public:
    explicit CClockChanges(const std::string& text = {});
    void Add(int day, int shift) { m_shifts[day] = shift; } // from that day of the series on
    int GetShift(int day) const;
    CClockChanges Since(int day) const; // where the series begins on that day instead
    const std::map<int, int>& Get() const { return m_shifts; }
    std::string GetText() const;
    bool IsKnown() const { return !m_shifts.empty(); }
    bool HasSummerTime() const { return m_shifts.size() > 1; }

private:
    std::map<int, int> m_shifts;
};

} // namespace Varnu::PluginNS
