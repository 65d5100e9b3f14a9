#include "packfs/ZQFileStream.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "packfs/ByteSubstitution.h"

#include <boost/filesystem/operations.hpp>

#include <algorithm>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

CZQFileStream::~CZQFileStream() {
    Close();
}

bool CZQFileStream::Open(const std::wstring& path, bool readOnly) {
    return __Open(path, readOnly ? O_RDONLY : O_RDWR);
}

bool CZQFileStream::Create(const std::wstring& path) {
    return __Open(path, O_RDWR | O_CREAT | O_TRUNC);
}

bool CZQFileStream::OpenOrCreate(const std::wstring& path) {
    return __Open(path, O_RDWR | O_CREAT);
}

bool CZQFileStream::__Open(const std::wstring& path, int flags) {
    Close();
    m_path = path;
    m_file = ::open(Varnu::CCodecConvertHelper::UnicodeToUtf8(path).c_str(), flags | O_CLOEXEC, 0666);
    return m_file >= 0;
}

std::int64_t CZQFileStream::GetSize() {
    struct stat status;
    return ::fstat(m_file, &status) == 0 ? status.st_size : 0;
}

std::uint64_t CZQFileStream::__ReadAt(std::uint64_t position, void* buffer, std::uint64_t length) {
    auto* to = static_cast<unsigned char*>(buffer);
    std::uint64_t done = 0;
    while (done < length) {
        const ssize_t count = ::pread(m_file, to + done, length - done, static_cast<off_t>(position + done));
        if (count <= 0)
            break;
        done += count;
    }
    SubstituteBytes(to, to, done);
    return done;
}

std::uint64_t CZQFileStream::Read(void* buffer, std::uint64_t length) {
    auto* to = static_cast<char*>(buffer);
    std::uint64_t done = 0;
    if (length < m_ahead.size() && m_position - m_aheadStart >= m_aheadLength) {
        m_aheadStart = m_position;
        m_aheadLength = __ReadAt(m_position, m_ahead.data(), m_ahead.size());
    }
    if (m_position - m_aheadStart < m_aheadLength) {
        done = std::min(length, m_aheadStart + m_aheadLength - m_position);
        std::memcpy(to, m_ahead.data() + (m_position - m_aheadStart), done);
    }
    if (done < length)
        done += __ReadAt(m_position + done, to + done, length - done);
    m_position += done;
    return done;
}

void CZQFileStream::Close() {
    if (m_file >= 0)
        ::close(m_file);
    m_file = -1;
    m_position = m_aheadLength = 0;
}

bool CZQFileStream::IsFailed() {
    return m_file < 0;
}

void CZQFileStream::Seek(std::uint64_t position) {
    m_position = position;
}

std::int64_t CZQFileStream::TellPos() {
    return static_cast<std::int64_t>(m_position);
}

std::uint64_t CZQFileStream::Write(const void* buffer, std::uint64_t length) {
    const auto* from = static_cast<const unsigned char*>(buffer);
    unsigned char stored[16384];
    m_aheadLength = 0;
    std::uint64_t done = 0;
    while (done < length) {
        const std::uint64_t part = std::min<std::uint64_t>(length - done, sizeof stored);
        SubstituteBytes(from + done, stored, part);
        const ssize_t count = ::pwrite(m_file, stored, part, static_cast<off_t>(m_position));
        if (count <= 0)
            break;
        done += count;
        m_position += count;
    }
    return done;
}

void CZQFileStream::Seek(std::uint64_t offset, std::uint64_t origin) {
    if (origin == 0)
        m_position = offset;
    else if (origin == 2)
        m_position = GetSize() + offset;
}

void CZQFileStream::Reduce(std::uint64_t length) {
    if (m_file >= 0)
        boost::filesystem::resize_file(Varnu::CCodecConvertHelper::UnicodeToUtf8(m_path), length);
    Open(m_path, false);
}
