/*
 * Starts threads with a large stack and keeps each in a list until it is joined. Start joins those
 * that are done; the destructor of the one static Threads stops and joins the rest.
 */
#include "platform/mailwire/account/Threads.h"

#include <atomic>
#include <list>
#include <mutex>
#include <pthread.h>
#include <system_error>
#include <utility>

namespace Mailwire {

namespace {

constexpr std::size_t kStackSize = 64 << 20; // address space; pages are taken as they are used

struct Thread {
    std::function<void()> run;
    std::function<void()> stop;
    pthread_t id{};
    std::atomic<bool> done = false;
};

void* RunThread(void* argument) {
    auto* thread = static_cast<Thread*>(argument);
    // The function and all it captured are destroyed here, on this thread, before `done` lets
    // another thread join it.
    std::exchange(thread->run, nullptr)();
    thread->done = true;
    return nullptr;
}

class Threads {
public:
    // A thread that ends may start another, for what it still has to answer.
    ~Threads() {
        std::unique_lock lock(m_mutex);
        m_isEnding = true;
        for (; !m_threads.empty(); m_threads.pop_front()) {
            Thread& thread = m_threads.front();
            // Unlocked, because the ending thread may call Start, which needs the mutex. What it
            // adds lands at the list's end and is reached by this loop.
            lock.unlock();
            thread.stop();
            pthread_join(thread.id, nullptr);
            lock.lock();
        }
    }

    void Start(std::function<void()> run, std::function<void()> stop) {
        const std::lock_guard lock(m_mutex);
        // During the end nothing may be removed here, as the destructor holds a reference to the
        // front element and joins it itself.
        if (!m_isEnding)
            m_threads.remove_if(
                [](Thread& thread) { return thread.done && pthread_join(thread.id, nullptr) == 0; });
        // The new thread gets this element's address, which a list keeps stable.
        Thread& thread = m_threads.emplace_back();
        thread.run = std::move(run);
        thread.stop = std::move(stop);
        pthread_attr_t attributes;
        pthread_attr_init(&attributes);
        pthread_attr_setstacksize(&attributes, kStackSize);
        const int error = pthread_create(&thread.id, &attributes, RunThread, &thread);
        pthread_attr_destroy(&attributes);
        if (error != 0) {
            m_threads.pop_back();
            throw std::system_error(error, std::generic_category(), "no thread for mail");
        }
    }

private:
    std::mutex m_mutex;
    std::list<Thread> m_threads;
    bool m_isEnding = false;
};

} // namespace

void StartThread(std::function<void()> run, std::function<void()> stop) {
    static Threads threads;
    threads.Start(std::move(run), std::move(stop));
}

} // namespace Mailwire
