#pragma once

#include "kernel/Export.h"

#include <string>

namespace Varnu {

// The system's folders as they are: nothing is created. Narrow names are UTF-8. Any thread.
class ZORVAN_API PlatformPathManager {
public:
    static std::wstring GetResourceFolder();
    static std::wstring GetExeFolder();
    static std::wstring GetResFolderFile(const std::string& name);
    static std::wstring GetAppNamedWriteDataFolder();
    static std::wstring GetTmpFolderFile(const std::string& name);
};

} // namespace Varnu
