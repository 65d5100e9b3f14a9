/*
 * Checks separate helpers: reading plain files and package entries, serving pages with their type,
 * matching file extensions to MIME types, and limiting how often the sound plays. Each test calls
 * its helper directly and compares the results. The sound test also sets the time that the helpers
 * see and sets it to 0 at its end.
 */
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/file/VarnuFileSystem.h"
#include "Postwerk/helper/FileSystemUtils.h"
#include "Postwerk/helper/MimeUtils.h"
#include "Postwerk/helper/ResourceFileSystem.h"
#include "Postwerk/helper/SoundPlayManager.h"
#include "TestAccounts.h"

#include <gtest/gtest.h>

using namespace Varnu;
using namespace TestAccounts;

namespace {

TEST(FileSystemUtils, ReadsPackedAndPlainPaths) {
    const std::wstring folder = CGlobalPathManager::GetAppDataFolder();
    ThirdP::CVarnuFileSystem package;
    package.Create(folder + L"/pages.fs");
    // 4 is the length of "page" without its closing zero.
    ASSERT_TRUE(package.Add("a.html", "", "page", 4));
    package.Close();

    // After a slash, "@" parts the package from the entry in it. When the package or the entry is
    // missing, the caller's text stays as it was; when a plain file is missing, the text is
    // emptied.
    struct {
        std::wstring path;
        bool found;
        std::string content;
    } const cases[] = {
        {folder + L"/pages.fs@a.html", true, "page"},
        {folder + L"/pages.fs@b.html", false, "before"},
        {folder + L"/none.fs@a.html", false, "before"},
        {folder + L"/none", false, ""},
        {L"pages.fs@a.html", false, ""}, // no slash: a plain file's name
    };
    for (const auto& [path, found, expected] : cases) {
        std::string content = "before";
        EXPECT_EQ(FileSystemUtils::GetContent(path, content), found);
        EXPECT_EQ(content, expected) << CCodecConvertHelper::UnicodeToUtf8(path);
    }
}

std::string Content(const FileMetaInfo_t& file) {
    // Reads at most 100 bytes, enough to recognise a page by its start, and cuts the string to the
    // number that Read reports.
    std::string content(100, 0);
    content.resize(file.stream->Read(content.data(), int(content.size())));
    return content;
}

TEST(ResourceFileSystem, ServesPagesWithTheirType) {
    const auto page = G::ResourceFileSystem()->GetFile("index2.html");
    ASSERT_TRUE(page);
    EXPECT_EQ(page->mimeType, "text/html");
    EXPECT_TRUE(Content(*page).starts_with("<!DOCTYPE html>"));
    EXPECT_FALSE(G::ResourceFileSystem()->GetFile("none.html"));
    EXPECT_FALSE(CResourceFileSystem(3).GetFile("index2.html"));
    // GetFiles has to give a file even where GetFile finds nothing, as its result is used without
    // a check; the stream is then empty.
    EXPECT_EQ(Content(*CResourceFileSystem(3).GetFiles()), "");
}

TEST(MimeUtils, TheFirstFittingTypeCounts) {
    // The extension is looked up with its dot; without it, "jpg" counts as unknown and gets the
    // general type.
    EXPECT_EQ(MimeUtils::GetMimeType(".JPG"), "image/jpeg");
    EXPECT_EQ(MimeUtils::GetMimeType("jpg"), "application/octet-stream");
    // Case doesn't matter in a MIME type, and an unknown type such as font/woff gives ".data".
    EXPECT_EQ(MimeUtils::GetExtByMime("IMAGE/X-PNG"), ".png");
    EXPECT_EQ(MimeUtils::GetExtByMime("text/html"), ".html");
    EXPECT_EQ(MimeUtils::GetExtByMime("message/rfc822"), ".eml");
    EXPECT_EQ(MimeUtils::GetExtByMime("message/delivery-status"), ".txt"); // or nothing would open it
    EXPECT_EQ(MimeUtils::GetMimeType(".eml"), "application/octet-stream"); // which may be encoded
    EXPECT_EQ(MimeUtils::GetExtByMime("font/woff"), ".data");
}

TEST(SoundPlayManager, RingsOnceInSixSeconds) {
    std::vector<bool> rang;
    // The six seconds run from the last ring, not from the last request: 1005 is too early after
    // 1000, 1006 is just late enough, and 1011 is only five seconds after 1006.
    for (const unsigned int time : {1000u, 1005u, 1006u, 1011u}) {
        TimeHelper::SetNow(time);
        rang.push_back(G::SoundPlayManager()->PlaySoundFor(0));
    }
    TimeHelper::SetNow(0);
    EXPECT_EQ(rang, (std::vector{true, false, true, false}));
}

} // namespace
