#pragma once

#include "DllUIWrapper/helper/file/FileSystemWrapper.h"

namespace Varnu::ThirdP {

// A package that its one owner reads and changes: here an added entry takes the place of the old one.
class CVarnuFileSystem {
public:
    virtual ~CVarnuFileSystem() = default;

    bool Open(const std::wstring& path, bool readOnly) { return m_package.Open(path, readOnly); }
    bool Create(const std::wstring& path) { return m_package.Create(path); }
    bool OpenOrCreate(const std::wstring& path) { return m_package.OpenOrCreate(path); }
    bool IsOpen() { return !m_package.IsNull(); }
    void Close() { m_package.Free(); }

    bool IsExists(const std::string& name) { return m_package.IsExists(name); }
    bool IsEmptyEntry(const std::string& name) { return m_package.IsEmptyEntry(name); }
    bool Add(const std::string& name, const std::string& metaName, const void* data, int length) {
        return m_package.Replace(name, metaName, data, length);
    }
    bool Delete(const std::string& name) { return m_package.Delete(name); }
    // T is std::string or std::vector<unsigned char>.
    template <class T>
    bool Load(const std::string& name, std::string& metaName, T& content) {
        return m_package.ReadEx(name, metaName, content);
    }

private:
    CFileSystemWrapper m_package;
};

} // namespace Varnu::ThirdP
