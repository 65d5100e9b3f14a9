#pragma once

#include "Postwerk/calendar/model/RulePattern.h"
#include "Postwerk/calendar/store/SeriesChanges.h"

namespace Varnu::PluginNS {

// When a meeting recurs. Every occurrence has the first one's time of day by the organizer's clock, or in UTC
// where that is unknown; those that last all day begin at the person's midnight. They are worked out as far
// as they are asked for, and kept. UI thread.
class CEMailMeetingRuleInfo : public CBaseContextObject {
public:
    using row_t = boost::shared_ptr<EMailNS::CEMailMeetingRuleBean>;

    explicit CEMailMeetingRuleInfo(const row_t& row);

    // To the days of where the person is by now. CEMailMeetingInfo::GetRule has done it.
    void FollowZone();

    // Of the occurrences that begin before `to` and end after `from`.
    std::set<int> GetStartTimes(int from, int to);
    // False when it has certainly none there.
    bool CanOccur(int from, int to) const;
    bool IsList() const { return !m_further.empty() && m_row->count == 1; } // of dates without a rule
    bool IsVacated(int start) const; // that occurrence was moved or cancelled, and no other put there
    std::optional<int> GetLastDay() const { return m_lastDay; } // a local day, for a series that ends by date

    std::wstring GetReadableRule() const;
    std::string GetMeetingId() const { return m_row->meetingid; }
    const row_t& GetRawInfo() const { return m_row; }

    // In the days of the person's own clock. "The last Friday" is a position and a weekday.
    const std::set<int>& GetByDay() const { return m_shown.weekdays; }
    const std::set<int>& GetByMonthDay() const { return m_shown.monthDays; }
    const std::set<int>& GetByMonth() const { return m_shown.months; }
    const std::set<int>& GetbySetPos() const { return m_shown.positions; }

    // The program doesn't call what follows.
    std::string GetRawRule() const { return m_row->rawInfo; }
    const std::set<int>& GetYearDay() const { return m_shown.yearDays; }
    const std::set<int>& GetByWeekNo() const { return m_shown.weeks; }

private:
    void __Init();
    void __ListFurther();
    void __SetTimes(int to);
    void __Change(std::set<int>& starts, int from, int to);
    std::int64_t __StartOn(std::int64_t day) const;
    std::optional<int> __FindLastDay() const;
    bool __EndsInSummer(int day) const;
    bool __IsBeyondEnd(std::int64_t day) const;
    std::int64_t __EndOf(int start) const;

    const row_t m_row;
    bool m_allDay = false;
    bool m_isByOwnClock = false; // an appointment from before the clock's changes were kept
    std::int64_t m_duration = 0;
    int m_start = 0;    // of the first occurrence
    int m_localDay = 0; // on which that is
    int m_firstDay = 0; // by the clock that the rule was written for
    std::optional<int> m_lastDay;
    rule_lists_t m_shown;
    std::optional<CRulePattern> m_pattern; // nothing once the series has ended
    std::vector<int> m_times;              // ascending, as the rule gives them
    std::set<int> m_further;               // starts that stand beside it
    CClockChanges m_clockChanges;
    std::map<int, int> m_changed; // their starts, by those that the rule gives them; 0: cancelled
};

} // namespace Varnu::PluginNS
