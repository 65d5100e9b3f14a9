#pragma once

#include "packfs/IFileStream.h"

namespace FSNS {

// Moves whole structures between a package and memory: true only when every byte went.
class CFileSystemReadInfo {
public:
    explicit CFileSystemReadInfo(IFileStream& stream) : m_stream(stream) {}

    bool ReadBytes(std::uint64_t offset, void* to, std::uint64_t length) {
        m_stream.Seek(offset);
        return m_stream.Read(to, length) == length;
    }
    bool WriteBytes(std::uint64_t offset, const void* from, std::uint64_t length) {
        m_stream.Seek(offset);
        return m_stream.Write(from, length) == length;
    }
    template <class T>
    bool Read(std::uint64_t offset, T& value) {
        return ReadBytes(offset, &value, sizeof value);
    }
    template <class T>
    bool Write(std::uint64_t offset, const T& value) {
        return WriteBytes(offset, &value, sizeof value);
    }

private:
    IFileStream& m_stream;
};

} // namespace FSNS
