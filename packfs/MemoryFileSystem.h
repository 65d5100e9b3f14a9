#pragma once

#include "packfs/FileSystem.h"
#include "packfs/MemoryStream.h"

namespace FSNS {

// A package in memory, where its bytes lie plain.
class CMemoryFileSystem : public CFileSystem, public IMemoryFileSystem {
public:
    bool Create(int slotsPerBlock) override;
    bool Open(const void* data, int length) override;
    void Release() override { delete this; }
    const void* GetResultData() override { return m_bytes ? m_bytes->GetData() : nullptr; }
    int GetResultLength() override { return m_bytes ? static_cast<int>(m_bytes->GetSize()) : 0; }
    IFileSystem* QueryInterface(const char* name) override;
    void Rebuild() override;

private:
    CMemoryStream* m_bytes = nullptr; // owned by the base
};

} // namespace FSNS
