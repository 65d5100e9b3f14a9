/*
 * Takes tasks from callers, keeps them under one lock and runs them singly from Qt's event loop.
 * Immediate tasks go straight into the queue; delayed ones wait in a map sorted by due time until
 * MoveDue puts them into the same queue. TaskRunner turns both kinds of work into events: one
 * makes RunOldest take the front task, the other makes MoveDue look at the clock and set the
 * timer. Tasks posted before Attach stay in place until it creates the runner.
 */
#include "platform/viewkit/app/TaskService.h"

#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/app/HandOver.h"
#include "platform/viewkit/app/Registry.h"

#include <QBasicTimer>
#include <QCoreApplication>
#include <QTimerEvent>

#include <algorithm>

namespace Viewkit {
namespace {

const auto kRunOldest = static_cast<QEvent::Type>(QEvent::registerEventType());
const auto kLookAtTimes = static_cast<QEvent::Type>(QEvent::registerEventType());

const ProvidesService<ZQ::Services::INativeTaskService, TaskService> provider;

} // namespace

class TaskRunner : public QObject {
public:
    explicit TaskRunner(TaskService& tasks) : m_tasks(tasks) {}

    // From any thread.
    void Post(QEvent::Type type) {
        // On the heap, because postEvent takes ownership and Qt deletes the event after delivery.
        auto* const event = new QEvent(type);
        HandOver::Give(event);
        QCoreApplication::postEvent(this, event);
    }

private:
    bool event(QEvent* event) override {
        HandOver::Take(event);
        if (event->type() == kRunOldest) {
            m_tasks.RunOldest();
        } else if (event->type() == kLookAtTimes || event->type() == QEvent::Timer) {
            const int wait = m_tasks.MoveDue();
            // The start replaces the former wait, so a new task that is due earlier shortens it.
            if (wait < 0)
                m_timer.stop();
            else
                m_timer.start(wait, Qt::PreciseTimer, this);
        } else {
            return QObject::event(event);
        }
        return true;
    }

    TaskService& m_tasks;
    QBasicTimer m_timer;
};

bool TaskService::Post(ZQ::Services::IAyncTask* task) {
    // Declared before the lock and so destroyed after it: if the task is refused, its release does
    // not run under the mutex, which is not recursive.
    const Task held(task);
    const std::lock_guard lock(m_lock);
    if (m_stopped || !task)
        return false;
    Enqueue({++m_lastId, held});
    return true;
}

void* TaskService::DelayPost(ZQ::Services::IAyncTask* task, int milliseconds) {
    const Task held(task);
    const std::lock_guard lock(m_lock);
    if (m_stopped || !task)
        return nullptr;
    // A negative delay counts as zero.
    const auto due = Clock::now() + std::chrono::milliseconds(std::max(milliseconds, 0));
    // The id in the key keeps two tasks with the same due time apart and in the order of their
    // posting.
    m_delayed.emplace(std::pair(due, ++m_lastId), held);
    if (m_runner)
        m_runner->Post(kLookAtTimes);
    // Ids begin at 1, so a handle is not null unless the task was refused.
    return reinterpret_cast<void*>(m_lastId);
}

void TaskService::Cancel(void* handle) {
    const auto id = reinterpret_cast<std::uintptr_t>(handle);
    Task dropped; // released after the lock
    const std::lock_guard lock(m_lock);
    // The map is sorted by time, so finding an id takes a walk through it. A task keeps its id
    // when it moves to the queue, which is why both places are searched; one that has begun to run
    // is in neither.
    const auto delayed =
        std::ranges::find_if(m_delayed, [id](auto& entry) { return entry.first.second == id; });
    if (delayed != m_delayed.end()) {
        dropped = std::move(delayed->second);
        m_delayed.erase(delayed);
        return;
    }
    const auto queued = std::ranges::find(m_queue, id, &Entry::id);
    if (queued != m_queue.end()) {
        dropped = std::move(queued->task);
        m_queue.erase(queued);
    }
}

void TaskService::Stop() {
    decltype(m_queue) queue; // released after the lock
    decltype(m_delayed) delayed;
    const std::lock_guard lock(m_lock);
    m_stopped = true;
    queue.swap(m_queue);
    delayed.swap(m_delayed);
}

void TaskService::Attach() {
    const std::lock_guard lock(m_lock);
    m_runner = new TaskRunner(*this);
    // Tasks may have come in before there was a runner, both immediate and, for the next line,
    // delayed.
    Wake();
    m_runner->Post(kLookAtTimes);
}

void TaskService::Detach() {
    const std::lock_guard lock(m_lock);
    delete std::exchange(m_runner, nullptr);
}

void TaskService::Enqueue(Entry entry) {
    m_queue.push_back(std::move(entry));
    Wake();
}

// One event at a time, posted before its forerunner's task runs: Qt wakes a loop nested in that task only for
// new events.
void TaskService::Wake() {
    // The exchange comes last, so m_woken is set only when an event is really posted.
    if (m_runner && !m_queue.empty() && !std::exchange(m_woken, true))
        m_runner->Post(kRunOldest);
}

void TaskService::RunOldest() {
    Task task;
    {
        const std::lock_guard lock(m_lock);
        m_woken = false;
        if (m_queue.empty())
            return;
        task = std::move(m_queue.front().task);
        m_queue.pop_front();
        Wake();
    }
    // Outside the lock, so the task can itself call Post, DelayPost or Cancel.
    Guarded("task", [&] { task->Run(); });
}

int TaskService::MoveDue() {
    const std::lock_guard lock(m_lock);
    while (!m_delayed.empty()) {
        const auto first = m_delayed.begin();
        const auto wait = first->first.first - Clock::now();
        // Rounded up: with 2.3 ms left the timer gets 3. Rounding down would wake it too early,
        // and near the end with 0 again and again.
        if (wait > Clock::duration::zero())
            return static_cast<int>(std::chrono::ceil<std::chrono::milliseconds>(wait).count());
        Enqueue({first->first.second, std::move(first->second)});
        m_delayed.erase(first);
    }
    return -1;
}

} // namespace Viewkit
