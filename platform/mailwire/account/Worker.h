#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <memory>
#include <mutex>

namespace Mailwire {

// A thread with a queue of jobs, started by the first one. Jobs run in the order of their posting; one with a
// due time runs then. Any thread may post.
class Worker : public std::enable_shared_from_this<Worker> {
public:
    using Clock = std::chrono::steady_clock;
    using Job = std::function<void()>;

    void Post(Job job, Clock::time_point due = {});

    // Returns at once; the thread ends after the job that is running. Jobs that wait, and those posted later,
    // are destroyed on the thread without a run.
    void Stop(Job last = nullptr); // which runs there, when there is a thread
    bool IsStopped() const;

private:
    void Run();
    static void RunUnlocked(std::unique_lock<std::mutex>& lock, Job job, bool run);

    mutable std::mutex m_mutex;
    std::condition_variable m_changed;
    std::multimap<Clock::time_point, Job> m_jobs;
    Job m_last;
    bool m_hasThread = false;
    bool m_stopped = false;
};

} // namespace Mailwire
