#pragma once

#include "DllUIWrapper/platform/UILoop.h"

#include <boost/enable_shared_from_this.hpp>
#include <boost/shared_ptr.hpp>

namespace Varnu {

// A repeating timer of the user-interface thread. The interval counts from the end of one tick to the start
// of the next.
class CTimerPostProxy : public boost::enable_shared_from_this<CTimerPostProxy> {
public:
    static boost::shared_ptr<CTimerPostProxy> CreateTimer();
    CTimerPostProxy(const CTimerPostProxy&) = delete;
    CTimerPostProxy& operator=(const CTimerPostProxy&) = delete;
    virtual ~CTimerPostProxy();

    // Both take effect with the next tick that is scheduled.
    void Set(const boost::function<void()>& callback) { m_callback = callback; }
    void SetInterval(int milliseconds) { m_interval = milliseconds; }

    void Start();
    void Stop();
    bool IsRunning() const { return !m_stopped; }

private:
    CTimerPostProxy() = default;
    void __Callback();
    void __ScheduleRun();

    UILoop::Handle m_tick = nullptr;
    int m_interval = 100;
    boost::function<void()> m_callback;
    bool m_stopped = true;
};

} // namespace Varnu
