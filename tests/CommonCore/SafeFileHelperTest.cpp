/*
 * Saves, copies and reads files in a scratch folder and checks what is left there afterwards,
 * above all when something fails or a link or pipe stands in the way. Write goes through a link to
 * its goal, whereas SaveAs replaces the link, and Copy and Read refuse one. Several tests change
 * limits or signals of the whole process, so the order of setting and restoring them matters.
 */
#include "DllUIWrapper/helper/file/SafeFileHelper.h"
#include "tests/support/Files.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <filesystem>
#include <iterator>
#include <thread>

namespace fs = std::filesystem;
using Varnu::CSafeFileHelper;

namespace {

class SafeFileHelper : public testing::Test {
protected:
    SafeFileHelper() { fs::create_directory(folder); }
    ~SafeFileHelper() override { fs::remove_all(folder); }

    const fs::path folder = fs::current_path() / "safe-file";
    // Linux file systems usually allow names of 255 bytes, so a temporary name made by adding more
    // than five to this one would fail.
    const fs::path file = folder / std::string(250, 'n');
};

TEST_F(SafeFileHelper, ReplacesTheContentAndNothingElse) {
    EXPECT_TRUE(CSafeFileHelper::Write(file, std::string("new\0er", 6)));
    EXPECT_EQ(ReadFile(file), std::string("new\0er", 6));

    fs::permissions(file, fs::perms::owner_read | fs::perms::owner_write);
    const fs::path link = folder / "link";
    fs::create_symlink(file, link);
    // Writing through the link has to keep the link, the goal's permissions and nothing of the old
    // content.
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
TEST_F(SafeFileHelper, TakesNothingThatALinkLeadsTo) {
    ASSERT_TRUE(CSafeFileHelper::Write(file, "a key"));
    fs::create_symlink(file, folder / "form.pdf");
    EXPECT_FALSE(CSafeFileHelper::Copy(folder / "form.pdf", folder / "copy"));
    EXPECT_TRUE(CSafeFileHelper::Copy(file, folder / "copy"));
    EXPECT_EQ(CSafeFileHelper::Read(folder / "form.pdf"), std::nullopt);
    EXPECT_EQ(CSafeFileHelper::Read(file), "a key");
}

// Another user can let one change places with a file of theirs, however fast.
TEST_F(SafeFileHelper, WaitsForNobodyAtAPipe) {
    ASSERT_TRUE(CSafeFileHelper::Write(file, "the plan"));
    const fs::path pipe = folder / "pipe";
    // Opening a pipe to read normally waits until somebody opens it to write, and nobody does
    // here.
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    std::atomic<int> copies = 0;
    std::jthread copying([&](const std::stop_token& end) {
        for (; copies < 20'000 && !end.stop_requested(); ++copies)
            CSafeFileHelper::Copy(file, folder); // fails at once, but reads first
    });
    // Each round swaps for up to two seconds. If the counter has not moved meanwhile, a copy
    // hangs, and the loop ends so that the test can fail instead of hanging too.
    for (int before = -1; copies < 20'000 && copies != before;) {
        before = copies;
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(2);
        // The exchange is one step, so both names always exist, but what a name stands for can
        // change between a look at it and its opening.
        while (copies < 20'000 && std::chrono::steady_clock::now() < end)
            renameat2(AT_FDCWD, file.c_str(), AT_FDCWD, pipe.c_str(), RENAME_EXCHANGE);
    }
    EXPECT_EQ(copies, 20'000);
    copying.request_stop();
    // Either name may be the pipe by now. Opening it for writing as well releases a waiting
    // reader, without which joining the thread would hang.
    for (const fs::path& either : {file, pipe}) // lets go who waits
        close(open(either.c_str(), O_RDWR | O_NONBLOCK));
}

TEST_F(SafeFileHelper, KeepsTheOldContentWhenTheDiskIsFull) {
    ASSERT_TRUE(CSafeFileHelper::Write(file, "old"));
    // A write beyond the size limit raises this signal, which by default ends the process.
    // Ignored, it lets the write fail with an error.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit limit{};
    getrlimit(RLIMIT_FSIZE, &limit);
    // 100 bytes play the full disk for a content of 1000.
    const rlimit small{100, limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const bool written = CSafeFileHelper::Write(file, std::string(1000, 'x'));
    // Restored before the checks, whose own output may go into a file.
    setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_FALSE(written);
    EXPECT_EQ(ReadFile(file), "old");
    // The one entry is the file itself, so the failed write has left no temporary file behind.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1);
}

TEST_F(SafeFileHelper, FailsWhereNoFileCanBe) {
    EXPECT_FALSE(CSafeFileHelper::Write(folder, "x"));
    EXPECT_FALSE(CSafeFileHelper::Write(folder / "missing" / "file", "x"));
    EXPECT_TRUE(fs::is_empty(folder));
}

} // namespace
