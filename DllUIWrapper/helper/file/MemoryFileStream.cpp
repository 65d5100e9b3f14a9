/*
 * Reading and writing share one position, so a party that has written must seek back before the
 * same stream gives it those bytes. The position stays between 0 and the length as long as nobody
 * else shortens the shared string.
 */
#include "DllUIWrapper/helper/file/MemoryFileStream.h"

#include <boost/make_shared.hpp>

#include <algorithm>
#include <cstdint>
#include <string_view>

CMemoryFileStream::CMemoryFileStream() : CMemoryFileStream(boost::make_shared<std::string>()) {}

CMemoryFileStream::CMemoryFileStream(boost::shared_ptr<std::string> content)
    : m_content(std::move(content)) {}

CMiniComPointerT<CMemoryFileStream> CMemoryFileStream::CreateNew() {
    return new CMemoryFileStream;
}

bool CMemoryFileStream::InternalQueryInterface(const char* interfaceName, void** out) {
    const std::string_view name = interfaceName;
    if (name == "IMiniStream")
        *out = static_cast<IMiniStream*>(this);
    else if (name == "IMemoryContent")
        *out = static_cast<IMemoryContent*>(this);
    else
        return false;
    // The caller gets a reference of its own and has to release it.
    AddRef();
    return true;
}

int CMemoryFileStream::Read(void* buffer, int size) {
    // With 10 bytes and the position at 8, a read of 5 gives 2. At the end it gives 0.
    const int count = std::min(size, GetFileSize() - m_position);
    if (count < 1)
        return 0;
    m_content->copy(static_cast<char*>(buffer), count, m_position);
    m_position += count;
    return count;
}

int CMemoryFileStream::Write(void* data, int size) {
    // Only grows the string: 4 bytes at position 8 of 10 make it 12 long, while 2 bytes at
    // position 0 overwrite and leave it at 10.
    m_content->resize(std::max(m_content->size(), std::size_t(m_position) + size));
    std::copy_n(static_cast<const char*>(data), size, m_content->begin() + m_position);
    m_position += size;
    return size;
}

void CMemoryFileStream::SetSize(int size) {
    m_content->resize(size);
    m_position = std::min(m_position, size);
}

int CMemoryFileStream::Seek(int origin, int offset) {
    const std::int64_t length = GetFileSize();
    // Origin 0 counts from the position, 1 from the beginning and 2 backwards from the end: of 10
    // bytes, offset 3 leads to 7. In 64 bits the sum can't overflow before it is clamped.
    const std::int64_t target = origin == 0   ? std::int64_t(m_position) + offset
                                : origin == 1 ? offset
                                : origin == 2 ? length - offset
                                              : 0;
    m_position = int(std::clamp<std::int64_t>(target, 0, length));
    return m_position;
}
