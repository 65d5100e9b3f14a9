/*
 * Guards one package with one mutex. The opening methods make a new package object, try it and
 * pass it to __Hold, which keeps it only on success. From then on m_files tells that a package is
 * open: the operations test it under the lock before they use it, and Free clears it.
 */
#include "DllUIWrapper/helper/file/FileSystemWrapper.h"

namespace {
constexpr int kSlotsPerBlock = 30;
}

CFileSystemWrapper::~CFileSystemWrapper() {
    Free();
}

// The caller holds the mutex. A package that didn't open goes away with the parameter, and the
// members stay as they were.
bool CFileSystemWrapper::__Hold(PackagePointer<IFileFileSystem> package, bool opened) {
    if (!opened)
        return false;
    // Asked for before the move, after which `package` no longer holds the object.
    m_files = package->QueryInterface("IFileSystem");
    m_package = std::move(package);
    return true;
}

bool CFileSystemWrapper::Open(const std::wstring& path, bool readOnly) {
    const std::lock_guard lock(m_mutex);
    if (m_files)
        return false;
    PackagePointer<IFileFileSystem> package(CreateFileFileSystem());
    const bool opened = package->Open(path.c_str(), readOnly);
    return __Hold(std::move(package), opened);
}

// Doesn't refuse while a package is held: the new one takes its place once it has been created,
// and until then, or when that fails, the old one stays.
bool CFileSystemWrapper::Create(const std::wstring& path) {
    const std::lock_guard lock(m_mutex);
    PackagePointer<IFileFileSystem> package(CreateFileFileSystem());
    const bool created = package->Create(path.c_str(), kSlotsPerBlock);
    return __Hold(std::move(package), created);
}

bool CFileSystemWrapper::OpenOrCreate(const std::wstring& path) {
    const std::lock_guard lock(m_mutex);
    if (m_files)
        return false;
    PackagePointer<IFileFileSystem> package(CreateFileFileSystem());
    const bool opened = package->OpenOrCreate(path.c_str(), kSlotsPerBlock);
    return __Hold(std::move(package), opened);
}

bool CFileSystemWrapper::IsNull() {
    const std::lock_guard lock(m_mutex);
    return !m_files;
}

void CFileSystemWrapper::Free() {
    const std::lock_guard lock(m_mutex);
    // Cleared together with its owner, as it points into m_package and would dangle.
    m_files = nullptr;
    m_package.reset();
}

bool CFileSystemWrapper::GetEnum(IFileItemEnum** out) {
    const std::lock_guard lock(m_mutex);
    return m_files && m_files->GetEnum(out);
}

bool CFileSystemWrapper::IsExists(const std::string& name) {
    const std::lock_guard lock(m_mutex);
    return m_files && m_files->IsExists(name.c_str());
}

bool CFileSystemWrapper::IsEmptyEntry(const std::string& name) {
    const std::lock_guard lock(m_mutex);
    IFileContentItem* item = nullptr;
    // Reading such an entry succeeds but hands out no item. If there is one, the temporary pointer
    // takes it over and frees it at once.
    return m_files && m_files->Read(name.c_str(), &item) && !PackagePointer<IFileContentItem>(item);
}

bool CFileSystemWrapper::Write(const std::string& name, const std::string& metaName, const void* data,
                               int length) {
    const std::lock_guard lock(m_mutex);
    return m_files && length >= 0 &&
           m_files->AddOrReplaceEx(name.c_str(), metaName.c_str(), nullptr, static_cast<const char*>(data),
                                   length);
}

bool CFileSystemWrapper::Replace(const std::string& name, const std::string& metaName, const void* data,
                                 int length) {
    const std::lock_guard lock(m_mutex);
    return m_files && length >= 0 &&
           m_files->Replace(name.c_str(), metaName.c_str(), static_cast<const char*>(data), length);
}

bool CFileSystemWrapper::Delete(const std::string& name) {
    const std::lock_guard lock(m_mutex);
    return m_files && m_files->Delete(name.c_str());
}

void CFileSystemWrapper::Rebuild() {
    const std::lock_guard lock(m_mutex);
    if (m_files)
        m_files->Rebuild();
}

// The lock covers only the reading of the item; ReadEx copies the bytes out of it afterwards,
// without the lock.
PackagePointer<IFileContentItem> CFileSystemWrapper::__ReadItem(const std::string& name) {
    const std::lock_guard lock(m_mutex);
    IFileContentItem* item = nullptr;
    if (m_files)
        m_files->Read(name.c_str(), &item);
    return PackagePointer<IFileContentItem>(item);
}
