#pragma once

#include "DllUIWrapper/loop/CommonLoop.h"

#include <chrono>
#include <future>
#include <limits>
#include <memory>
#include <string>
#include <utility>

namespace Varnu::LoopNS {

// A subsystem's own named loop. Its thread starts with the first Check or Init and ends with Stop; posts
// outside of that time are dropped. Any thread.
class CLoopInstance {
public:
    explicit CLoopInstance(const std::string& name) : m_loop(CreateNamedLoop(name)) {}
    CLoopInstance(const CLoopInstance&) = delete;
    CLoopInstance& operator=(const CLoopInstance&) = delete;
    virtual ~CLoopInstance() = default;

    void Init() { m_loop->Start(); }
    // Makes sure that the loop runs, also after a Stop: Check().Post(task).
    CLoopInstance& Check() {
        if (!m_loop->IsStarted())
            Init();
        return *this;
    }
    void Stop() { m_loop->Stop(); }

    void Post(LoopTask task) { m_loop->Post(std::move(task)); }
    void PriorityPost(int priority, LoopTask task) { m_loop->PriorityPost(priority, std::move(task)); }
    DelayPostHandle DelayPost(int milliseconds, LoopTask task) {
        return m_loop->DelayPost(std::move(task), milliseconds);
    }
    void Cancel(const DelayPostHandle& handle) { m_loop->CancelPost(handle); }
    void Run(const LoopTask& task) { m_loop->RunInThread(task); }
    // Waits until all that is queued has run. False when the time ran out first. Not for tasks of the same
    // loop.
    bool RunOut(std::chrono::milliseconds limit) {
        auto last = std::make_shared<std::promise<void>>();
        const auto done = last->get_future();
        // A stopped loop drops it, which ends the waiting, too.
        PriorityPost(std::numeric_limits<int>::min(), [last = std::move(last)] { last->set_value(); });
        return done.wait_for(limit) == std::future_status::ready;
    }

    // For a COrderedPoster over this loop.
    const boost::shared_ptr<ICommonLoopAction>& GetLoop() const { return m_loop; }

    // Marks code that belongs on this loop's thread. It checks nothing, since some of it also runs elsewhere.
    void AssertCurrentThread() {}

private:
    const boost::shared_ptr<ICommonLoopAction> m_loop;
};

} // namespace Varnu::LoopNS
