/*
 * Builds the paths of the program's folders and files, and creates the folders that it writes to
 * when someone asks for them. Executable and resource folders come from the toolkit's path service
 * as they are. The data folder and the plug-in folder go through Made, which restricts access to
 * the owner; the temporary folders go through CheckFolderExists, which sets no mode.
 */
#include "DllUIWrapper/platform/GlobalPathManager.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/PathUtils.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/viewkit/Services.h"

#include <boost/filesystem.hpp>

#include <ctime>
#include <sys/stat.h>

namespace Varnu {

namespace {

namespace fs = boost::filesystem;

ZQ::Services::INativePathService* Paths() {
    return CDllApplication::GetServices()->GetPathService();
}

// Makes this one folder but not its parents. Nobody else may look in, since the person's mail lies there; one
// that comes from a backup may be open to all. Whoever uses it finds out when that failed.
std::wstring Made(std::wstring folder) {
    const std::string path = CCodecConvertHelper::UnicodeToUtf8(folder);
    struct stat status {};
    // mkdir also fails when the folder is already there, so its mode is looked at then. With 0755
    // the bits of group and others are set, and chmod leaves 0700; the owner's own bits stay as
    // they were.
    if (mkdir(path.c_str(), S_IRWXU) != 0 && stat(path.c_str(), &status) == 0 &&
        (status.st_mode & (S_IRWXG | S_IRWXO)))
        chmod(path.c_str(), status.st_mode & S_IRWXU);
    return folder;
}

} // namespace

std::wstring CGlobalPathManager::GetExeFolder() {
    return Paths()->GetExecutableFolder();
}

std::wstring CGlobalPathManager::GetResourceFolder() {
    return Paths()->GetResourceFolder();
}

std::wstring CGlobalPathManager::GetResFolderFile(const std::string& name) {
    return PathUtils::Combine(GetResourceFolder(), name);
}

std::wstring CGlobalPathManager::GetAppDataFolder() {
    return Made(PathUtils::Combine(Paths()->GetAppDataFolder(), "Zorvan"));
}

std::wstring CGlobalPathManager::GetAppFolderFile(const std::string& name) {
    return PathUtils::Combine(GetAppDataFolder(), name);
}

std::wstring CGlobalPathManager::GetJSPlugInFolder() {
    // GetAppFolderFile has made the data folder by now, which matters because Made doesn't create
    // parents.
    return Made(GetAppFolderFile("jsplugin"));
}

std::wstring CGlobalPathManager::GetShellIconFolder() {
    const std::wstring folder = GetAppFolderFile("icon");
    FileActionUtils::CheckFolder(folder);
    return folder;
}

std::wstring CGlobalPathManager::GetTempFile(const std::string& name) {
    boost::system::error_code error;
    const fs::path folder = fs::temp_directory_path(error);
    // The system's temporary folder comes first; the program's own "tmp" serves only when the
    // system names none that can be used.
    if (!error)
        return PathUtils::Combine(CCodecConvertHelper::Utf8ToUnicode(folder.string()), name);
    const std::wstring own = GetAppFolderFile("tmp");
    CheckFolderExists(own);
    return PathUtils::Combine(own, name);
}

std::wstring CGlobalPathManager::GetTempFile(const std::wstring& name) {
    return GetTempFile(CCodecConvertHelper::UnicodeToUtf8(name));
}

std::wstring CGlobalPathManager::GetAppTempFolder(bool unique) {
    std::wstring folder = GetAppFolderFile("temp");
    // The subfolder is named after the current time in whole seconds, such as temp/1700000000. It
    // is made together with its parent.
    if (unique)
        folder = PathUtils::Combine(folder, std::to_string(std::time(nullptr)));
    CheckFolderExists(folder);
    return folder;
}

std::wstring CGlobalPathManager::GetAppTempFolderFile(const std::string& name, bool unique) {
    return PathUtils::Combine(GetAppTempFolder(unique), name);
}

std::wstring CGlobalPathManager::GetAppTempFolderFile(const std::wstring& name, bool unique) {
    return PathUtils::Combine(GetAppTempFolder(unique), name);
}

bool CGlobalPathManager::CheckFolderExists(const std::wstring& folder) {
    boost::system::error_code error;
    // Creates missing parents, too. A folder that already exists is no error, so the result is
    // true for it as well.
    fs::create_directories(CCodecConvertHelper::UnicodeToUtf8(folder), error);
    return !error;
}

} // namespace Varnu
