#pragma once

#include "DllUIWrapper/loop/CommonLoop.h"
#include "DllUIWrapper/platform/DelayPostProxyT.h"

#include <boost/enable_shared_from_this.hpp>
#include <boost/make_shared.hpp>

namespace Varnu {

// Restartable delayed calls on worker loops. Each is used on its loop's thread only and lives at least as
// long as its pending post.

// On the application loop. Schedules nothing while that loop is not running.
class CAppDelayPostProxy : public CDelayPostProxyT<CAppDelayPostProxy, DelayPostHandle>,
                           public boost::enable_shared_from_this<CAppDelayPostProxy> {
public:
    static boost::shared_ptr<CAppDelayPostProxy> CreateOne();

    DelayPostHandle _PostDelayed(int milliseconds);
    void _CancelDelayed(const DelayPostHandle& handle);
};

// On any named loop.
class CNamedDelayPostProxy : public CDelayPostProxyT<CNamedDelayPostProxy, DelayPostHandle>,
                             public boost::enable_shared_from_this<CNamedDelayPostProxy> {
public:
    static boost::shared_ptr<CNamedDelayPostProxy>
    CreateOneFor(const boost::shared_ptr<ICommonLoopAction>& loop);
    explicit CNamedDelayPostProxy(const boost::shared_ptr<ICommonLoopAction>& loop) : m_loop(loop) {}

    DelayPostHandle _PostDelayed(int milliseconds);
    void _CancelDelayed(const DelayPostHandle& handle);

private:
    const boost::shared_ptr<ICommonLoopAction> m_loop;
};

} // namespace Varnu
