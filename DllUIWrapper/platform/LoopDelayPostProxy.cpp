/*
 * Supplies the posting and cancelling steps of CDelayPostProxyT for two kinds of loop, the
 * application loop and one given at creation. A due post comes back through __Callback on the
 * proxy that made it.
 */
#include "DllUIWrapper/platform/LoopDelayPostProxy.h"

#include "DllUIWrapper/loop/AppLoop.h"

namespace Varnu {

boost::shared_ptr<CAppDelayPostProxy> CAppDelayPostProxy::CreateOne() {
    return boost::make_shared<CAppDelayPostProxy>();
}

DelayPostHandle CAppDelayPostProxy::_PostDelayed(int milliseconds) {
    // The captured pointer keeps the proxy alive while the post is pending. It needs a shared_ptr
    // owner, hence CreateOne.
    return LoopNS::CDbLoop::GetInstance()->DelayPost(milliseconds,
                                                     [self = shared_from_this()] { self->__Callback(); });
}

void CAppDelayPostProxy::_CancelDelayed(const DelayPostHandle& handle) {
    LoopNS::CDbLoop::GetInstance()->Cancel(handle);
}

boost::shared_ptr<CNamedDelayPostProxy>
CNamedDelayPostProxy::CreateOneFor(const boost::shared_ptr<ICommonLoopAction>& loop) {
    return boost::make_shared<CNamedDelayPostProxy>(loop);
}

DelayPostHandle CNamedDelayPostProxy::_PostDelayed(int milliseconds) {
    return m_loop->DelayPost([self = shared_from_this()] { self->__Callback(); }, milliseconds);
}

void CNamedDelayPostProxy::_CancelDelayed(const DelayPostHandle& handle) {
    m_loop->CancelPost(handle);
}

} // namespace Varnu
