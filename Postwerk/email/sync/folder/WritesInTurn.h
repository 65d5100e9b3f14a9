#pragma once

#include "Postwerk/email/sync/writer/Outcome.h"

#include <deque>
#include <mutex>

namespace Varnu::PluginNS {

// Hands the portions of a long list to the writer, each when the one before is written: what the person does
// meanwhile comes in between. Any thread.
class CWritesInTurn : public std::enable_shared_from_this<CWritesInTurn> {
public:
    // Tells the outcome when it is written. Without an outcome the next one has its turn too.
    using write_t = std::function<void(const std::shared_ptr<COutcome>& outcome)>;

    explicit CWritesInTurn(std::function<void()> onFailure) : m_onFailure(std::move(onFailure)) {}

    void Add(write_t write);
    void Clear(); // those that wait

private:
    void GoOn();

    const std::function<void()> m_onFailure;
    std::mutex m_mutex;
    std::deque<write_t> m_waiting;
    bool m_isWriting = false;
};

} // namespace Varnu::PluginNS
