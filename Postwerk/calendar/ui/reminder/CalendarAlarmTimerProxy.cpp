#include "Postwerk/calendar/ui/reminder/CalendarAlarmTimerProxy.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/ui/reminder/CalendarAlarmForm.h"
#include "Postwerk/calendar/ui/reminder/SingleReminderForm.h"
#include "Postwerk/context/ContextManager.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {

using namespace PluginNS;

namespace {

constexpr int kFirstCheck = 7000;
constexpr int kLongPause = 120; // in seconds: the computer was asleep, or its clock was set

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
    if (m_lastCheck && (*m_lastCheck >= now || *m_lastCheck < now - kLongPause))
        m_lastCheck.reset();
    std::erase_if(m_windows, [](const auto& entry) { return entry.second.expired(); });
    for (const auto& context : m_accounts)
        GuardedCall([&] { __RemindOf(context, now); });
    m_lastCheck = now;
    m_timer.StartDelayPost(Reminders::kMinute);
}

void CCalendarAlarmTimerProxy::__RemindOf(const boost::shared_ptr<CEMailContext>& context, int now) {
    const auto manager = CMeetingManager::Of(context);
    if (!manager)
        return;
    meeting_list_t reminding;
    for (const auto& meeting : manager->GetAllAlertList(now)) {
        const std::string id = meeting->GetMeetingId();
        const auto due = ReminderTimes::Due(meeting->GetReminder(), meeting->GetStarts(), m_lastCheck, now);
        // What was written of the last one may still be on its way.
        if (!due || std::exchange(m_shown[{context->GetContextId(), id}], due->time) == due->time)
            continue;
        if (const auto other = __FindRemindedElsewhere(context, *meeting, due->time)) {
            // Asked again in a minute, as that one may be called off or thrown away before anybody has seen
            // it.
            m_shown.erase({context->GetContextId(), id});
            if (const int time = other->GetAlertTime(); time == 0 || time > due->time) // it was answered
                manager->UpdateMeetingTime({id}, time);
            continue;
        }
        if (!due->isStart) {
            if (due->time != meeting->GetAlertTime())
                manager->UpdateMeetingTime({id}, due->time);
            manager->UpdateMeetingFlag(id, EMailNS::meeting_flag_reminded);
        }
        reminding.push_back(meeting);
    }
    std::ranges::stable_partition(reminding, std::not_fn(Reminders::IsAgreedTo)); // the last is on top
    for (const auto& meeting : reminding)
        GuardedCall([&] { __Remind(meeting); });
}

// What has come to several accounts reminds once at a time, in whichever has it first. Another guest can send
// one of them other words, or another time, under its id, or the same and then cancel it.
meeting_info_ptr
CCalendarAlarmTimerProxy::__FindRemindedElsewhere(const boost::shared_ptr<CEMailContext>& context,
                                                  CEMailMeetingInfo& meeting, int time) const {
    const auto facts = [](CEMailMeetingInfo& of) {
        const int start = Reminders::DisplayStart(of);
        return std::tuple(start, of.GetOrganizer(), of.GetInviter(), of.GetSubjectOf(start),
                          of.GetAddressOf(start), of.GetReminder().lead);
    };
    meeting_info_ptr found;
    for (const auto& other : m_accounts) {
        const auto shown = m_shown.find({other->GetContextId(), meeting.GetMeetingId()});
        if (!found && other != context && shown != m_shown.end() && shown->second == time)
            GuardedCall([&] {
                const auto manager = CMeetingManager::Of(other);
                const auto same = manager ? manager->GetMeeting(meeting.GetMeetingId()) : nullptr;
                const auto own = same ? same->GetOwnMember() : nullptr;
                const bool isDeclined = own && own->GetResponseType() == ical_response_declined;
                if (same && (isDeclined || !same->IsDeleted()) && facts(*same) == facts(meeting))
                    found = same;
            });
    }
    return found;
}

// Anybody can invite the person to a hundred meetings at once. Those share the list's window, and leave room
// for one of what the person has agreed to.
void CCalendarAlarmTimerProxy::__Remind(const meeting_info_ptr& meeting) {
    const std::ptrdiff_t mostWindows = Reminders::IsAgreedTo(meeting) ? 16 : 8;
    const auto open =
        std::ranges::count_if(m_windows, [](const auto& entry) { return !entry.second.expired(); });
    const key_t key{meeting->GetContext()->GetContextId(), meeting->GetMeetingId()};
    const auto context = G::ContextManager()->GetContext(key.first);
    if (const auto window = m_windows[key].lock())
        window->ShowNoActive();
    else if (context && open >= mostWindows)
        ICalendarAlarmFormAction::ShowForm(context, false);
    else if (context)
        m_windows[key] = CSingleReminderForm::ShowForm(context, key.second);
}

} // namespace Varnu::UI
