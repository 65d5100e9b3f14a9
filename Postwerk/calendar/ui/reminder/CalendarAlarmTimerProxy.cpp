#include "Postwerk/calendar/ui/reminder/CalendarAlarmTimerProxy.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/ui/reminder/SingleReminderForm.h"
#include "Postwerk/context/ContextManager.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {

using namespace PluginNS;

namespace {

constexpr int kFirstCheck = 7000;
// The seconds around a check in which a start counts as now. Those of two checks overlap.
constexpr int kBefore = 30, kAfter = 33;

} // namespace

boost::shared_ptr<ICalendarAlarmTimerProxy> ICalendarAlarmTimerProxy::CreateNew() {
    const auto timer = boost::make_shared<CCalendarAlarmTimerProxy>();
    timer->Register();
    return timer;
}

void CCalendarAlarmTimerProxy::Register() {
    m_accountsChanged = G::GlobalNotificationManager()->onContextListChanged.Add(
        [this] { m_accounts = G::ContextManager()->GetList(); });
    m_timer.SetCallback([this] { __CheckRemindItem(); });
    m_timer.StartDelayPost(kFirstCheck);
}

// A calendar that can't be read must neither silence the others nor stop the clock.
void CCalendarAlarmTimerProxy::__CheckRemindItem() {
    const int now = TimeHelper::Now();
    std::set<key_t> due;
    for (const auto& context : m_accounts)
        GuardedCall([&] { __FindDue(context, now, due); });
    m_lastDue = due;

    std::erase_if(m_windows, [](const auto& entry) { return entry.second.expired(); });
    for (const key_t& key : due)
        GuardedCall([&] { __Remind(key); });
    m_timer.StartDelayPost(Reminders::kMinute);
}

void CCalendarAlarmTimerProxy::__FindDue(const boost::shared_ptr<CEMailContext>& context, int now,
                                         std::set<key_t>& due) const {
    const auto manager = CMeetingManager::Of(context);
    if (!manager)
        return;
    for (const auto& meeting : manager->GetAllAlertList(now)) {
        const key_t key(context->GetContextId(), meeting->GetMeetingId());
        if (m_lastDue.contains(key))
            continue;
        const bool hasCome = meeting->GetAlertTime() > now - 60;
        const bool wasMissed = meeting->NeedRemind() && now < meeting->GetStartTime();
        if (hasCome || wasMissed)
            manager->UpdateMeetingFlag(key.second, EMailNS::meeting_flag_reminded);
        if (hasCome || wasMissed || Reminders::StartsWithin(*meeting, now - kBefore, now + kAfter))
            due.insert(key);
    }
}

void CCalendarAlarmTimerProxy::__Remind(const key_t& key) {
    auto& window = m_windows[key];
    if (const auto open = window.lock())
        open->ShowNoActive();
    else if (const auto context = G::ContextManager()->GetContext(key.first))
        window = CSingleReminderForm::ShowForm(context, key.second);
}

} // namespace Varnu::UI
