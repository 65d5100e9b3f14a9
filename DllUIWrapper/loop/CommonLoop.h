#pragma once

#include <boost/function.hpp>
#include <boost/shared_ptr.hpp>
#include <string>

namespace Varnu {

using LoopTask = boost::function<void()>;

// Names a delayed post, so that it can be cancelled; empty when nothing was scheduled.
using DelayPostHandle = boost::shared_ptr<class CDelayedPost>;

// A worker thread that runs tasks one at a time. Any thread may call every operation. An empty task is
// skipped, and an exception that a task lets out ends there.
class ICommonLoopAction {
public:
    virtual ~ICommonLoopAction() = default;
    // Post and PriorityPost drop the task while the loop is stopped. A higher priority runs earlier, Post has
    // 0. Equal priorities do not run in posting order: where that matters, post through COrderedPoster.
    virtual void Post(LoopTask task) = 0;
    // A stopped loop can be started again; its queue is empty then.
    virtual void Start() = 0;
    // Drops what is queued and gives the running task a second to end. Delayed posts still run when they are
    // due.
    virtual void Stop() = 0;
    // Stop for a program that ends: the delayed posts are dropped too, since what they use is about to die.
    virtual void End() = 0;
    virtual DelayPostHandle DelayPost(LoopTask task, int milliseconds) = 0;
    virtual void CancelPost(const DelayPostHandle& handle) = 0;
    virtual bool IsStarted() = 0;
    // Returns when the task has run, ahead of all queued ones. Runs it in the caller when that is the loop's
    // own thread or when the loop is stopped.
    virtual void RunInThread(const LoopTask& task) = 0;
    virtual bool IsSameThread() = 0;
    virtual void PriorityPost(int priority, LoopTask task) = 0;
    virtual void Clear() = 0;
};

// The loop is stopped at first. Its thread keeps it alive while it runs.
boost::shared_ptr<ICommonLoopAction> CreateNamedLoop(const std::string& name);

// Shows the calling thread under this name in a debugger.
void SetThreadName(const char* name);

} // namespace Varnu
