/*
 * Runs queued writes one at a time: Add starts the chain, and each outcome calls GoOn for the
 * next.
 */
#include "Postwerk/email/sync/folder/WritesInTurn.h"

namespace Varnu::PluginNS {

void CWritesInTurn::Add(write_t write) {
    {
        const std::lock_guard lock(m_mutex);
        m_waiting.push_back(std::move(write));
        if (std::exchange(m_isWriting, true))
            return;
    }
    GoOn();
}

void CWritesInTurn::Clear() {
    const std::lock_guard lock(m_mutex);
    m_waiting.clear();
}

void CWritesInTurn::GoOn() {
    write_t next;
    {
        const std::lock_guard lock(m_mutex);
        m_isWriting = !m_waiting.empty();
        if (!m_isWriting)
            return;
        next = std::move(m_waiting.front());
        m_waiting.pop_front();
    }
    // This runs without the lock, since a write that tells its outcome at once comes back into
    // GoOn, which locks the same mutex.
    next(COutcome::For([self = shared_from_this()](bool isWritten) {
        if (!isWritten)
            self->m_onFailure();
        self->GoOn();
    }));
}

} // namespace Varnu::PluginNS
