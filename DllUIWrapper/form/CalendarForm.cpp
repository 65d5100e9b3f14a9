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
    form->ShowNoActive();
}

void ICalendarFormAction::Popup(UI::CBaseControl* anchor, const boost::function<void(int, int)>& callback,
                                int day) {
    const ZQ::Types::ZQRect rect = anchor->GetScreenRect();
    // The layout moves the picker down by the same 20, to right below the anchor.
    Popup(rect.x, rect.y + rect.height - 20, callback, day);
}

} // namespace Varnu::PluginNS
