#pragma once

#include "packfs/IFileSystem.h"

#include <mutex>
#include <string>

// Holds one open package, or none. Any thread: each operation has the package for itself. Without an open
// package every operation but the opening ones fails.
class CFileSystemWrapper {
public:
    CFileSystemWrapper() = default;
    CFileSystemWrapper(const CFileSystemWrapper&) = delete;
    CFileSystemWrapper& operator=(const CFileSystemWrapper&) = delete;
    virtual ~CFileSystemWrapper();

    bool Open(const std::wstring& path, bool readOnly); // false while a package is open
    bool Create(const std::wstring& path);              // empties an existing file
    bool OpenOrCreate(const std::wstring& path);        // false while a package is open
    bool IsNull();
    void Free();

    // The enumerator is the caller's, and is used only while no other thread uses the package.
    bool GetEnum(IFileItemEnum** out);
    bool IsExists(const std::string& name);
    // The entry is there and sound, but has no bytes: reading it fails as for a missing one.
    bool IsEmptyEntry(const std::string& name);
    // Adds one more entry even when the name exists.
    bool Write(const std::string& name, const std::string& metaName, const void* data, int length);
    // When it fails, the old entry of that name stays.
    bool Replace(const std::string& name, const std::string& metaName, const void* data, int length);
    bool Delete(const std::string& name);
    void Rebuild();

    // T is std::string or std::vector<unsigned char>.
    template <class T>
    bool ReadEx(const std::string& name, std::string& metaName, T& content) {
        const auto item = __ReadItem(name);
        if (!item)
            return false;
        metaName = item->GetMetaName();
        if (const char* data = item->GetData())
            content.assign(data, data + item->GetLength());
        return true;
    }
    template <class T>
    bool Read(const std::string& name, T& content) {
        std::string metaName;
        return ReadEx(name, metaName, content);
    }

private:
    bool __Hold(PackagePointer<IFileFileSystem> package, bool opened);
    PackagePointer<IFileContentItem> __ReadItem(const std::string& name);

    std::mutex m_mutex;
    PackagePointer<IFileFileSystem> m_package;
    IFileSystem* m_files = nullptr; // of m_package
};
