#include "DllUIWrapper/loop/OrderedPoster.h"

#include "DllUIWrapper/helper/GuardedCall.h"

#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>

namespace Varnu {

// The loop gets one turn for each priority at a time: the right to run the oldest task of that priority. So
// the loop's own order doesn't matter. Lives until the last turn is over, also when the poster is gone.
class COrderedPoster::CQueue : public std::enable_shared_from_this<CQueue> {
public:
    explicit CQueue(const boost::shared_ptr<ICommonLoopAction>& loop) : m_loop(loop) {}

    void Add(int priority, LoopTask task) {
        bool first = false;
        {
            const std::lock_guard lock(m_mutex);
            auto& tasks = m_waiting[priority];
            first = tasks.empty();
            tasks.push_back(std::move(task));
        }
        if (first)
            __PostTurn(priority);
    }

    bool Has(int priority) {
        const std::lock_guard lock(m_mutex);
        return m_waiting.contains(priority);
    }

    bool WaitUntilEmpty(std::chrono::milliseconds limit) {
        std::unique_lock lock(m_mutex);
        return m_empty.wait_for(lock, limit, [this] { return m_waiting.empty(); });
    }

private:
    struct Turn {
        ~Turn() {
            if (!ran)
                queue->__Drop(priority);
        }
        std::shared_ptr<CQueue> queue;
        int priority;
        bool ran = false;
    };

    void __PostTurn(int priority) {
        const std::shared_ptr<Turn> turn(new Turn{shared_from_this(), priority});
        m_loop->PriorityPost(priority, [turn] {
            turn->ran = true;
            turn->queue->__RunOldest(turn->priority);
        });
    }

    void __RunOldest(int priority) {
        LoopTask task;
        {
            const std::lock_guard lock(m_mutex);
            task.swap(m_waiting[priority].front());
        }
        GuardedCall(task);
        task.clear(); // what it held goes before the next one runs
        {
            const std::lock_guard lock(m_mutex);
            m_waiting[priority].pop_front();
            if (m_waiting[priority].empty())
                return __Remove(priority);
        }
        __PostTurn(priority);
    }

    // The loop is stopped or was cleared: what waited behind the turn goes with it.
    void __Drop(int priority) {
        std::deque<LoopTask> dropped; // destroyed without the lock
        const std::lock_guard lock(m_mutex);
        dropped.swap(m_waiting[priority]);
        __Remove(priority);
    }

    void __Remove(int priority) {
        m_waiting.erase(priority);
        if (m_waiting.empty())
            m_empty.notify_all();
    }

    const boost::shared_ptr<ICommonLoopAction> m_loop;
    std::mutex m_mutex;
    std::condition_variable m_empty;
    // By priority; the first of each has its turn next or is running.
    std::map<int, std::deque<LoopTask>> m_waiting;
};

COrderedPoster::COrderedPoster(const boost::shared_ptr<ICommonLoopAction>& loop)
    : m_queue(std::make_shared<CQueue>(loop)) {}

void COrderedPoster::PriorityPost(int priority, LoopTask task) {
    m_queue->Add(priority, std::move(task));
}

bool COrderedPoster::HasTask(int priority) const {
    return m_queue->Has(priority);
}

bool COrderedPoster::RunOut(std::chrono::milliseconds limit) {
    return m_queue->WaitUntilEmpty(limit);
}

} // namespace Varnu
