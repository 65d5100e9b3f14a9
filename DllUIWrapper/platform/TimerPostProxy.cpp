#include "DllUIWrapper/platform/TimerPostProxy.h"

#include "DllUIWrapper/helper/Callback.h"

#include <utility>

namespace Varnu {

boost::shared_ptr<CTimerPostProxy> CTimerPostProxy::CreateTimer() {
    return boost::shared_ptr<CTimerPostProxy>(new CTimerPostProxy);
}

CTimerPostProxy::~CTimerPostProxy() {
    Stop();
}

void CTimerPostProxy::Start() {
    Stop();
    m_stopped = false;
    __ScheduleRun();
}

void CTimerPostProxy::Stop() {
    m_stopped = true;
    UILoop::CancelPost(std::exchange(m_tick, nullptr));
}

void CTimerPostProxy::__Callback() {
    m_tick = nullptr;
    // The callback may stop this timer, start it anew, give it another callback or let go of it.
    const auto self = shared_from_this();
    CallCopy(m_callback);
    if (!m_stopped && !m_tick)
        __ScheduleRun();
}

void CTimerPostProxy::__ScheduleRun() {
    m_tick = UILoop::DelayPost([this] { __Callback(); }, m_interval);
}

} // namespace Varnu
