#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/form/CalendarCommonBehavior.h"
#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/NotifyItem.h"

namespace Varnu::PluginNS {

// What the two month grids of the calendar page share: today stands out and the neighbouring months recede; a
// click chooses a day in both, a right click offers a new entry on it, and a double click begins a meeting.
// UI thread.
class CCalendarPageGrid {
public:
    using cell_callback_t = boost::function<void(int row, int column, bool leftClick)>;

    explicit CCalendarPageGrid(const CBaseContextObject& owner) : m_owner(owner) {}
    ~CCalendarPageGrid() { m_view.SetCalendarEvent(nullptr); }

    void Attach(ZQ::UI::IUIObject* grid);
    UI::CCalendarViewWrapper& View() { return m_view; }
    CCalendarCommonBehavior& Behavior() { return *m_behavior.Get(); }

    void SetOnMonthChanged(const boost::function<void()>& callback) { m_onMonthChanged = callback; }
    void SetBeforeChoosing(const cell_callback_t& callback) { m_beforeChoosing = callback; }
    // At midnight the choice goes from one today to the next.
    void SetOnDayFollowed(const boost::function<void()>& callback) { m_onDayFollowed = callback; }
    void SelectDay(int time, bool showMonth);

private:
    void __FollowDay();
    void __Choose(int row, int column, bool leftClick);
    void __MarkDays();

    const CBaseContextObject& m_owner;
    UI::CCalendarViewWrapper m_view;
    UI::CButton m_cells[UI::CCalendarViewWrapper::Rows][UI::CCalendarViewWrapper::Columns];
    CMiniComPointerT<CCalendarCommonBehavior> m_behavior;
    boost::function<void()> m_onMonthChanged, m_onDayFollowed;
    cell_callback_t m_beforeChoosing;
    UI::CTypedNotifyWrapper m_nextDay;
    int m_today = 0; // when the days were marked
};

} // namespace Varnu::PluginNS
