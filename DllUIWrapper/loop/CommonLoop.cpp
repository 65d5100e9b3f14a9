#include "DllUIWrapper/loop/CommonLoop.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/loop/TaskHeap.h"

#include <atomic>
#include <boost/asio/executor_work_guard.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/post.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/enable_shared_from_this.hpp>
#include <boost/make_shared.hpp>
#include <boost/thread/thread.hpp>
#include <future>
#include <memory>
#include <mutex>
#include <optional>
#include <pthread.h>
#include <set>
#include <thread>

namespace Varnu {

namespace asio = boost::asio;

// The timer belongs to the pending wait and dies with it or with its loop, even if someone keeps the handle.
class CDelayedPost {
public:
    explicit CDelayedPost(const std::shared_ptr<asio::steady_timer>& timer) : m_timer(timer) {}

    // True for the first who asks: either the task's turn or a cancellation.
    bool Claim() { return !m_claimed.exchange(true); }
    std::shared_ptr<asio::steady_timer> GetTimer() const { return m_timer.lock(); }

private:
    std::atomic<bool> m_claimed = false;
    std::weak_ptr<asio::steady_timer> m_timer;
};

class CCommonLoop : public boost::enable_shared_from_this<CCommonLoop>, public ICommonLoopAction {
public:
    explicit CCommonLoop(const std::string& name) : m_name(name) {}

    void Post(LoopTask task) override { PriorityPost(0, std::move(task)); }
    void Start() override;
    void Stop() override { __Stop(false); }
    void End() override { __Stop(true); }
    DelayPostHandle DelayPost(LoopTask task, int milliseconds) override;
    void CancelPost(const DelayPostHandle& handle) override;
    bool IsStarted() override { return m_started; }
    void RunInThread(const LoopTask& task) override;
    bool IsSameThread() override { return m_runner == std::this_thread::get_id(); }
    void PriorityPost(int priority, LoopTask task) override;
    void Clear() override;

private:
    using WorkGuard = asio::executor_work_guard<asio::io_context::executor_type>;

    void __InnerRun(unsigned start);
    void __Stop(bool cancelDelayed);
    void __Dispatch();
    void __RunQueue();
    void __RunTask(const LoopTask& task);

    const std::string m_name;
    asio::io_context m_io{1};

    std::mutex m_stateMutex; // starting and stopping
    unsigned m_start = 0;    // counts the starts; a thread of an earlier one gives way
    boost::shared_ptr<boost::thread> m_thread;
    std::optional<WorkGuard> m_work;     // keeps the thread waiting for more
    std::set<DelayPostHandle> m_delayed; // those whose timer still waits
    std::atomic<bool> m_started = false;
    std::mutex m_runMutex; // held by the thread that runs the tasks
    std::atomic<std::thread::id> m_runner;
    std::recursive_mutex m_taskMutex; // around each task: on a stopped loop, callers run their own

    std::mutex m_queueMutex;
    CTaskHeap m_tasks;
    bool m_dispatched = false; // a dispatch is waiting, or follows the running task
};

void CCommonLoop::Start() {
    const std::lock_guard lock(m_stateMutex);
    if (m_started)
        return;
    m_thread = boost::make_shared<boost::thread>(
        [self = shared_from_this(), start = m_start + 1] { self->__InnerRun(start); });
    ++m_start;
    m_io.stop(); // a thread that still waits for delayed posts leaves them to the new one
    m_work.emplace(m_io.get_executor());
    m_started = true;
}

void CCommonLoop::__InnerRun(unsigned start) {
    SetThreadName(m_name.c_str());
    const std::lock_guard running(m_runMutex);
    {
        const std::lock_guard lock(m_stateMutex);
        if (start != m_start)
            return;
        m_io.restart();
    }
    m_runner = std::this_thread::get_id();
    m_io.run();
    m_runner = std::thread::id();
}

void CCommonLoop::__Stop(bool cancelDelayed) {
    boost::shared_ptr<boost::thread> thread;
    CTaskHeap dropped;
    {
        const std::scoped_lock lock(m_stateMutex, m_queueMutex);
        m_started = false;
        std::swap(dropped, m_tasks);
        if (cancelDelayed)
            for (const auto& post : m_delayed)
                CancelPost(post);
        m_work.reset();
        thread.swap(m_thread);
    }
    dropped = {}; // without the lock: a task may hold what uses this loop when it dies
    if (!thread)
        return;
    if (!IsSameThread() && !thread->try_join_for(boost::chrono::seconds(1)))
        thread->interrupt();
    if (thread->joinable())
        thread->detach();
}

void CCommonLoop::Clear() {
    CTaskHeap dropped; // outlives the lock
    const std::lock_guard lock(m_queueMutex);
    std::swap(dropped, m_tasks);
}

void CCommonLoop::PriorityPost(int priority, LoopTask task) {
    {
        const std::lock_guard lock(m_queueMutex);
        if (!m_started)
            return;
        m_tasks.Push(priority, std::move(task));
        if (std::exchange(m_dispatched, true))
            return;
    }
    __Dispatch();
}

void CCommonLoop::__Dispatch() {
    asio::post(m_io, [self = shared_from_this()] { self->__RunQueue(); });
}

// Runs one task only, so that timers and synchronous calls get their turn between two tasks.
void CCommonLoop::__RunQueue() {
    LoopTask task;
    bool more = false;
    {
        const std::lock_guard lock(m_queueMutex);
        if (!m_tasks.IsEmpty())
            task = m_tasks.Pop();
        more = m_dispatched = !m_tasks.IsEmpty();
    }
    __RunTask(task);
    if (more)
        __Dispatch();
}

void CCommonLoop::__RunTask(const LoopTask& task) {
    const std::lock_guard lock(m_taskMutex);
    GuardedCall(task);
}

DelayPostHandle CCommonLoop::DelayPost(LoopTask task, int milliseconds) {
    const std::lock_guard lock(m_stateMutex);
    if (!m_started)
        return {};
    const auto timer = std::make_shared<asio::steady_timer>(m_io, std::chrono::milliseconds(milliseconds));
    const auto post = boost::make_shared<CDelayedPost>(timer);
    m_delayed.insert(post);
    timer->async_wait([this, timer, post, task = std::move(task)](const boost::system::error_code&) {
        std::unique_lock lock(m_stateMutex);
        m_delayed.erase(post);
        const bool isWanted = post->Claim();
        lock.unlock();
        if (isWanted)
            __RunTask(task);
    });
    return post;
}

void CCommonLoop::CancelPost(const DelayPostHandle& handle) {
    if (handle && handle->Claim())
        asio::post(m_io, [timer = handle->GetTimer()] {
            if (timer)
                timer->cancel();
        });
}

void CCommonLoop::RunInThread(const LoopTask& task) {
    std::unique_lock lock(m_stateMutex);
    if (!m_started || IsSameThread()) {
        lock.unlock();
        return __RunTask(task);
    }
    std::promise<void> promise;
    const auto done = promise.get_future();
    // Posted under the lock: the thread can't end any more before it has run this.
    asio::post(m_io, [this, &task, promise = std::move(promise)]() mutable {
        __RunTask(task);
        promise.set_value();
    });
    lock.unlock();
    done.wait();
}

boost::shared_ptr<ICommonLoopAction> CreateNamedLoop(const std::string& name) {
    return boost::make_shared<CCommonLoop>(name);
}

void SetThreadName(const char* name) {
    const std::string cut = std::string(name).substr(0, 15); // the system refuses longer ones
#ifdef __APPLE__
    pthread_setname_np(cut.c_str());
#else
    pthread_setname_np(pthread_self(), cut.c_str());
#endif
}

} // namespace Varnu
