#pragma once

#include "DllUIWrapper/helper/file/FileSystemWrapper.h"
#include "kernel/MiniStream.h"

#include <boost/shared_ptr.hpp>

#include <string>

namespace Varnu {

// A resource as the browser takes it.
struct FileMetaInfo_t {
    std::string mimeType;
    CMiniComPointerT<IMiniStream> stream;
};

// One of the packages that come with the program; it is never written. Any thread.
class CResourceFileSystem {
public:
    // 0 is "config.fs", 1 "web.fs", 2 "plugin.fs".
    explicit CResourceFileSystem(int kind);
    virtual ~CResourceFileSystem() = default;

    // Null when there is no such entry.
    boost::shared_ptr<FileMetaInfo_t> GetFile(const std::string& name);
    // All entries as one script, in the order of the package.
    boost::shared_ptr<FileMetaInfo_t> GetFiles();

private:
    std::mutex m_mutex; // one reader at a time, also over several entries
    CFileSystemWrapper m_package;
};

} // namespace Varnu

namespace G {
Varnu::CResourceFileSystem* ConfigFileSystem();
Varnu::CResourceFileSystem* ResourceFileSystem();
Varnu::CResourceFileSystem* PluginFileSystem();
} // namespace G
