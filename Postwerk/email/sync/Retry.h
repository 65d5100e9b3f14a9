#pragma once

#include "DllUIWrapper/platform/UILoop.h"

#include <algorithm>

namespace Varnu::PluginNS {

// Repeats what failed, after a pause that doubles with each failure. UI thread.
class CRetry {
public:
    void Schedule(const boost::function<void()>& task) {
        m_pause = std::clamp(m_pause * 2, kFirstPause, kLongestPause);
        m_post.Reset(UILoop::DelayPost(task, m_pause));
    }
    // The next pause is a short one again.
    void OnSuccess() { m_pause = 0; }
    void Cancel() { m_post.Reset(); }

private:
    static constexpr int kFirstPause = 2'000, kLongestPause = 300'000; // milliseconds

    int m_pause = 0;
    UIPostScope m_post;
};

} // namespace Varnu::PluginNS
