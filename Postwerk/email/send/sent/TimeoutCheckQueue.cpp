/*
 * Keeps actions by key with a deadline and runs one delayed post for all of them. Add starts the
 * post, __Check renews it while entries remain, and Ack or __Check stops it with the last one.
 * Entries leave the map before their callbacks run.
 */
#include "Postwerk/email/send/sent/TimeoutCheckQueue.h"

#include "DllUIWrapper/helper/SingletonSupport.h"
#include "DllUIWrapper/helper/TimeHelper.h"

#include <algorithm>
#include <vector>

namespace Varnu::Queue {

constexpr int kTickMilliseconds = 2000;

void CTimeoutCheckQueue::Add(const std::string& key, int timeoutSeconds,
                             const boost::shared_ptr<ITimeoutCheckAction>& action) {
    if (m_entries.contains(key))
        return;
    action->DoAction();
    // Added at tick 100 with a timeout of 5, an action is due at 105 and runs out at the first
    // check from then on.
    m_entries[key] = {action, timeoutSeconds, TimeHelper::TickCount() + timeoutSeconds};
    if (m_tick)
        return;
    m_tick = CAppDelayPostProxy::CreateOne();
    m_tick->SetCallback([this] { __Check(); });
    m_tick->StartDelayPost(kTickMilliseconds);
}

void CTimeoutCheckQueue::Ack(const std::string& key, bool ok) {
    if (const auto entry = m_entries.extract(key))
        entry.mapped().action->OnAck(ok);
    if (m_entries.empty())
        Stop();
}

void CTimeoutCheckQueue::Stop() {
    if (const auto tick = std::exchange(m_tick, nullptr))
        tick->StopDelayPost();
}

void CTimeoutCheckQueue::__Check() {
    const auto now = TimeHelper::TickCount();
    std::vector<boost::shared_ptr<ITimeoutCheckAction>> due;
    for (auto& [key, entry] : m_entries) {
        // With a timeout of 60 and a deadline of 1060, a clock set back to 500 gives 560 instead
        // of a far longer wait.
        entry.deadline = std::min(entry.deadline, now + entry.timeout); // the clock may have been set back
        if (entry.deadline <= now)
            due.push_back(entry.action);
    }
    std::erase_if(m_entries, [now](const auto& entry) { return entry.second.deadline <= now; });
    if (m_entries.empty())
        Stop();
    else
        m_tick->StartDelayPost(kTickMilliseconds);
    // Called last, so that an action may add its key again or change the map without upsetting the
    // loop above.
    for (const auto& action : due)
        action->OnTimeout();
}

} // namespace Varnu::Queue

Varnu::Queue::CTimeoutCheckQueue* G::TimeoutCheckQueue() {
    return CSingletonSupportT<Varnu::Queue::CTimeoutCheckQueue>::GetInstance();
}
