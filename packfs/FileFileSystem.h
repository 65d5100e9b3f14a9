#pragma once

#include "packfs/FileSystem.h"

#include <string>

namespace FSNS {

// A package in a file.
class CFileFileSystem : public CFileSystem, public IFileFileSystem {
public:
    bool Open(const wchar_t* path, bool readOnly) override;
    bool Create(const wchar_t* path, int slotsPerBlock) override;
    bool OpenOrCreate(const wchar_t* path, int slotsPerBlock) override;
    void Release() override { delete this; }
    IFileSystem* QueryInterface(const char* name) override;
    void Rebuild() override;

private:
    std::wstring m_path;
    bool m_readOnly = false;
};

} // namespace FSNS
