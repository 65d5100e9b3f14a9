/*
 * Reads a file from disk or out of a package, by the last "@" in its path, and writes to disk
 * only.
 */
#include "DllUIWrapper/helper/file/FSOrFileContentHelper.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/FileSystemWrapper.h"

namespace Varnu {

std::string FSOrFileContentHelper::Load(const std::wstring& path) {
    const std::size_t at = path.rfind(L'@');
    if (at == std::wstring::npos || FileActionUtils::IsExists(path))
        return FileContentHelper::Load(path);
    std::string content;
    CFileSystemWrapper package;
    // For "/data/a.pak@img/x.png" this opens "/data/a.pak" and reads "img/x.png". If opening
    // fails, the content stays empty.
    if (package.Open(path.substr(0, at), true))
        package.Read(CCodecConvertHelper::UnicodeToUtf8(path.substr(at + 1)), content);
    return content;
}

bool FSOrFileContentHelper::Save(const std::wstring& path, const std::string& content) {
    const std::size_t at = path.rfind(L'@');
    if (at != std::wstring::npos && path.find(L'/', at) == std::wstring::npos)
        return false;
    return FileContentHelper::Save(path, content);
}

} // namespace Varnu
