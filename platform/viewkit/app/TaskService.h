#pragma once

#include "platform/viewkit/Services.h"

#include <chrono>
#include <cstdint>
#include <deque>
#include <map>
#include <mutex>

namespace Viewkit {

class TaskRunner;

// The queue of the UI thread. It exists before Qt and after it; between Attach and Detach the Qt event loop
// runs one task for each event, so a task that waits in a loop of its own lets the next ones run there.
class TaskService : public ZQ::Services::INativeTaskService {
public:
    bool Post(ZQ::Services::IAyncTask* task) override;
    void* DelayPost(ZQ::Services::IAyncTask* task, int milliseconds) override;
    void Cancel(void* handle) override;
    void Stop() override; // what is left is released without having run

    void Attach(); // on the UI thread, with Qt's application object there
    void Detach();

private:
    friend class TaskRunner;
    using Task = CMiniComPointerT<ZQ::Services::IAyncTask>;
    using Clock = std::chrono::steady_clock;
    struct Entry {
        std::uintptr_t id;
        Task task;
    };

    void Enqueue(Entry entry); // this and the next with the lock held
    void Wake();
    void RunOldest();
    int MoveDue(); // delayed tasks whose time has come join the queue; gives the milliseconds to the next, -1
                   // for none

    std::mutex m_lock;
    std::uintptr_t m_lastId = 0;
    std::deque<Entry> m_queue;
    std::map<std::pair<Clock::time_point, std::uintptr_t>, Task> m_delayed;
    TaskRunner* m_runner = nullptr;
    bool m_woken = false, m_stopped = false;
};

} // namespace Viewkit
