#include "packfs/FileFileSystem.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/file/SafeFileHelper.h"
#include "packfs/ByteSubstitution.h"
#include "packfs/MemoryStream.h"
#include "packfs/ZQFileStream.h"

#include <string_view>

namespace FSNS {

bool CFileFileSystem::Open(const wchar_t* path, bool readOnly) {
    auto file = std::make_unique<CZQFileStream>();
    m_path = path;
    m_readOnly = readOnly;
    if (!file->Open(m_path, readOnly) || !__OpenOn(std::move(file)))
        return false;
    if (!readOnly)
        __ClearBeyondEnd(); // a content that was cut off shall not seem to be there
    return true;
}

bool CFileFileSystem::Create(const wchar_t* path, int slotsPerBlock) {
    auto file = std::make_unique<CZQFileStream>();
    m_path = path;
    m_readOnly = false;
    return __IsSlotCount(slotsPerBlock) && file->Create(m_path) && __CreateOn(std::move(file), slotsPerBlock);
}

bool CFileFileSystem::OpenOrCreate(const wchar_t* path, int slotsPerBlock) {
    auto file = std::make_unique<CZQFileStream>();
    m_path = path;
    m_readOnly = false;
    char first;
    if (!file->OpenOrCreate(m_path) || (file->GetSize() > 0 && file->Read(&first, 1) == 0))
        return false; // what can't be read now may be a package
    if (!__OpenOn(std::move(file)))
        return Create(path, slotsPerBlock);
    __ClearBeyondEnd();
    return true;
}

IFileSystem* CFileFileSystem::QueryInterface(const char* name) {
    return name && std::string_view(name) == "IFileSystem" ? this : nullptr;
}

void CFileFileSystem::Rebuild() {
    CMemoryStream compact;
    if (m_readOnly || !__CopyCompact(compact))
        return;
    std::string stored(static_cast<const char*>(compact.GetData()), compact.GetDataLength());
    SubstituteBytes(stored.data(), stored.data(), stored.size());
    if (Varnu::CSafeFileHelper::Write(Varnu::CCodecConvertHelper::UnicodeToUtf8(m_path), stored))
        Open(std::wstring(m_path).c_str(), false);
}

} // namespace FSNS

IFileFileSystem* CreateFileFileSystem() {
    return new FSNS::CFileFileSystem;
}
