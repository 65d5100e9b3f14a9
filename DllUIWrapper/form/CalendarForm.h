#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/form/CalendarCommonBehavior.h"
#include "DllUIWrapper/form/PopupBaseForm.h"

namespace Varnu::PluginNS {

// The pop-up date picker; ICalendarFormAction opens it.
class CCalendarForm : public UI::CPopupBaseForm {
public:
    explicit CCalendarForm(const boost::function<void(int, int)>& callback);

    void SetCalendarDay(int day) { m_day = day; }
    void BuildUI() override;
    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override;

    virtual void OnMonthChanged();
    virtual void OnDaySelected(int row, int column);

private:
    void __Step(int days);
    void __PickSelected();

    boost::function<void(int, int)> m_callback;
    UI::CCalendarViewWrapper m_calendar;
    UI::CTextView m_month;
    UI::CButton m_previous, m_next;
    int m_day = -1;
    CMiniComPointerT<CCalendarCommonBehavior> m_behavior;
};

// Lets the user pick a day. The callback gets the day's beginning and 0, once, and not at all when the user
// clicks elsewhere or presses Escape. `day` is shown as selected, -1 is today.
class ICalendarFormAction {
public:
    static void Popup(int x, int y, const boost::function<void(int, int)>& callback, int day);
    static void Popup(UI::CBaseControl* anchor, const boost::function<void(int, int)>& callback, int day);
};

} // namespace Varnu::PluginNS
