#pragma once

#include <boost/asio/buffer.hpp>
#include <memory>

namespace TokenRelay {

// Bytes on their way from one socket to another.
class byte_store {
public:
    static constexpr std::size_t kSize = 512 * 1024;

    bool empty() const { return m_begin == m_end; }

    // Room for the next bytes, perhaps none; then tell how many of it were filled, before asking again.
    boost::asio::mutable_buffer room() {
        if (empty())
            m_begin = m_end = 0;
        return {m_bytes.get() + m_end, kSize - m_end};
    }
    void filled(std::size_t count) { m_end += count; }

    boost::asio::const_buffer content() const { return {m_bytes.get() + m_begin, m_end - m_begin}; }
    void sent(std::size_t count) { m_begin += count; }
    void drop() { m_begin = m_end; }

private:
    std::unique_ptr<char[]> m_bytes = std::make_unique_for_overwrite<char[]>(kSize);
    std::size_t m_begin = 0;
    std::size_t m_end = 0;
};

} // namespace TokenRelay
