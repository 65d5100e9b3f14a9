#pragma once

#include "DllUIWrapper/helper/GuardedCall.h"
#include "platform/mailwire/Callbacks.h"

#include <chrono>

namespace Mailwire {

// Tells the program how many bytes more have gone through, at most ten times a second.
class Progress {
public:
    explicit Progress(ICommonProgressCallback* callback) : m_callback(callback) {}

    void Reach(std::size_t total) {
        if (Clock::now() - m_lastReport >= std::chrono::milliseconds(100))
            Report(total);
    }
    void Finish(std::size_t total) { Report(total); } // what all reports add up to

private:
    using Clock = std::chrono::steady_clock;

    void Report(std::size_t total) {
        if (!m_callback || total <= m_reported)
            return;
        Varnu::GuardedCall([&] { m_callback->OnProgress(total - m_reported); });
        m_reported = total;
        m_lastReport = Clock::now();
    }

    const CMiniComPointerT<ICommonProgressCallback> m_callback;
    std::size_t m_reported = 0;
    Clock::time_point m_lastReport; // none yet, so the first bytes are told at once
};

} // namespace Mailwire
