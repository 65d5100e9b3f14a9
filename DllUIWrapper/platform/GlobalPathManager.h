#pragma once

#include <string>

namespace Varnu {

// The program's folders, made on demand, and files in them. Narrow names are UTF-8. A name that comes from
// outside has to be a clean file name, since paths are folded. Any thread.
class CGlobalPathManager {
public:
    static std::wstring GetExeFolder();
    static std::wstring GetResourceFolder();
    static std::wstring GetResFolderFile(const std::string& name);

    static std::wstring GetAppDataFolder(); // the person's data of this product
    static std::wstring GetAppFolderFile(const std::string& name);
    static std::wstring GetJSPlugInFolder();
    static std::wstring GetShellIconFolder(); // throws when it can't be made

    // In the system's temporary folder, or in one of ours when the system has none.
    static std::wstring GetTempFile(const std::string& name);
    static std::wstring GetTempFile(const std::wstring& name);
    // Inside the data folder; a unique one is named after the current second.
    static std::wstring GetAppTempFolder(bool unique);
    static std::wstring GetAppTempFolderFile(const std::string& name, bool unique);
    static std::wstring GetAppTempFolderFile(const std::wstring& name, bool unique);

    static bool CheckFolderExists(const std::wstring& folder); // makes it when it is missing
};

} // namespace Varnu
