#pragma once

#include <functional>
#include <memory>

namespace Varnu::PluginNS {

// Folds a burst of requests into one run of an action, in a later turn of the UI loop. A run that waits when
// the queue goes does nothing. UI thread.
class CRefreshEMailListCheckQueue {
public:
    CRefreshEMailListCheckQueue() = default;
    CRefreshEMailListCheckQueue(const CRefreshEMailListCheckQueue&) = delete;
    CRefreshEMailListCheckQueue& operator=(const CRefreshEMailListCheckQueue&) = delete;

    void SetAction(std::function<void()> action) { m_state->action = std::move(action); }
    void DoAction();
    // The next request gets a run of its own; the one that waits still comes.
    void Reset() { m_state->isPending = false; }

private:
    struct State {
        std::function<void()> action;
        bool isPending = false;
    };
    static void __RealDo(State& state);

    const std::shared_ptr<State> m_state = std::make_shared<State>();
};

} // namespace Varnu::PluginNS
