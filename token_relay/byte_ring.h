#pragma once

#include <algorithm>
#include <boost/asio/buffer.hpp>
#include <memory>

namespace TokenRelay {

// Bytes on their way from one socket to another. What has been received is sent from the same place.
class byte_ring {
public:
    static constexpr std::size_t kSize = 512 * 1024;

    bool empty() const { return m_used == 0; }

    // Room for the next bytes, empty when the ring is full; then tell how many of it were filled.
    boost::asio::mutable_buffer room() {
        if (empty())
            m_begin = 0;
        const std::size_t end = (m_begin + m_used) % kSize;
        return {m_bytes.get() + end, std::min(kSize - m_used, kSize - end)};
    }
    void filled(std::size_t count) { m_used += count; }

    // The oldest bytes; then tell how many of them are done with.
    boost::asio::const_buffer oldest() const {
        return {m_bytes.get() + m_begin, std::min(m_used, kSize - m_begin)};
    }
    void sent(std::size_t count) {
        m_used -= count;
        m_begin = (m_begin + count) % kSize;
    }
    void clear() { m_used = 0; }

private:
    std::unique_ptr<char[]> m_bytes = std::make_unique_for_overwrite<char[]>(kSize);
    std::size_t m_begin = 0;
    std::size_t m_used = 0;
};

} // namespace TokenRelay
