#pragma once

#include "DllUIWrapper/helper/SingletonSupport.h"
#include "DllUIWrapper/loop/LoopInstance.h"
#include "DllUIWrapper/loop/OrderedPoster.h"

#include <atomic>

namespace Varnu::PluginNS::EMailNS {

// The one thread that writes to the databases of all accounts. Tasks of equal priority run in posting order,
// and what a task throws ends with it. Posts are dropped before the first Check and after Finish. Any thread.
class CEMailWriteDatabaseLoop : public CSingletonSupportT<CEMailWriteDatabaseLoop>,
                                public LoopNS::CLoopInstance {
public:
    // The listeners hear of a task's changes before its session ends.
    static constexpr int kListenerPriority = 100;
    static constexpr int kSessionEndPriority = 10;
    // What a person does overtakes what the server reports, also in the middle of a long list. Other reports
    // wait for its end.
    static constexpr int kGoingOn = 1, kUrgent = 2;

    CEMailWriteDatabaseLoop();

    // In a session of its own: a key that is loaded twice gives the same bean.
    void SafePost(LoopTask task, int priority = 0);
    // Begins no session.
    void SafePriorityPost(int priority, LoopTask task);

    // A long task makes way for it: it ends soon, and posts the rest with kGoingOn.
    bool HasUrgentTask() const { return m_poster.HasTask(kUrgent); }

    bool IsCurrentThread() const { return GetLoop()->IsSameThread(); }
    // At quit: takes nothing more from other threads, runs what waits as long as the limit allows, and stops.
    // No task runs when it returns.
    void Finish(std::chrono::milliseconds limit);

private:
    void __Post(int priority, LoopTask task);

    COrderedPoster m_poster;
    std::atomic<bool> m_finishing = false;
};

} // namespace Varnu::PluginNS::EMailNS
