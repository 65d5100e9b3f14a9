#pragma once

#include "DllUIWrapper/platform/LoopDelayPostProxy.h"

#include <cstdint>
#include <map>
#include <string>

namespace Varnu::Queue {

class ITimeoutCheckAction {
public:
    virtual ~ITimeoutCheckAction() = default;
    virtual void OnTimeout() = 0;
    virtual void DoAction() {} // when it is added
    virtual void OnAck(bool /*ok*/) {}
};

// Watches actions until each is acknowledged or has run out of time, which it looks at every two seconds.
// Application loop.
class CTimeoutCheckQueue {
public:
    // A key that still waits keeps its action.
    void Add(const std::string& key, int timeoutSeconds,
             const boost::shared_ptr<ITimeoutCheckAction>& action);
    void Ack(const std::string& key, bool ok);
    void Stop(); // until the next Add

private:
    struct TimeoutCheckQueueItemInfo {
        boost::shared_ptr<ITimeoutCheckAction> action;
        int timeout = 0; // seconds
        std::int64_t deadline = 0;
    };

    void __Check();

    std::map<std::string, TimeoutCheckQueueItemInfo> m_entries;
    boost::shared_ptr<CAppDelayPostProxy> m_tick; // null while nothing is watched
};

} // namespace Varnu::Queue

namespace G {
Varnu::Queue::CTimeoutCheckQueue* TimeoutCheckQueue();
} // namespace G
