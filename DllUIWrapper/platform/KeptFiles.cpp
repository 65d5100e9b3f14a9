#include "DllUIWrapper/platform/KeptFiles.h"

#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/PathUtils.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"

#include <map>

namespace Varnu {

std::wstring CKeptFiles::Store(const std::string& name, const std::string& content) {
    const std::string ending = FileActionUtils::GetExt(name);
    const std::string stem = name.substr(0, name.size() - ending.size());
    std::wstring path = CGlobalPathManager::GetAppTempFolderFile(name, false);
    for (int number = 2; FileActionUtils::IsExists(path); ++number)
        path = CGlobalPathManager::GetAppTempFolderFile(stem + "_" + std::to_string(number) + ending, false);
    return !content.empty() && FileContentHelper::Save(path, content) ? path : L"";
}

std::wstring CKeptFiles::Copy(const std::wstring& source) {
    static std::map<std::wstring, std::wstring> sources; // by the path of their copy
    const std::wstring name = FileActionUtils::GetFileName(source);
    const std::wstring folder = CGlobalPathManager::GetAppTempFolder(true);
    std::wstring path = PathUtils::Combine(folder, name);
    for (int number = 2; FileActionUtils::IsExists(path) && sources[path] != source; ++number) {
        const std::wstring further = PathUtils::Combine(folder, std::to_wstring(number));
        CGlobalPathManager::CheckFolderExists(further);
        path = PathUtils::Combine(further, name);
    }
    if (!FileActionUtils::CopyFileToFile(source, path))
        return {};
    sources[path] = source;
    return path;
}

bool CKeptFiles::IsKept(const std::wstring& path) {
    const std::wstring folded = PathUtils::Combine(path, "");
    return folded == path && FileActionUtils::IsInFolder(path, CGlobalPathManager::GetAppTempFolder(false));
}

} // namespace Varnu
