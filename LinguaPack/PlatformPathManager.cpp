#include "LinguaPack/PlatformPathManager.h"

#include "DllUIWrapper/helper/file/PathUtils.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/viewkit/Services.h"

namespace Varnu {

namespace {
ZQ::Services::INativePathService* Paths() {
    return CDllApplication::GetServices()->GetPathService();
}
} // namespace

std::wstring PlatformPathManager::GetResourceFolder() {
    return Paths()->GetResourceFolder();
}

std::wstring PlatformPathManager::GetExeFolder() {
    return Paths()->GetExecutableFolder();
}

std::wstring PlatformPathManager::GetResFolderFile(const std::string& name) {
    return PathUtils::Combine(GetResourceFolder(), name);
}

std::wstring PlatformPathManager::GetAppNamedWriteDataFolder() {
    return PathUtils::Combine(Paths()->GetAppDataFolder(), "Zorvan");
}

std::wstring PlatformPathManager::GetTmpFolderFile(const std::string& name) {
    return PathUtils::Combine(Paths()->GetTempFolder(), name);
}

} // namespace Varnu
