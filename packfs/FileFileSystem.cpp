#include "packfs/FileFileSystem.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "packfs/ZQFileStream.h"

#include <cstdio>
#include <string_view>

namespace FSNS {

bool CFileFileSystem::Open(const wchar_t* path, bool readOnly) {
    auto file = std::make_unique<CZQFileStream>();
    m_path = path;
    m_readOnly = readOnly;
    return file->Open(m_path, readOnly) && __OpenOn(std::move(file));
}

bool CFileFileSystem::Create(const wchar_t* path, int slotsPerBlock) {
    auto file = std::make_unique<CZQFileStream>();
    m_path = path;
    m_readOnly = false;
    return __IsSlotCount(slotsPerBlock) && file->Create(m_path) && __CreateOn(std::move(file), slotsPerBlock);
}

IFileSystem* CFileFileSystem::QueryInterface(const char* name) {
    return name && std::string_view(name) == "IFileSystem" ? this : nullptr;
}

// The compact package takes the place of the old one only when it is whole.
void CFileFileSystem::Rebuild() {
    if (m_readOnly)
        return;
    const std::wstring compactPath = m_path + L".rebuild";
    const std::string from = Varnu::CCodecConvertHelper::UnicodeToUtf8(compactPath);
    CZQFileStream compact;
    const bool whole = compact.Create(compactPath) && __CopyCompact(compact);
    compact.Close();
    if (whole && std::rename(from.c_str(), Varnu::CCodecConvertHelper::UnicodeToUtf8(m_path).c_str()) == 0)
        Open(std::wstring(m_path).c_str(), false);
    else
        std::remove(from.c_str());
}

} // namespace FSNS

IFileFileSystem* CreateFileFileSystem() {
    return new FSNS::CFileFileSystem;
}
