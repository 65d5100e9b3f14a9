#pragma once

#include "platform/mailwire/imap/UidSet.h"

#include <chrono>
#include <deque>
#include <functional>

namespace Mailwire {

// How long a server that has refused so often before is left in peace.
std::chrono::seconds PauseAfterRefusals(int count);

// Mails that a server lists and has not handed over. They are asked for together, then singly and in turn,
// so that a damaged one keeps no other away, and with growing pauses for as long as it takes.
class OwedMails {
public:
    using Clock = std::chrono::steady_clock;

    void Add(const Uids& uids);
    void Keep(const std::function<bool(uint32_t)>& isListed);

    bool IsEmpty() const { return m_uids.empty(); }
    uint32_t GetLowest() const;
    Clock::time_point GetDue() const { return m_due; }
    bool IsDue() const { return !IsEmpty() && Clock::now() >= m_due; }

    // Those to ask for now, ascending. That counts as a failure unless an answer says otherwise.
    Uids Pick();
    // These were not asked for after all, and come next.
    void PutBack(const Uids& picked);
    void OnAnswer(const Uids& picked, const Uids& lacking);

private:
    std::deque<uint32_t> m_uids; // the next to ask for first
    std::size_t m_atOnce = 1;
    std::size_t m_failures = 0; // in a row, since the last pause
    int m_pauses = 0;
    Clock::time_point m_due;
};

} // namespace Mailwire
