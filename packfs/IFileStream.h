#pragma once

#include "kernel/Export.h"

#include <cstdint>

// Random access to the bytes of a package. One thread at a time uses a stream.
struct ZORVAN_API IFileStream {
    virtual ~IFileStream() = default;
    virtual std::int64_t GetSize() = 0;
    virtual std::uint64_t Read(void* buffer, std::uint64_t length) = 0; // bytes read
    virtual void Close() = 0;
    virtual bool IsFailed() = 0; // no file is open
    virtual void Seek(std::uint64_t position) = 0;
    virtual std::int64_t TellPos() = 0;
    virtual std::uint64_t Write(const void* buffer, std::uint64_t length) = 0; // bytes written
    virtual void Seek(std::uint64_t offset, std::uint64_t origin) = 0; // 0: from the start, 2: from the end
    virtual void Reduce(std::uint64_t length) = 0;
    virtual void Flush() = 0;
};
