/*
 * The calendar is tied into the main window here: its button opens the page, and a label shows the
 * day of the month. __FollowDay runs over and over on a timer and tells the rest of the calendar
 * through the notification hubs when the day or the time zone changes. InitUI has to come before
 * SetContext, which passes the account on only once there is a view.
 */
#include "Postwerk/calendar/ui/page/CalendarPlugin.h"

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "Postwerk/calendar/ui/page/CalendarUINotificationManager.h"
#include "Postwerk/calendar/ui/page/CalendarUIView.h"
#include "Postwerk/calendar/ui/page/CalendarWeekTaskLayout.h"
#include "Postwerk/main/MainUISwitchMonitor.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {
namespace {

class CCalendarPluginImpl : public ICalendarPlugin {
public:
    int Init() override {
        TestCCalendarWeekTaskLayout();
        return 0;
    }

    void InitUI(ZQ::UI::INativeWindow* mainWindow) override {
        m_button.Attach(mainWindow->FindControl("btn_calendar"), [this] { __Show(); });
        m_day.Attach(mainWindow->FindControl("month_date"));
        // The label must be attached by now, because __FollowDay compares the day with its text.
        // The view is created afterwards, so it misses the notices of this first run.
        __FollowDay();
        m_view = ICalendarUIViewAction::CreateNew(mainWindow);
    }

    void SetContext(const boost::shared_ptr<CEMailContext>& context) override {
        if (m_view)
            m_view->SetContext(context);
    }

private:
    void __FollowDay() {
        constexpr int kInterval = 20'000; // a timer until midnight would stand still while the machine sleeps
        const std::wstring today = TimeHelper::TimeToFormatedTime(TimeHelper::Now(), "%d");
        // The label itself serves as the memory of the last day seen, so onNextDay fires once for
        // a change and not at each tick.
        if (today != m_day.GetText()) {
            m_day.SetText(today);
            G::CalendarUINotificationManager()->onNextDay.Fire();
        }
        // After a journey all stands at another time, and perhaps on another day.
        if (std::string zone = TimeHelper::GetTimeZone(); zone != m_zone) {
            // The new zone is stored before anyone is told, so the next tick finds nothing to do.
            // As m_zone begins empty, the first run normally passes through here as well.
            m_zone = std::move(zone);
            G::CalendarUINotificationManager()->onMonthChanged.Fire();
            G::CalendarUINotificationManager()->onBackToToday.Fire();
            G::GlobalNotificationManager()->onZoneChanged.Fire();
        }
        m_dayWatch.SetDelay(kInterval);
        // Each run orders the next one.
        m_dayWatch.Restart([this] { __FollowDay(); });
    }

    void __Show() {
        const auto hub = G::GlobalNotificationManager();
        hub->onCaptionChanged.Fire(LangUtils::GetMText("Calendar_menu"));
        UI::CMainUISwitchMonitor::Show(UI::view_calendar);
        hub->onEmailFolderSwitch.Fire(0, 0);
        // The page is prepared last, after the window has switched to it.
        m_view->PrepareData();
    }

    boost::shared_ptr<ICalendarUIViewAction> m_view;
    UI::CButton m_button;
    UI::CTextView m_day;
    std::string m_zone;
    CDelayPostProxy m_dayWatch;
};

} // namespace
} // namespace Varnu::PluginNS

boost::shared_ptr<ICalendarPlugin> ICalendarPlugin::CreateNew() {
    return boost::make_shared<Varnu::PluginNS::CCalendarPluginImpl>();
}
