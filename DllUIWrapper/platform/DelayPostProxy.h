#pragma once

#include "DllUIWrapper/platform/DelayPostProxyT.h"
#include "DllUIWrapper/platform/UILoop.h"

namespace Varnu {

// The restartable delayed call of the user-interface thread. A plain member of its owner; destroying it
// cancels the post.
class CDelayPostProxy : public CDelayPostProxyT<CDelayPostProxy> {
public:
    ~CDelayPostProxy() override { StopDelayPost(); }

    UILoop::Handle _PostDelayed(int milliseconds) {
        return UILoop::DelayPost([this] { __Callback(); }, milliseconds);
    }
    void _CancelDelayed(UILoop::Handle handle) { UILoop::CancelPost(handle); }
};

} // namespace Varnu
