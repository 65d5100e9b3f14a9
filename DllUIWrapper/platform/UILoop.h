#pragma once

#include <boost/function.hpp>

namespace Varnu {

// Hands work to the user-interface thread. Post, DelayPost and CancelPost may be called from any thread;
// posted tasks run in posting order.
class UILoop {
public:
    // Names a delayed post that is still pending; null names none.
    using Handle = void*;

    static void Init() {}
    static bool Post(const boost::function<void()>& task); // false after Stop
    static Handle DelayPost(const boost::function<void()>& task, int milliseconds);
    static void CancelPost(Handle handle);
    static void Stop();

    // Runs the task at once on the calling thread, whichever that is.
    static void RunInThread(const boost::function<void()>& task);
    static int GetThreadId() { return 0; }
};

// Keeps a delayed post and cancels it when it goes.
class UIPostScope {
public:
    UIPostScope() = default;
    explicit UIPostScope(UILoop::Handle handle) : m_handle(handle) {}
    UIPostScope(const UIPostScope&) = delete;
    UIPostScope& operator=(const UIPostScope&) = delete;
    ~UIPostScope() { Reset(); }

    void Reset(UILoop::Handle handle = nullptr) {
        UILoop::CancelPost(m_handle);
        m_handle = handle;
    }

private:
    UILoop::Handle m_handle = nullptr;
};

} // namespace Varnu
