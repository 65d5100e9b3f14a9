/*
 * Runs the packer as a child process on small source trees and reads back what it leaves: loose
 * files as they are, and each folder ending in .fs as one package. One test packs twice to see
 * what a second run touches, the other has included entries put into pages. The paths are
 * relative, so both write into the working directory.
 */
#include "tests/packfs/Package.h"
#include "tests/support/Files.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <sys/stat.h>

namespace fs = std::filesystem;

namespace {

// A package that is written anew is another file.
ino_t FileId(const fs::path& path) {
    struct stat status;
    return stat(path.c_str(), &status) == 0 ? status.st_ino : 0;
}

using Contents = std::multimap<std::string, std::string>;

Contents Read(const std::string& path) {
    Package package(path);
    // This can't be an ASSERT, which needs a function that returns nothing.
    EXPECT_TRUE(package.Open(true));
    auto all = ReadAll(*package);
    package.path.clear(); // keep the file
    return all;
}

TEST(PackerTest, PacksFoldersWithAnEndingAndRepacksOnlyWhatChanged) {
    // target.staged is what the packer leaves beside the target, so it goes too and the first run
    // starts from nothing.
    fs::remove_all("source");
    fs::remove_all("target");
    fs::remove("target.staged");
    WriteFile("source/ui/main.xml", "<form/>");
    WriteFile("source/web.fs/tpl/page.html", "<p>");
    WriteFile("source/web.fs/.page.html.swp", "an editor's");
    WriteFile("source/language/language.fs/cn.xml", "<file/>");
    WriteFile("source/language/language.fs/en.xml", "<file/>");
    const auto pack = [] { return std::system("'" PACKER "' source target"); };
    ASSERT_EQ(pack(), 0);
    EXPECT_TRUE(fs::exists("target/ui/main.xml"));

    EXPECT_EQ(Read("target/web.fs"), (Contents{{"tpl/page.html", "<p>"}}));

    const ino_t web = FileId("target/web.fs");
    WriteFile("source/language/language.fs/cn.xml", "<file>new</file>");
    fs::remove("source/language/language.fs/en.xml");
    fs::rename("source/ui/main.xml", "source/ui/moved.xml");
    // This file has no source and must stay, while main.xml, which the packer put there itself,
    // goes after the rename.
    WriteFile("target/ui/other.xml", "staged by somebody else");
    ASSERT_EQ(pack(), 0);
    EXPECT_FALSE(fs::exists("target/ui/main.xml"));
    EXPECT_TRUE(fs::exists("target/ui/moved.xml") && fs::exists("target/ui/other.xml"));
    EXPECT_EQ(Read("target/language/language.fs"), (Contents{{"cn.xml", "<file>new</file>"}}));
    EXPECT_EQ(FileId("target/web.fs"), web);
    EXPECT_NE(std::system("'" PACKER "' missing target 2>/dev/null"), 0);

    fs::remove_all("copy");
    fs::copy("target", "copy", fs::copy_options::recursive);
    // The record goes along with the copied folder, and a run on the copy must not reach back into
    // the first target.
    fs::copy_file("target.staged", "copy.staged", fs::copy_options::overwrite_existing);
    ASSERT_EQ(std::system("'" PACKER "' source copy"), 0);
    EXPECT_TRUE(fs::exists("target/ui/moved.xml"));
}

TEST(PackerTest, PutsIncludedEntriesIntoPagesAndScripts) {
    fs::remove_all("pages");
    WriteFile("pages/web.fs/a.html", "<!--#include b.html-->\n");
    WriteFile("pages/web.fs/b.html", "<head>\n<!--#include common/head.html-->\n</head>");
    WriteFile("pages/web.fs/c.js", "<!--#include common/head.html-->\n");
    WriteFile("pages/web.fs/common/head.html", "<meta>\n");
    const auto pack = [] { return std::system("'" PACKER "' pages packed 2>/dev/null"); };
    ASSERT_EQ(pack(), 0);
    // The line end behind an include goes with it: b.html gets "<meta>\n" and then "</head>", with
    // no empty line between them.
    const std::string whole = "<head>\n<meta>\n</head>";
    EXPECT_EQ(
        Read("packed/web.fs"),
        (Contents{
            {"a.html", whole}, {"b.html", whole}, {"c.js", "<meta>\n"}, {"common/head.html", "<meta>\n"}}));

    // An absent entry, a circle from a.html over b.html and head.html back to a.html, and an
    // include that is never closed.
    for (const char* broken :
         {"<!--#include absent.html-->\n", "<!--#include a.html-->\n", "<!--#include b.html"}) {
        WriteFile("pages/web.fs/common/head.html", broken);
        EXPECT_NE(pack(), 0) << broken;
    }
}

} // namespace
