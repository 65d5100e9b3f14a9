/*
 * Splits a path at its last "@" into package and entry, or loads it as a plain file.
 */
#include "Postwerk/helper/FileSystemUtils.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/FileSystemWrapper.h"

namespace Varnu {

bool FileSystemUtils::GetContent(const std::wstring& path, std::string& content) {
    const std::size_t at = path.rfind(L'@');
    // "/res/tpl.fs@en/a.tpl" gives the package "/res/tpl.fs" and the entry "en/a.tpl".
    const bool packed = at != std::wstring::npos && path.rfind(L'/', at) != std::wstring::npos;
    const std::wstring name = packed ? path.substr(at + 1) : std::wstring();
    // With nothing after the "@", the package's own bytes are loaded. An empty file counts as a
    // failure.
    if (name.empty()) {
        content = FileContentHelper::Load(packed ? path.substr(0, at) : path);
        return !content.empty();
    }
    CFileSystemWrapper package;
    return package.Open(path.substr(0, at), true) &&
           package.Read(CCodecConvertHelper::UnicodeToUtf8(name), content);
}

} // namespace Varnu
