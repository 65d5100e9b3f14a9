#pragma once

#include "packfs/IFileStream.h"

#include <array>
#include <string>

// A package's file. On disk every byte is stored substituted; callers see the plain bytes.
class ZORVAN_API CZQFileStream : public IFileStream {
public:
    CZQFileStream() = default;
    CZQFileStream(const CZQFileStream&) = delete;
    CZQFileStream& operator=(const CZQFileStream&) = delete;
    ~CZQFileStream() override;

    bool Open(const std::wstring& path, bool readOnly);
    bool Create(const std::wstring& path); // empties an existing file
    bool OpenOrCreate(const std::wstring& path);

    std::int64_t GetSize() override;
    std::uint64_t Read(void* buffer, std::uint64_t length) override;
    void Close() override;
    bool IsFailed() override;
    void Seek(std::uint64_t position) override;
    std::int64_t TellPos() override;
    std::uint64_t Write(const void* buffer, std::uint64_t length) override;
    void Seek(std::uint64_t offset, std::uint64_t origin) override;
    // Leaves the file open for reading and writing. Throws what the file-system library throws when the file
    // can't be cut.
    void Reduce(std::uint64_t length) override;
    void Flush() override {} // nothing is held back: Write hands its bytes to the system

private:
    bool __Open(const std::wstring& path, int flags);
    std::uint64_t __ReadAt(std::uint64_t position, void* buffer, std::uint64_t length);

    int m_file = -1;
    std::uint64_t m_position = 0;
    std::wstring m_path;

    // Small reads take a stretch of the file at once: a record's header is followed by its text and content,
    // and often by the record that is read next.
    std::array<unsigned char, 16384> m_ahead;
    std::uint64_t m_aheadStart = 0, m_aheadLength = 0;
};
