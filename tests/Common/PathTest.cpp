/*
 * Checks where the program keeps its own and its temporary files, and that asking for a folder
 * also makes it. The tests work on the real file system and on the environment of the process, so
 * they put back what they change there.
 */
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <optional>

using Varnu::CGlobalPathManager;
using Varnu::FileActionUtils;

namespace {

std::wstring Below(const std::wstring& folder, const wchar_t* name) {
    return folder + L"/" + name;
}

TEST(PathTest, FoldersAreMadeWhenTheyAreAskedFor) {
    const std::wstring data = CGlobalPathManager::GetAppDataFolder();
    EXPECT_EQ(FileActionUtils::GetFileName(data), L"Zorvan");
    const std::filesystem::path path = Varnu::CCodecConvertHelper::UnicodeToUtf8(data);
    // Removes the folder with its content, so that the next call has to make it anew.
    std::filesystem::remove_all(path);
    EXPECT_EQ(CGlobalPathManager::GetAppDataFolder(), data);
    EXPECT_EQ(status(path).permissions(), std::filesystem::perms::owner_all);
    // Gives others access to the folder; the next call must take it away again and leave only the
    // owner's rights (0700).
    permissions(path, std::filesystem::perms(0755)); // as after restoring a backup
    EXPECT_EQ(CGlobalPathManager::GetAppDataFolder(), data);
    EXPECT_EQ(status(path).permissions(), std::filesystem::perms::owner_all);
    EXPECT_EQ(CGlobalPathManager::GetJSPlugInFolder(), Below(data, L"jsplugin"));
    EXPECT_EQ(CGlobalPathManager::GetShellIconFolder(), Below(data, L"icon"));
    EXPECT_EQ(CGlobalPathManager::GetAppTempFolder(false), Below(data, L"temp"));
    // The empty name stands for the data folder itself; the other folders were made by the calls
    // above.
    for (const wchar_t* name : {L"", L"jsplugin", L"icon", L"temp"})
        EXPECT_TRUE(FileActionUtils::IsExists(Below(data, name)));

    // With true the path lies somewhere below temp. Its folder is made at once, but the file is
    // left to the caller.
    const std::wstring unique = CGlobalPathManager::GetAppTempFolderFile(L"附件.txt", true);
    EXPECT_TRUE(FileActionUtils::IsInFolder(unique, Below(data, L"temp")));
    EXPECT_FALSE(FileActionUtils::IsExists(unique));
    const std::wstring folder = unique.substr(0, unique.rfind(L'/'));
    EXPECT_TRUE(FileActionUtils::IsExists(folder));

    const std::wstring resources = CGlobalPathManager::GetResourceFolder();
    EXPECT_EQ(CGlobalPathManager::GetResFolderFile("语言/x"), Below(resources, L"语言/x"));
    // No folder can be created below /proc, so this must report failure.
    EXPECT_FALSE(CGlobalPathManager::CheckFolderExists(L"/proc/none"));
}

TEST(PathTest, TemporaryFilesMoveIntoTheDataFolderWhenTheSystemHasNoFolderForThem) {
    const char* set = std::getenv("TMPDIR");
    // A copy is needed because setenv may invalidate the pointer that getenv returned.
    const std::optional<std::string> former = set ? std::optional<std::string>(set) : std::nullopt;
    setenv("TMPDIR", "/usr", 1);
    EXPECT_EQ(CGlobalPathManager::GetTempFile("a.txt"), L"/usr/a.txt");
    // As this folder does not exist, the path moves to tmp in the data folder, which is not the
    // temp used by GetAppTempFolder.
    setenv("TMPDIR", "/missing", 1);
    const std::wstring own = Below(CGlobalPathManager::GetAppDataFolder(), L"tmp");
    EXPECT_EQ(CGlobalPathManager::GetTempFile(L"a.txt"), Below(own, L"a.txt"));
    EXPECT_TRUE(FileActionUtils::IsExists(own));
    // Restores the former value, or removes the variable if there was none, since later tests
    // share the environment.
    former ? setenv("TMPDIR", former->c_str(), 1) : unsetenv("TMPDIR");
}

} // namespace
