#pragma once

#include "DllUIWrapper/helper/Callback.h"

#include <utility>

namespace Varnu {

// A restartable one-shot call after a delay, used on one thread. Proxy is the derived class: it makes the
// post (_PostDelayed) and cancels it (_CancelDelayed), and its handles are of the type Handle.
template <class Proxy, class Handle = void*>
class CDelayPostProxyT {
public:
    CDelayPostProxyT() = default;
    CDelayPostProxyT(const CDelayPostProxyT&) = delete;
    CDelayPostProxyT& operator=(const CDelayPostProxyT&) = delete;
    virtual ~CDelayPostProxyT() = default;

    void SetDelay(int milliseconds) { m_delay = milliseconds; }
    void SetCallback(const boost::function<void()>& callback) { m_callback = callback; }

    void Restart(const boost::function<void()>& callback) {
        StopDelayPost();
        m_callback = callback;
        StartDelayPost(m_delay);
    }

    void StartDelayPost(int milliseconds) {
        StopDelayPost();
        m_handle = static_cast<Proxy*>(this)->_PostDelayed(milliseconds);
    }

    void StopDelayPost() {
        if (const Handle pending = std::exchange(m_handle, Handle()))
            static_cast<Proxy*>(this)->_CancelDelayed(pending);
    }

    bool IsPending() const { return m_handle != Handle(); }

protected:
    // The callback may re-arm or destroy this proxy.
    void __Callback() {
        m_handle = Handle();
        CallCopy(m_callback);
    }

private:
    int m_delay = 100;
    boost::function<void()> m_callback;
    Handle m_handle = Handle();
};

} // namespace Varnu
