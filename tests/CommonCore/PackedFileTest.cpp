/*
 * Writes small packages into a scratch folder and reads them back through three ways in: helpers
 * for plain files, helpers whose path may name an entry behind an at sign, and the package classes
 * themselves. The fixture's wrapper keeps one package with two entries open from the constructor
 * on, so a test that wants another one has to free it first. The last two tests run threads
 * against package opening and against one shared wrapper.
 */
#include "DllUIWrapper/helper/file/FSOrFileContentHelper.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/VarnuFileSystem.h"

#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <sys/resource.h>
#include <thread>
#include <vector>

namespace fs = std::filesystem;
using Varnu::FileContentHelper;
using Varnu::FSOrFileContentHelper;

namespace {

// Runs in a folder of its own.
struct PackedFileTest : testing::Test {
    PackedFileTest() {
        // Nothing removes the folder after a test, so the next one has to clear what is left.
        fs::remove_all("packed");
        fs::create_directories("packed/user@host");
        package.Create(L"packed/邮件.fs");
        write("a.txt", "entry a");
        write("2/file.txt", "entry in a folder");
    }
    bool write(const std::string& name, const std::string& content) {
        return package.Write(name, "meta of " + name, content.data(), static_cast<int>(content.size()));
    }
    CFileSystemWrapper package;
};

TEST_F(PackedFileTest, PlainFilesAreReadAndReplacedWhole) {
    const std::wstring path = L"packed/文件";
    EXPECT_EQ(FileContentHelper::Load(path), "");
    // The length is given because a literal alone would end at the zero byte.
    EXPECT_TRUE(FileContentHelper::Save(path, std::string("a\0b", 3)));
    EXPECT_EQ(FileContentHelper::Load("packed/文件"), std::string("a\0b", 3));
    // Empty content gives an empty file, not a removed one.
    EXPECT_TRUE(FileContentHelper::Save(path, ""));
    EXPECT_TRUE(fs::exists("packed/文件"));
    EXPECT_FALSE(FileContentHelper::Save(L"packed/missing/file", "x"));
    EXPECT_EQ(FileContentHelper::Load("packed"), "");
}

TEST_F(PackedFileTest, LastAtSignSplitsAPackedPath) {
    EXPECT_EQ(FSOrFileContentHelper::Load(L"packed/邮件.fs@a.txt"), "entry a");
    // A slash may follow the at sign here, and in "user@host/settings" below it does too, so a
    // slash alone does not tell a plain path from a packed one.
    EXPECT_EQ(FSOrFileContentHelper::Load(L"packed/邮件.fs@2/file.txt"), "entry in a folder");
    EXPECT_EQ(FSOrFileContentHelper::Load(L"packed/邮件.fs@missing"), "");
    EXPECT_EQ(FSOrFileContentHelper::Load(L"packed/missing.fs@a.txt"), "");
    fs::copy("packed/邮件.fs", "packed/a@b.fs");
    EXPECT_EQ(FSOrFileContentHelper::Load(L"packed/a@b.fs@a.txt"), "entry a");

    // Entries can be read this way but not saved, and the refused call leaves the old content.
    EXPECT_FALSE(FSOrFileContentHelper::Save(L"packed/邮件.fs@a.txt", "x"));
    EXPECT_EQ(FSOrFileContentHelper::Load(L"packed/邮件.fs@a.txt"), "entry a");
}

TEST_F(PackedFileTest, FileBelowAFolderWithAnAtSignIsPlain) {
    EXPECT_TRUE(FSOrFileContentHelper::Save(L"packed/user@host/settings", "kept"));
    EXPECT_EQ(FSOrFileContentHelper::Load(L"packed/user@host/settings"), "kept");
}

TEST_F(PackedFileTest, WrapperHoldsOnePackageAtATime) {
    // Opening fails while a package is open, even for the same path, and the open one stays
    // usable.
    EXPECT_FALSE(package.Open(L"packed/邮件.fs", true));
    EXPECT_FALSE(package.OpenOrCreate(L"packed/other.fs"));
    EXPECT_TRUE(package.IsExists("a.txt"));
    package.Free();
    EXPECT_TRUE(package.IsNull());
    std::string content = "untouched";
    EXPECT_FALSE(package.Read("a.txt", content));
    EXPECT_FALSE(package.Open(L"packed/other.fs", false));
    // The package made here is new, so the entry of the one that was freed is not found in it.
    EXPECT_TRUE(package.OpenOrCreate(L"packed/other.fs"));
    EXPECT_FALSE(package.IsExists("a.txt"));
    EXPECT_EQ(content, "untouched");
}

TEST_F(PackedFileTest, ReadsIntoStringsAndBytesAndLeavesThemAloneForEmptyEntries) {
    std::string meta, text = "old";
    std::vector<unsigned char> bytes;
    EXPECT_TRUE(package.ReadEx("a.txt", meta, bytes));
    EXPECT_EQ(std::string(bytes.begin(), bytes.end()), "entry a");
    EXPECT_EQ(meta, "meta of a.txt");
    write("empty", "");     // stored compressed
    write("empty.txt", ""); // stored as it is
    // The two results differ for an empty entry, but neither call touches the string, so a caller
    // must not take "old" for content.
    EXPECT_TRUE(package.Read("empty", text));
    EXPECT_FALSE(package.Read("empty.txt", text));
    EXPECT_EQ(text, "old");
}

TEST_F(PackedFileTest, OwnersPackageReplacesAnEntryWhereTheWrapperAddsOne) {
    const auto count = [](CFileSystemWrapper& files) {
        IFileItemEnum* walk = nullptr;
        int entries = 0;
        EXPECT_TRUE(files.GetEnum(&walk));
        // The holder lives as long as the loop, and the enumerator is not used after it.
        for (PackagePointer<IFileItemEnum> holder(walk); !walk->IsEnd(); walk->Next())
            ++entries;
        return entries;
    };
    write("a.txt", "second");
    // Two entries come from the fixture, and the second "a.txt" is added beside the first: 2 + 1 =
    // 3.
    EXPECT_EQ(count(package), 3);
    package.Free();

    Varnu::ThirdP::CVarnuFileSystem owned;
    // Fails because no package has been opened yet.
    EXPECT_FALSE(owned.Add("a.txt", "", "x", 1));
    ASSERT_TRUE(owned.OpenOrCreate(L"packed/owned.fs"));
    EXPECT_TRUE(owned.Add("a.txt", "m1", "one", 3));
    EXPECT_TRUE(owned.Add("a.txt", "m2", "two", 3));
    std::string meta, text;
    EXPECT_TRUE(owned.Load("a.txt", meta, text));
    // Both the meta text and the content are those of the second call.
    EXPECT_EQ(meta + text, "m2two");
    owned.Close();
    package.Open(L"packed/owned.fs", true);
    EXPECT_EQ(count(package), 1);
}

// Files that other threads open and close decide whether there is room for one more.
TEST_F(PackedFileTest, APackageThatCannotBeOpenedNowKeepsItsEntries) {
    package.Free();
    rlimit usual;
    getrlimit(RLIMIT_NOFILE, &usual);
    std::atomic<bool> done = false;
    std::thread others([&] {
        // The limit holds for the whole process. A new descriptor must be below it, and 0 to 2 are
        // normally taken by the standard streams, so with 3 hardly anything can be opened.
        for (const rlimit none{3, usual.rlim_max}; !done;) {
            setrlimit(RLIMIT_NOFILE, &none);
            setrlimit(RLIMIT_NOFILE, &usual);
        }
    });
    bool isWhole = true;
    for (int i = 0; i < 20000 && isWhole; ++i) {
        package.Free();
        // Failing is allowed. Taking the failure for a missing file is not, since an empty package
        // would then replace the full one and "a.txt" would be gone.
        isWhole = !package.OpenOrCreate(L"packed/邮件.fs") || package.IsExists("a.txt");
    }
    // The flag is read between rounds, so the thread ends with the usual limit restored.
    done = true;
    others.join();
    EXPECT_TRUE(isWhole);
}

TEST_F(PackedFileTest, ThreadsShareOneWrapper) {
    // Destroyed at the end of the test body, which joins the threads while the wrapper still
    // exists.
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 4; ++thread)
        threads.emplace_back([this, thread] {
            for (int i = 0; i < 50; ++i) {
                const std::string name = std::to_string(thread) + "-" + std::to_string(i) + ".txt";
                std::string content;
                EXPECT_TRUE(write(name, name) && package.Read(name, content));
                EXPECT_EQ(content, name);
            }
        });
}

} // namespace
