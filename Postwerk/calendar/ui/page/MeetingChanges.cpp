/*
 * Gathers the ids of changed meetings and hands them to a callback in one go. Both the timer and
 * the showing of the main view end in __Tell, which keeps the ids while another view is in front.
 */
#include "Postwerk/calendar/ui/page/MeetingChanges.h"

#include "Postwerk/context/EMailContext.h"
#include "Postwerk/main/MainUISwitchMonitor.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <chrono>

namespace Varnu::PluginNS {

namespace {

constexpr int kGathering = 200; // milliseconds

} // namespace

CMeetingChanges::CMeetingChanges(const callback_t& callback) : m_callback(callback), m_gathering(kGathering) {
    m_timer.SetCallback([this] { __Tell(); });
    m_shown = G::GlobalNotificationManager()->onMainViewShown.Add([this] { __Tell(); });
}

void CMeetingChanges::Follow(const boost::shared_ptr<CEMailContext>& context) {
    m_ids.clear();
    m_changed = {};
    if (const auto hub = context ? context->UINotifyManager() : nullptr)
        m_changed = hub->onMeetingInfoChanged.Add([this](const auto& change) { __Gather(*change); });
}

void CMeetingChanges::__Gather(const DbStringChangeInfo_t& change) {
    // Only the first change starts the timer, so this test must come before the ids are added.
    if (m_ids.empty())
        m_timer.StartDelayPost(m_gathering);
    for (const auto* ids : {&change.deleteSet, &change.updateSet, &change.createSet})
        m_ids.insert(ids->begin(), ids->end());
}

void CMeetingChanges::__Tell() {
    if (m_ids.empty() || UI::CMainUISwitchMonitor::GetShowingType() != UI::view_calendar)
        return;
    using namespace std::chrono;
    const auto begin = steady_clock::now();
    // m_ids is empty before the callback runs, so changes that come during it count for the next
    // round.
    m_callback(std::exchange(m_ids, {}));
    // The person's clicks need most of the time, however full the calendar is.
    const auto taken = duration_cast<milliseconds>(steady_clock::now() - begin).count();
    // 20 ms of work leave the wait at 200, 300 ms make it 1200, and 2000 ms stop at 5000.
    m_gathering = int(std::clamp<std::int64_t>(4 * taken, kGathering, 5000));
}

} // namespace Varnu::PluginNS
