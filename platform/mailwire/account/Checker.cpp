/*
 * Runs at most one watch for new mail at a time. A watch gets the callback that is set when it
 * starts, so a later SetCallback counts from the next start.
 */
#include "platform/mailwire/account/Checker.h"

#include "platform/mailwire/account/sync/NewMailWatch.h"

#include <utility>

namespace Mailwire {

void Checker::SetCallback(IEMailCheckCallback* callback) {
    const CMiniComPointerT<IEMailCheckCallback> held = callback;
    const std::lock_guard lock(m_mutex);
    m_callback = held;
}

void Checker::Start() {
    const std::lock_guard lock(m_mutex);
    if (m_watch || !m_callback)
        return;
    m_watch = std::make_shared<NewMailWatch>(m_account, m_callback.Get());
    m_watch->Start();
}

void Checker::Stop() {
    std::shared_ptr<NewMailWatch> watch;
    {
        const std::lock_guard lock(m_mutex);
        watch = std::exchange(m_watch, nullptr);
    }
    // Outside the lock, so other calls needn't wait for it.
    if (watch)
        watch->Stop();
}

} // namespace Mailwire
