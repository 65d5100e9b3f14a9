#pragma once

#include "DllUIWrapper/loop/CommonLoop.h"

#include <chrono>
#include <memory>

namespace Varnu {

// Posts tasks to a loop so that those of equal priority run in posting order. Several posters may share a
// loop; each keeps its own order. Any thread.
class COrderedPoster {
public:
    explicit COrderedPoster(const boost::shared_ptr<ICommonLoopAction>& loop);

    // As on the loop: a stopped loop drops the task, and a higher priority runs earlier.
    void Post(LoopTask task) { PriorityPost(0, std::move(task)); }
    void PriorityPost(int priority, LoopTask task);
    // Whether a task of this priority waits or runs.
    bool HasTask(int priority) const;

    // Waits until all that was posted here has run, for example before the loop is stopped at quit. False
    // when the time ran out first. Not for tasks of the same loop.
    bool RunOut(std::chrono::milliseconds limit);

private:
    class CQueue;

    const std::shared_ptr<CQueue> m_queue;
};

} // namespace Varnu
