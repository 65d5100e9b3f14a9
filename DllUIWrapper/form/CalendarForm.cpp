#include "DllUIWrapper/form/CalendarForm.h"

#include "DllUIWrapper/form/FormScreenUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"

namespace Varnu::PluginNS {

CCalendarForm::CCalendarForm(const boost::function<void(int, int)>& callback)
    : CPopupBaseForm("calendar/calendar_popup_form.xml")
    , m_callback(callback) {}

void CCalendarForm::BuildUI() {
    CPopupBaseForm::BuildUI();
    m_calendar.Attach(FindControl("calendar"));
    m_behavior = new CCalendarCommonBehavior(m_calendar, -1);
    m_behavior->SetCalendarDay(m_day, true);
    m_behavior->SetOnMonthChanged([this] { OnMonthChanged(); });
    m_behavior->SetOnDateChanged([this](int row, int column) { OnDaySelected(row, column); });

    m_month.Attach(FindControl("month"));
    m_previous.Attach(FindControl("previous"), [this] { m_behavior->GotoPreviousMonth(); });
    m_next.Attach(FindControl("next"), [this] { m_behavior->GotoNextMonth(); });
    OnMonthChanged();
}

void CCalendarForm::KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) {
    handled = true;
    switch (info.key) {
    case ZQ::Types::KeyLeft:
        return __Step(-1);
    case ZQ::Types::KeyRight:
        return __Step(1);
    case ZQ::Types::KeyUp:
        return __Step(-m_calendar.Columns);
    case ZQ::Types::KeyDown:
        return __Step(m_calendar.Columns);
    case ZQ::Types::KeyReturn:
        return __PickSelected();
    case ZQ::Types::KeyEscape:
        return Close();
    default:
        handled = false;
    }
}

void CCalendarForm::__Step(int days) {
    constexpr int kHour = 3600;
    const int day = m_behavior->GetSelectedDay();
    const int noon =
        day - TimeHelper::FetchTime(day) + 12 * kHour; // days of 23 and 25 hours don't matter there
    m_behavior->SetCalendarDay(noon + days * 24 * kHour, true);
}

void CCalendarForm::__PickSelected() {
    const int day = m_behavior->GetSelectedDay();
    m_behavior->SetCalendarDay(day, true);
    const int cell = TimeHelper::FetchDate(day) - TimeHelper::FetchDate(m_calendar.GetDay(0, 0));
    OnDaySelected(cell / m_calendar.Columns, cell % m_calendar.Columns);
}

void CCalendarForm::OnMonthChanged() {
    const int inMonth = m_calendar.GetDay(1, 0); // the second week always is
    m_month.SetText(TimeHelper::TimeToOutlookTime(inMonth, time_month));
}

void CCalendarForm::OnDaySelected(int row, int column) {
    CallCopy(m_callback, m_calendar.GetDay(row, column), 0);
    Close();
}

void ICalendarFormAction::Popup(int x, int y, const boost::function<void(int, int)>& callback, int day) {
    auto* form = new CCalendarForm(callback); // frees itself
    form->SetCalendarDay(day);
    form->BuildUI();
    form->MoveTo(x, y);
    UI::CFormScreenUtils::LimitInWorkSpace(form);
    form->Show(); // with the keyboard
}

void ICalendarFormAction::Popup(UI::CBaseControl* anchor, const boost::function<void(int, int)>& callback,
                                int day) {
    const ZQ::Types::ZQRect rect = anchor->GetScreenRect();
    // The layout moves the picker down by the same 20, to right below the anchor.
    Popup(rect.x, rect.y + rect.height - 20, callback, day);
}

} // namespace Varnu::PluginNS
