#pragma once

#include "packfs/IFileStream.h"

#include <vector>

// The plain bytes of a package that lies in memory. They stay below 2 GiB.
class ZORVAN_API CMemoryStream : public IFileStream {
public:
    void Create() {}
    void Open(const void* data, std::uint64_t length); // copies the bytes
    const void* GetData() const { return m_data.empty() ? nullptr : m_data.data(); }
    std::uint64_t GetDataLength() const { return m_data.size(); }

    std::int64_t GetSize() override { return std::ssize(m_data); }
    std::uint64_t Read(void* buffer, std::uint64_t length) override;
    void Close() override { m_position = 0; }
    bool IsFailed() override { return false; }
    void Seek(std::uint64_t position) override { m_position = position; }
    std::int64_t TellPos() override { return static_cast<std::int64_t>(m_position); }
    std::uint64_t Write(const void* buffer, std::uint64_t length) override;
    void Seek(std::uint64_t offset, std::uint64_t origin) override;
    void Reduce(std::uint64_t length) override { m_data.resize(length); }
    void Flush() override {}

private:
    std::vector<unsigned char> m_data;
    std::uint64_t m_position = 0;
};
