/*
 * Joins the small month on the left of the calendar page with the month view on the right. The
 * first PrepareData makes both, lets the right one follow the left one's month and goes to today.
 * From then on the notices of the hub arrive here and become calls to the two views, so neither
 * calls the other for a month, a date or today. A new context clears m_prepared: the next
 * PrepareData goes to today again, with the same two views.
 */
#include "Postwerk/calendar/ui/page/CalendarUIView.h"

#include "DllUIWrapper/controls/SimpleControls.h"
#include "Postwerk/calendar/ui/page/CalendarMonthView.h"
#include "Postwerk/calendar/ui/page/CalendarUINotificationManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {
namespace {

class CCalendarUIView : public ICalendarUIViewAction {
public:
    void Init(ZQ::UI::INativeWindow& window) {
        m_leftPanel.Attach(window.FindControl("calendar_left"));
        m_rightPanel.Attach(window.FindControl("calendar_right"));
    }

    void PrepareData() override {
        if (m_prepared || !m_leftPanel.GetControl())
            return;
        if (!m_left)
            __MakeMonths();
        // Needed even if the left already shows today's month, as then no change of month need
        // come to make the right one follow.
        __FollowMonth();
        __BackToToday(); // another month loads itself
        m_prepared = true;
    }

private:
    // Their several hundred controls would hold up the start.
    void __MakeMonths() {
        m_left = ICalendarViewLeftAction::CreateNew(m_leftPanel.GetControl());
        m_month = ICalendarMonthViewAction::CreateNew(m_rightPanel.GetControl());
        m_month->BindLeftView(m_left);
        // The context may have been set before the months existed, when there was nobody to pass
        // it to.
        _OnContextChanged();

        const auto hub = G::CalendarUINotificationManager();
        m_monthChanged = hub->onMonthChanged.Add([this] { __FollowMonth(); });
        m_dateSelected = hub->onDateSelected.Add([this](int row, int column) {
            m_left->SelectDateCell(row, column);
            m_month->SelectDateCell(row, column);
        });
        m_backToToday = hub->onBackToToday.Add([this] { __BackToToday(); });
        m_switchMonth = hub->onSwitchMonth.Add(
            [this](bool next) { next ? m_left->GotoNextMonth() : m_left->GotoPreviousMonth(); });
    }

    void _OnContextChanged() override {
        m_prepared = false;
        if (!m_left)
            return;
        m_left->SetContext(GetContext());
        m_month->SetContext(GetContext());
    }

    void __FollowMonth() {
        int year = 0, month = 0;
        m_left->GetCurrentMonth(year, month);
        m_month->SetMonth(year, month);
    }

    void __BackToToday() {
        m_left->BackToToday();
        m_month->BackToToday();
    }

    boost::shared_ptr<ICalendarViewLeftAction> m_left;
    boost::shared_ptr<ICalendarMonthViewAction> m_month;
    UI::CPanelView m_leftPanel, m_rightPanel;
    bool m_prepared = false;
    // Declared last, so they are destroyed before the months that their callbacks use.
    UI::CTypedNotifyWrapper m_monthChanged, m_dateSelected, m_backToToday, m_switchMonth;
};

} // namespace

boost::shared_ptr<ICalendarUIViewAction> ICalendarUIViewAction::CreateNew(ZQ::UI::INativeWindow* mainWindow) {
    const auto view = boost::make_shared<CCalendarUIView>();
    if (mainWindow)
        view->Init(*mainWindow);
    return view;
}

} // namespace Varnu::PluginNS
