#pragma once

#include <string>

namespace Varnu {

// Whole files by plain or by packed path. A packed path names an entry of a package: the package's path, "@",
// the entry's name, split at the last "@". Any thread.
class FSOrFileContentHelper {
public:
    // A plain file of exactly this path comes first, since folders may have an "@" in their names. Empty when
    // nothing can be read.
    static std::string Load(const std::wstring& path);
    // Writes plain files only: false when no "/" follows the last "@".
    static bool Save(const std::wstring& path, const std::string& content);
};

} // namespace Varnu
