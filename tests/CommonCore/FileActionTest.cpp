#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/PathUtils.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace fs = std::filesystem;
using Varnu::FileActionUtils;
using Varnu::FileContentHelper;
using Varnu::PathUtils;

namespace {

TEST(FileActionTest, CombineJoinsAndFoldsPaths) {
    const std::tuple<std::wstring, std::wstring, std::wstring> cases[] = {
        {L"/a/b", L"../c", L"/a/c"}, {L"/a", L"b/./c", L"/a/b/c"},
        {L"/a", L"/x", L"/a/x"},     {L"/a/", L"x", L"/a/x"},
        {L"", L"x", L"x"},           {L"/数据", L"邮件 1", L"/数据/邮件 1"}};
    for (const auto& [base, part, expected] : cases)
        EXPECT_EQ(PathUtils::Combine(base, part), expected);
    EXPECT_EQ(PathUtils::Combine(L"/a", "语言", "x.fs@cn"), L"/a/语言/x.fs@cn");
}

TEST(FileActionTest, CopiesFromAnotherFileSystemAndKeepsTheTargetOnFailure) {
    const std::string source = "/dev/shm/copy-test-" + std::to_string(getpid());
    const std::string content(700'000, 'x');
    ASSERT_TRUE(FileContentHelper::Save(source, content));
    FileContentHelper::Save("copied", "old");
    const std::wstring from(source.begin(), source.end());
    EXPECT_TRUE(FileActionUtils::CopyFileToFile(from, L"copied"));
    fs::remove(source);
    EXPECT_FALSE(FileActionUtils::CopyFileToFile(from, L"copied"));
    EXPECT_TRUE(FileContentHelper::Load("copied") == content);
}

TEST(FileActionTest, NamesAndExtensions) {
    const std::tuple<std::wstring, std::wstring, std::wstring> cases[] = {
        {L"/a/b.tar.gz", L"b.tar.gz", L".gz"},
        {L"/a.b/name", L"name", L""},
        {L"/a/.x", L".x", L".x"},
        {L"/a/", L".", L""},
        {L"..", L"..", L""},
        {L"邮件.附", L"邮件.附", L".附"}};
    for (const auto& [path, name, extension] : cases) {
        EXPECT_EQ(FileActionUtils::GetFileName(path), name);
        EXPECT_EQ(FileActionUtils::GetExt(path), extension);
    }
    EXPECT_EQ(FileActionUtils::GetExt(std::string("邮件.附")), ".附");
}

TEST(FileActionTest, NamesOfOthersLeadNowhereAndHideNothing) {
    const std::pair<std::string, std::string> cases[] = {{"../../a.txt", "a.txt"},
                                                         {"C:\\a.txt", "a.txt"},
                                                         {"Bill 11/2026.pdf", "Bill 11_2026.pdf"},
                                                         {".xsessionrc", "xsessionrc"},
                                                         {"a\u202efdp.sh", "afdp.sh"},
                                                         {"\u2066.profile", "profile"},
                                                         {"..bashrc", "bashrc"},
                                                         {"\x01.profile", "profile"},
                                                         {"..", ""},
                                                         {"a/", ""}};
    for (const auto& [name, expected] : cases)
        EXPECT_EQ(FileActionUtils::GetSafeFileName(name), expected);
}

TEST(FileActionTest, OnlyParentsCountAsFolders) {
    EXPECT_TRUE(FileActionUtils::IsInFolder(L"/a/b/c.txt", L"/a"));
    EXPECT_TRUE(FileActionUtils::IsInFolder(L"/a/b/c.txt", L"/a/b"));
    EXPECT_FALSE(FileActionUtils::IsInFolder(L"/a/b", L"/a/b"));
    EXPECT_FALSE(FileActionUtils::IsInFolder(L"/a/bc", L"/a/b"));
    EXPECT_FALSE(FileActionUtils::IsInFolder(L"/a/b", L"/a/"));
}

TEST(FileActionTest, ReadableSizesChangeUnitJustAboveTheStep) {
    const std::pair<int, const char*> cases[] = {{-1, "-1 Bytes"},   {1024, "1024 Bytes"},
                                                 {1025, "1.0 K"},    {1048576, "1024.0 K"},
                                                 {1048577, "1.0 M"}, {1572864, "1.5 M"}};
    for (const auto& [bytes, text] : cases)
        EXPECT_EQ(FileActionUtils::GetReadableSize(bytes), text);
}

TEST(FileActionTest, CopiesWritesAndDeletes) {
    fs::remove_all("actions");
    FileActionUtils::CheckFolder(L"actions/新/folder");
    FileActionUtils::CheckFolder(L"actions/新/folder");
    const std::wstring from = L"actions/新/from", to = L"actions/新/folder/to";
    FileActionUtils::WriteToDisk(from, "content");
    FileActionUtils::WriteToDisk(to, std::vector<unsigned char>{'o', 'l', 'd'});
    EXPECT_TRUE(FileActionUtils::CopyFileToFile(from, to));
    EXPECT_EQ(FileContentHelper::Load(to), "content");
    FileActionUtils::WriteToDisk(to, std::string());
    EXPECT_EQ(FileContentHelper::Load(to), "content");
    EXPECT_TRUE(FileActionUtils::CopyFileToFile(from, from));
    EXPECT_EQ(FileContentHelper::Load(from), "content");

    FileActionUtils::DeleteFile(from);
    FileActionUtils::DeleteFile(from);
    FileActionUtils::DeleteFile(L"actions/新");
    EXPECT_FALSE(FileActionUtils::IsExists(from));
    EXPECT_TRUE(FileActionUtils::IsExists(L"actions/新"));
    EXPECT_FALSE(FileActionUtils::CopyFileToFile(from, to));
    EXPECT_THROW(FileActionUtils::CheckFolder(to + L"/below"), std::exception);
}

} // namespace
