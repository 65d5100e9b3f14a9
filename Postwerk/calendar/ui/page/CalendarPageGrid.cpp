/*
 * One grid of day cells is wired up and coloured here for whoever owns it. Each click goes through
 * __Choose, which first lets the owner react and then fires onDateSelected with row and column.
 * __MarkDays sets the look of all cells and notes in m_today which day it took for today; it runs
 * after a change of month, after SelectDay and on a new day. Attach must come before SelectDay and
 * Behavior, as it creates the behavior they use.
 */
#include "Postwerk/calendar/ui/page/CalendarPageGrid.h"

#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/calendar/ui/page/CalendarMenuUtils.h"
#include "Postwerk/calendar/ui/page/CalendarUINotificationManager.h"
#include "Postwerk/email/ui/editor/EMailEditorAction.h"

namespace Varnu::PluginNS {
namespace {

// As the styles know them.
enum DayState : int { kInMonth = 1, kOutside, kToday };

} // namespace

void CCalendarPageGrid::Attach(ZQ::UI::IUIObject* grid) {
    m_view.Attach(grid);
    for (int row = 0; row < m_view.Rows; ++row)
        for (int column = 0; column < m_view.Columns; ++column) {
            UI::CButton& cell = m_cells[row][column];
            cell.Attach(m_view.GetCellView(row, column), [=, this] { __Choose(row, column, true); });
            cell.SetRClick([=, this] {
                // The day is chosen before its menu appears. The context is asked for at the
                // click, so the menu serves the owner's current account.
                __Choose(row, column, false);
                CCalendarMenuUtils::PopupForDay(m_owner.GetContext(), m_view.GetDay(row, column));
            });
            cell.SetOnDbClick([=, this] {
                IEMailEditorAction::CreateNewCalendar(m_owner.GetContext(), m_view.GetDay(row, column));
            });
        }
    m_behavior = new CCalendarCommonBehavior(m_view, TimeHelper::Now());
    m_behavior->SetOnMonthChanged([this] {
        // The cells are marked before the owner hears of the new month.
        __MarkDays();
        CallCopy(m_onMonthChanged);
    });
    m_nextDay = G::CalendarUINotificationManager()->onNextDay.Add([this] { __FollowDay(); });
}

void CCalendarPageGrid::SelectDay(int time, bool showMonth) {
    m_behavior->SetCalendarDay(time, showMonth);
    __MarkDays();
}

// Who has left it on today would be offered yesterday in the morning.
void CCalendarPageGrid::__FollowDay() {
    const int chosen = m_behavior->GetSelectedDay();
    // This must be settled before SelectDay, which renews m_today through __MarkDays. If the 14th
    // was today and chosen, the choice moves to the 15th; if the 10th was chosen, it stays there.
    const bool wasToday = TimeHelper::FetchDate(chosen) == m_today;
    SelectDay(wasToday ? TimeHelper::Now() : chosen, false); // which colours the numbers, too
    if (wasToday)
        CallCopy(m_onDayFollowed);
}

void CCalendarPageGrid::__Choose(int row, int column, bool leftClick) {
    CallCopy(m_beforeChoosing, row, column, leftClick);
    G::CalendarUINotificationManager()->onDateSelected.Fire(row, column);
}

void CCalendarPageGrid::__MarkDays() {
    int year = 0, month = 0;
    m_view.GetMonth(year, month);
    m_today = TimeHelper::FetchDate(TimeHelper::Now());
    for (int row = 0; row < m_view.Rows; ++row)
        for (int column = 0; column < m_view.Columns; ++column) {
            const UI::CButton& cell = m_cells[row][column];
            const int day = m_view.GetDay(row, column);
            // Today is tested first, so it stands out even among the days of a neighbouring month.
            const DayState state = TimeHelper::FetchDate(day) == m_today ? kToday
                                   : TimeHelper::GetMonth(day) == month  ? kInMonth
                                                                         : kOutside;
            for (const char* name : {"day_ground", "day_state"})
                if (ZQ::UI::IUIObject* const part = cell.FindControl(name))
                    part->SetState(state);

            UI::CPanelView number, numberOfToday;
            number.Attach(cell.FindControl("text"));
            numberOfToday.Attach(cell.FindControl("today"));
            // Today's number has a control of its own, which takes over the text; just one of the
            // two is visible.
            numberOfToday.SetText(number.GetText());
            number.SetVisible(state != kToday);
            numberOfToday.SetVisible(state == kToday);
        }
}

} // namespace Varnu::PluginNS
