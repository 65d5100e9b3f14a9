#include "Postwerk/helper/ResourceFileSystem.h"

#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/MemoryFileStream.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/helper/MimeUtils.h"

#include <boost/make_shared.hpp>

#include <iterator>

namespace Varnu {
namespace {

boost::shared_ptr<FileMetaInfo_t> MakeResource(std::string mimeType, std::string content) {
    const auto bytes = boost::make_shared<std::string>(std::move(content));
    return boost::make_shared<FileMetaInfo_t>(std::move(mimeType), new CMemoryFileStream(bytes));
}

} // namespace

CResourceFileSystem::CResourceFileSystem(int kind) {
    static const char* const names[] = {"config.fs", "web.fs", "plugin.fs"};
    if (kind >= 0 && kind < int(std::size(names)))
        m_package.Open(CGlobalPathManager::GetResFolderFile(names[kind]), true);
}

boost::shared_ptr<FileMetaInfo_t> CResourceFileSystem::GetFile(const std::string& name) {
    const std::lock_guard lock(m_mutex);
    std::string content;
    if (!m_package.Read(name, content))
        return nullptr;
    return MakeResource(MimeUtils::GetMimeType(FileActionUtils::GetExt(name)), std::move(content));
}

boost::shared_ptr<FileMetaInfo_t> CResourceFileSystem::GetFiles() {
    const std::lock_guard lock(m_mutex);
    std::string all;
    IFileItemEnum* entries = nullptr;
    if (m_package.GetEnum(&entries)) {
        for (const PackagePointer<IFileItemEnum> entry(entries); !entry->IsEnd(); entry->Next()) {
            std::string content;
            m_package.Read(entry->GetFileName(), content);
            all += content;
        }
    }
    return MakeResource("application/x-javascript", std::move(all));
}

} // namespace Varnu

Varnu::CResourceFileSystem* G::ConfigFileSystem() {
    static Varnu::CResourceFileSystem package(0);
    return &package;
}

Varnu::CResourceFileSystem* G::ResourceFileSystem() {
    static Varnu::CResourceFileSystem package(1);
    return &package;
}

Varnu::CResourceFileSystem* G::PluginFileSystem() {
    static Varnu::CResourceFileSystem package(2);
    return &package;
}
