#pragma once

#include "DllUIWrapper/controls/CalendarViewWrapper.h"

namespace Varnu::PluginNS {

// Gives a month grid its selected day, the colours of its numbers, and steps from month to month. Days are
// time values; -1 is now, and 0 or less after that means that no day is set, so nothing is styled. The grid
// holds this object; the wrapper must live as long.
class CCalendarCommonBehavior
    : public CBaseMiniComImplT<CCalendarCommonBehavior, ZQ::UI::ICalendarActionEvent> {
public:
    CCalendarCommonBehavior(UI::CCalendarViewWrapper& view, int day);

    void SetCalendarDay(int day, bool showMonth);
    int GetSelectedDay() const { return m_day; }

    void SetCalendarMonth(int year, int month);
    void GetCurrentMonth(int& year, int& month) const { m_view.GetMonth(year, month); }
    void GotoNextMonth() { __GotoMonth(1); }
    void GotoPreviousMonth() { __GotoMonth(-1); }

    void SetOnMonthChanged(const boost::function<void()>& callback) { m_onMonthChanged = callback; }
    // For the day that the user picks, by row and column.
    void SetOnDateChanged(const boost::function<void(int, int)>& callback) { m_onDateChanged = callback; }

    void OnMonthChanged() override;
    void OnDaySelected(int row, int column) override { CallCopy(m_onDateChanged, row, column); }

private:
    void __GotoMonth(int step);
    void __StyleCells();
    void __StyleCell(ZQ::UI::IUIObject* cell, int day, int year, int month);
    void __MarkSelectedDay();

    UI::CCalendarViewWrapper& m_view;
    int m_day;
    boost::function<void()> m_onMonthChanged;
    boost::function<void(int, int)> m_onDateChanged;
};

} // namespace Varnu::PluginNS
