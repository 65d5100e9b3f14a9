#pragma once

#include "DllUIWrapper/controls/BaseControl.h"
#include "platform/viewkit/Lists.h"

namespace Varnu::UI {

// A month grid of 6 weeks, Sunday first.
class CCalendarViewWrapper : public CActionControlT<CCalendarViewWrapper, ZQ::UI::ICalendarViewAction> {
public:
    static constexpr int Rows = 6, Columns = 7;

    CCalendarViewWrapper() : CActionControlT("ICalendarViewAction") {}

    void SetMonth(int year, int month) { m_action(&Action::SetMonth, year, month); }
    bool GetMonth(int& year, int& month) const {
        m_action(&Action::GetMonth, &year, &month);
        return true;
    }
    ZQ::UI::IUIObject* GetCellView(int row, int column) const {
        return m_action(&Action::GetCellView, row, column);
    }
    ZQ::UI::IUIObject* GetHeaderColumnView(int column) const {
        return m_action(&Action::GetHeaderColumnView, column);
    }
    // The local midnight that begins the cell's day.
    int GetDay(int row, int column) const;

    void SetCallback(ZQ::UI::IBuildUIViewCallback* callback) { m_action(&Action::SetCallback, callback); }
    void SetCalendarEvent(ZQ::UI::ICalendarActionEvent* event) { m_action(&Action::SetCalendarEvent, event); }
    void ShowHeader(bool show) { m_action(&Action::ShowHeader, show); }
};

} // namespace Varnu::UI
