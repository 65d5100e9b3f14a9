#pragma once

#include <algorithm>
#include <chrono>

namespace Mailwire {

// Learns how far away a server is and how fast it sends. From that follows how much to ask for at once:
// enough that round trips count little, and so little that what the person does next hardly waits.
class Pace {
public:
    using Seconds = std::chrono::duration<double>;

    void OnExchange(Seconds time, std::size_t bytes) {
        m_roundTrip = std::min(m_roundTrip, time);
        if (bytes < kLeast / 2)
            return;
        const Seconds transfer = std::max(time - m_roundTrip, Seconds(0.001));
        const double fitting = bytes * (std::max(m_roundTrip, kShortestWait) / transfer);
        m_helping = static_cast<std::size_t>(std::clamp<double>(fitting, kLeast, kMost));
    }

    std::size_t GetHelping() const { return m_helping; } // in bytes

private:
    static constexpr std::size_t kLeast = 128 << 10, kMost = 4 << 20;
    static constexpr Seconds kShortestWait{0.05};

    Seconds m_roundTrip{1};
    std::size_t m_helping = 2 * kLeast;
};

} // namespace Mailwire
