#include "DllUIWrapper/helper/file/SafeFileHelper.h"
#include "tests/support/Files.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <iterator>

namespace fs = std::filesystem;
using Varnu::CSafeFileHelper;

namespace {

class SafeFileHelper : public testing::Test {
protected:
    SafeFileHelper() { fs::create_directory(folder); }
    ~SafeFileHelper() override { fs::remove_all(folder); }

    const fs::path folder = fs::current_path() / "safe-file";
    const fs::path file = folder / std::string(250, 'n');
};

TEST_F(SafeFileHelper, ReplacesTheContentAndNothingElse) {
    EXPECT_TRUE(CSafeFileHelper::Write(file, std::string("new\0er", 6)));
    EXPECT_EQ(ReadFile(file), std::string("new\0er", 6));

    fs::permissions(file, fs::perms::owner_read | fs::perms::owner_write);
    const fs::path link = folder / "link";
    fs::create_symlink(file, link);
    EXPECT_TRUE(CSafeFileHelper::Write(link, ""));
    EXPECT_TRUE(fs::is_symlink(link));
    EXPECT_TRUE(fs::is_empty(file));
    EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read | fs::perms::owner_write);
}

// Another user can put one where the person saves, however fast, and its goal may be any file of the
// person's.
TEST_F(SafeFileHelper, ReplacesALinkWhereThePersonSaves) {
    ASSERT_TRUE(CSafeFileHelper::Write(file, "old"));
    const fs::path link = folder / "link";
    fs::create_symlink(file, link);
    EXPECT_TRUE(CSafeFileHelper::SaveAs(link, "new"));
    EXPECT_FALSE(fs::is_symlink(link));
    EXPECT_EQ(ReadFile(link), "new");
    EXPECT_EQ(ReadFile(file), "old");
}

// Whoever has chosen the file may have seen another one there.
TEST_F(SafeFileHelper, CopiesNothingThatALinkLeadsTo) {
    ASSERT_TRUE(CSafeFileHelper::Write(file, "a key"));
    fs::create_symlink(file, folder / "form.pdf");
    EXPECT_FALSE(CSafeFileHelper::Copy(folder / "form.pdf", folder / "copy"));
    EXPECT_TRUE(CSafeFileHelper::Copy(file, folder / "copy"));
}

TEST_F(SafeFileHelper, KeepsTheOldContentWhenTheDiskIsFull) {
    ASSERT_TRUE(CSafeFileHelper::Write(file, "old"));
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit limit{};
    getrlimit(RLIMIT_FSIZE, &limit);
    const rlimit small{100, limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const bool written = CSafeFileHelper::Write(file, std::string(1000, 'x'));
    setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_FALSE(written);
    EXPECT_EQ(ReadFile(file), "old");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1);
}

TEST_F(SafeFileHelper, FailsWhereNoFileCanBe) {
    EXPECT_FALSE(CSafeFileHelper::Write(folder, "x"));
    EXPECT_FALSE(CSafeFileHelper::Write(folder / "missing" / "file", "x"));
    EXPECT_TRUE(fs::is_empty(folder));
}

} // namespace
