#include "DllUIWrapper/form/CalendarCommonBehavior.h"

#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/helper/TimeHelper.h"

namespace Varnu::PluginNS {

namespace {

enum CellState : int { Ordinary = 1, Selected = 4 };

int OrNow(int day) {
    return day == -1 ? TimeHelper::Now() : day;
}

} // namespace

CCalendarCommonBehavior::CCalendarCommonBehavior(UI::CCalendarViewWrapper& view, int day)
    : m_view(view)
    , m_day(OrNow(day)) {
    m_view.SetCalendarEvent(this);
    __StyleCells();
}

void CCalendarCommonBehavior::SetCalendarDay(int day, bool showMonth) {
    m_day = OrNow(day);
    if (showMonth)
        SetCalendarMonth(TimeHelper::GetYear(m_day), TimeHelper::GetMonth(m_day));
    __StyleCells();
}

void CCalendarCommonBehavior::SetCalendarMonth(int year, int month) {
    int shownYear = 0, shownMonth = 0;
    m_view.GetMonth(shownYear, shownMonth);
    if (m_day > 0 && (year != shownYear || month != shownMonth))
        m_view.SetMonth(year, month);
}

void CCalendarCommonBehavior::__GotoMonth(int step) {
    int year = 0, month = 0;
    m_view.GetMonth(year, month);
    const int months = year * 12 + (month - 1) + step;
    m_view.SetMonth(months / 12, months % 12 + 1);
}

void CCalendarCommonBehavior::OnMonthChanged() {
    __StyleCells();
    if (ZQ::UI::IUIObject* grid = m_view.GetControl())
        grid->Relayout();
    CallCopy(m_onMonthChanged);
}

void CCalendarCommonBehavior::__StyleCells() {
    if (m_day <= 0)
        return;
    int year = 0, month = 0;
    m_view.GetMonth(year, month);
    for (int row = 0; row < m_view.Rows; ++row)
        for (int column = 0; column < m_view.Columns; ++column)
            if (ZQ::UI::IUIObject* cell = m_view.GetCellView(row, column))
                __StyleCell(cell, m_view.GetDay(row, column), year, month);
    __MarkSelectedDay();
}

void CCalendarCommonBehavior::__StyleCell(ZQ::UI::IUIObject* cell, int day, int year, int month) {
    cell->SetSelected(false);
    cell->SetState(Ordinary);

    const bool today = TimeHelper::FetchDate(day) == TimeHelper::FetchDate(TimeHelper::Now());
    const bool inMonth = TimeHelper::GetYear(day) == year && TimeHelper::GetMonth(day) == month;
    UI::CTextView number;
    number.Attach(cell->FindChild("text"));
    number.ChangeTextColor(today ? "white" : inMonth ? "black_white_status" : "gray5");
}

void CCalendarCommonBehavior::__MarkSelectedDay() {
    const int selected = TimeHelper::FetchDate(m_day);
    const int offset = selected - TimeHelper::FetchDate(m_view.GetDay(0, 0));
    if (offset < 0 || offset >= m_view.Rows * m_view.Columns)
        return;
    const int row = offset / m_view.Columns, column = TimeHelper::DateToDayOfWeek(selected, false);
    if (ZQ::UI::IUIObject* cell = m_view.GetCellView(row, column))
        cell->SetState(Selected);
}

} // namespace Varnu::PluginNS
