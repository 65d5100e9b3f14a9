/*
 * Runs posted jobs one at a time on a single thread, taken from a map sorted by due time. Post
 * fills the map and starts the thread when there is none; Stop makes Run empty the map without
 * running the jobs, then run the last one and end.
 */
#include "platform/mailwire/account/Worker.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "platform/mailwire/account/Threads.h"

#include <algorithm>
#include <utility>

namespace Mailwire {

void Worker::Post(Job job, Clock::time_point due) {
    const std::lock_guard lock(m_mutex);
    // No due time means now. Equal times keep their order of insertion in a multimap.
    m_jobs.emplace(std::max(due, Clock::now()), std::move(job));
    m_changed.notify_one();
    if (m_hasThread)
        return;
    StartThread([self = shared_from_this()] { self->Run(); },
                [weak = weak_from_this()] {
                    if (const auto self = weak.lock())
                        self->Stop();
                });
    m_hasThread = true;
}

void Worker::Stop(Job last) {
    const std::lock_guard lock(m_mutex);
    // Without a thread, or on a second Stop, `last` is dropped.
    if (m_hasThread && !m_stopped)
        m_last = std::move(last);
    m_stopped = true;
    m_changed.notify_one();
}

bool Worker::IsStopped() const {
    const std::lock_guard lock(m_mutex);
    return m_stopped;
}

void Worker::Run() {
    std::unique_lock lock(m_mutex);
    while (!m_stopped || !m_jobs.empty() || m_last) {
        const auto next = m_jobs.begin();
        if (next != m_jobs.end() && (m_stopped || next->first <= Clock::now())) {
            Job job = std::move(next->second);
            m_jobs.erase(next);
            RunUnlocked(lock, std::move(job), !m_stopped);
        } else if (m_stopped) {
            RunUnlocked(lock, std::exchange(m_last, nullptr), true);
        } else if (next != m_jobs.end()) {
            const auto due = next->first;
            m_changed.wait_until(lock, due);
        } else {
            m_changed.wait(lock);
        }
    }
    // A later Post starts a new thread, which only destroys the job.
    m_hasThread = false;
}

// Runs a job, or only destroys it.
void Worker::RunUnlocked(std::unique_lock<std::mutex>& lock, Job job, bool run) {
    lock.unlock();
    if (run)
        Varnu::GuardedCall(job);
    // Destroyed while unlocked, since what it captured may call Post or Stop on its way out.
    job = nullptr;
    lock.lock();
}

} // namespace Mailwire
