#include "Postwerk/helper/RefreshEMailListCheckQueue.h"

#include "DllUIWrapper/platform/UILoop.h"

#include <utility>

namespace Varnu::PluginNS {

void CRefreshEMailListCheckQueue::DoAction() {
    if (std::exchange(m_state->isPending, true))
        return;
    UILoop::Post([weak = std::weak_ptr(m_state)] {
        if (const auto state = weak.lock())
            __RealDo(*state);
    });
}

void CRefreshEMailListCheckQueue::__RealDo(State& state) {
    state.isPending = false;
    if (const auto action = state.action)
        action();
}

} // namespace Varnu::PluginNS
