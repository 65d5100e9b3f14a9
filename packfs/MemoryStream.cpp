#include "packfs/MemoryStream.h"

#include <algorithm>
#include <climits>
#include <cstring>

void CMemoryStream::Open(const void* data, std::uint64_t length) {
    const auto* bytes = static_cast<const unsigned char*>(data);
    m_data.assign(bytes, bytes + length);
}

std::uint64_t CMemoryStream::Read(void* buffer, std::uint64_t length) {
    if (m_position >= m_data.size())
        return 0;
    length = std::min<std::uint64_t>(length, m_data.size() - m_position);
    if (length > 0)
        std::memcpy(buffer, m_data.data() + m_position, length);
    m_position += length;
    return length;
}

std::uint64_t CMemoryStream::Write(const void* buffer, std::uint64_t length) {
    if (length == 0 || m_position + length > INT_MAX)
        return 0;
    if (m_position + length > m_data.size())
        m_data.resize(m_position + length);
    std::memcpy(m_data.data() + m_position, buffer, length);
    m_position += length;
    return length;
}

void CMemoryStream::Seek(std::uint64_t offset, std::uint64_t origin) {
    if (origin == 0)
        m_position = offset;
    else if (origin == 2)
        m_position = m_data.size() + offset;
}
