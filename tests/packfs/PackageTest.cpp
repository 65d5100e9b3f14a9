/*
 * Checks what a package promises in ordinary use: entries survive reopening, duplicates and
 * replacements follow fixed rules, a rebuild drops dead bytes, and impossible requests are
 * refused. Sizes are compared with the exact layout, which the helpers below compute from a head,
 * blocks of slots and records. Many tests look twice, first through the handle that made the
 * change and then after Open, to see that the file says the same.
 */
#include "tests/packfs/Package.h"

#include <gmock/gmock.h>

#include <cstring>
#include <fstream>
#include <random>

using testing::ElementsAre;
using testing::Pair;
using testing::UnorderedElementsAre;

namespace {

constexpr int kHead = 35, kRecord = 24;
// Sixteen bytes for each slot and eight for the link to the next block: 4 slots give 72.
constexpr int BlockSize(int slots) {
    return slots * 16 + 8;
}
// Holds for plain entries without meta texts. The 1 is the NUL behind the JSON text: "a.txt" with
// 11 bytes of content takes 24 + 32 + 1 + 11 = 68.
int RecordSize(const std::string& name, const std::string& content) {
    return kRecord + (R"({"f": ")" + name + R"(", "t": "", "x": ""})").size() + 1 + content.size();
}

TEST(PackageTest, NewPackageIsThirtyFiveBytesAndOpensEmpty) {
    Package package("new.fs");
    ASSERT_TRUE(package.Create(30));
    // The first block is only written with the first entry, so the 30 slots take no room yet.
    EXPECT_EQ(std::filesystem::file_size(package.path), kHead);
    ASSERT_TRUE(package.Open());
    EXPECT_TRUE(ReadAll(*package).empty());
    EXPECT_EQ(package.object->QueryInterface("IFileFileSystem"), nullptr);
    EXPECT_EQ(package.object->QueryInterface(nullptr), nullptr);
}

TEST(PackageTest, KeepsEntriesWithTheirTextsOverReopening) {
    Package package("keep.fs");
    ASSERT_TRUE(package.Create(2));
    // The length is given because the text would otherwise end at the NUL.
    const std::string binary("a\0b\xff", 4);
    ASSERT_TRUE(
        package->AddOrReplaceEx("icons/邮件.png", "image/png", "x \"quoted\"", binary.data(), binary.size()));
    ASSERT_TRUE(Add(*package, "a.html", "<p>"));
    ASSERT_TRUE(Add(*package, "README", ""));
    ASSERT_TRUE(Add(*package, "empty.txt", ""));

    ASSERT_TRUE(package.Open(true));
    EXPECT_THAT(ReadAll(*package), UnorderedElementsAre(Pair("icons/邮件.png", binary), Pair("a.html", "<p>"),
                                                        Pair("README", ""), Pair("empty.txt", "")));
    IFileContentItem* item = nullptr;
    ASSERT_TRUE(package->Read("icons/邮件.png", &item));
    PackagePointer<IFileContentItem> holder(item);
    EXPECT_STREQ(item->GetMetaName(), "image/png");
    EXPECT_STREQ(item->GetMetaExtInfo(), "x \"quoted\"");
    // Names differ by upper and lower case.
    EXPECT_FALSE(package->IsExists("A.html"));
    EXPECT_EQ(Read(*package, "A.html"), "missing");
    EXPECT_FALSE(Add(*package, "b.html", "read-only"));
    EXPECT_FALSE(package->Delete("a.html"));
}

TEST(PackageTest, EntryStoredWithoutAByteGivesNoItemButAZippedEmptyOneDoes) {
    Package package("empty.fs");
    ASSERT_TRUE(package.Create(4));
    // A .txt entry is stored as it is, a name without an ending is zipped. Nothing stays nothing
    // in the first case, but its zipped form has some bytes, and so reading gives an item.
    ASSERT_TRUE(package->Add("plain.txt", nullptr, 0));
    ASSERT_TRUE(package->Add("zipped", nullptr, 0));
    IFileContentItem* item = nullptr;
    // Success without an item, so callers must check the pointer as well as the result.
    EXPECT_TRUE(package->Read("plain.txt", &item));
    EXPECT_EQ(item, nullptr);
    ASSERT_TRUE(package->Read("zipped", &item));
    PackagePointer<IFileContentItem> holder(item);
    EXPECT_EQ(item->GetLength(), 0);
    EXPECT_EQ(item->GetData(), nullptr);
}

TEST(PackageTest, SameNameTwiceShowsTheEarlierSlotUntilItIsDeleted) {
    Package package("twice.fs");
    ASSERT_TRUE(package.Create(4));
    IFileSystem& files = *package;
    Add(files, "gap.txt", "");
    Add(files, "a.txt", "old");
    // Frees the first slot, which the next Add takes. The newer a.txt thus stands before the older
    // one and hides it.
    files.Delete("gap.txt");
    Add(files, "a.txt", "new, in the freed slot");
    EXPECT_EQ(Read(files, "a.txt"), "new, in the freed slot");
    // Deletes only the entry that is found first, which brings the older one back to light.
    EXPECT_TRUE(files.Delete("a.txt"));
    EXPECT_EQ(Read(files, "a.txt"), "old");
    EXPECT_TRUE(files.Delete("a.txt"));
    EXPECT_FALSE(files.Delete("a.txt"));
}

TEST(PackageTest, ReplacingAnEntryByItselfTakesNoRoom) {
    Package package("same.fs");
    ASSERT_TRUE(package.Create(4));
    std::uintmax_t before = 0;
    // Meta text, content and whether the file must grow. Only a write that changes neither text is
    // skipped. "two" has the length of "one" and still grows the file, and so does the last,
    // shorter content, since new records are appended and the old bytes stay.
    const std::tuple<const char*, const char*, bool> writes[] = {{"", "one", true},
                                                                 {"", "one", false},
                                                                 {"", "two", true},
                                                                 {"meta", "two", true},
                                                                 {"meta", "two, longer", true},
                                                                 {"meta", "two", true}};
    for (const auto& [meta, content, grows] : writes) {
        ASSERT_TRUE(package->Replace("a.txt", meta, content, std::strlen(content)));
        EXPECT_EQ(Read(*package, "a.txt"), content);
        const auto size = std::filesystem::file_size(package.path);
        EXPECT_EQ(size > before, grows) << meta << content;
        before = size;
    }
}

TEST(PackageTest, DifferentNamesOfOneCrcAreBothFound) {
    Package package("crc.fs"); // "plumless" and "buckeroo" share their CRC-32, also with the NUL behind them
    ASSERT_TRUE(package.Create(4));
    Add(*package, "plumless", "1");
    Add(*package, "buckeroo", "2");
    // A search that trusted the CRC alone would give the first entry for both names.
    EXPECT_EQ(Read(*package, "plumless"), "1");
    EXPECT_EQ(Read(*package, "buckeroo"), "2");
}

TEST(PackageTest, DeleteLeavesTheBytesAndRebuildDropsThem) {
    struct Case {
        int slots, added, deleted;
    };
    // Among them are a rebuild that leaves no entry, one that leaves a single entry of seven, one
    // with nothing to drop and one of a package that was empty from the start.
    for (const auto [slots, added, deleted] :
         {Case{4, 3, 1}, Case{4, 3, 3}, Case{2, 7, 1}, Case{2, 7, 6}, Case{2, 7, 0}, Case{3, 0, 0}}) {
        SCOPED_TRACE(testing::Message()
                     << slots << " slots, " << added << " added, " << deleted << " deleted");
        Package package("rebuild.fs");
        ASSERT_TRUE(package.Create(slots));
        IFileSystem& files = *package;
        std::map<std::string, std::string> live;
        for (int i = 0; i < added; ++i) {
            const std::string name = std::to_string(i) + ".txt", content(i * 100, 'a' + i);
            ASSERT_TRUE(Add(files, name, content));
            live[name] = content;
        }
        const auto full = std::filesystem::file_size(package.path);
        for (int i = 0; i < deleted; ++i) {
            ASSERT_TRUE(files.Delete((std::to_string(i) + ".txt").c_str()));
            live.erase(std::to_string(i) + ".txt");
        }
        // Deleting only frees the slot.
        EXPECT_EQ(std::filesystem::file_size(package.path), full);

        files.Rebuild();
        // Rounds up to whole blocks: 6 entries in blocks of 2 slots give (6 + 1) / 2 = 3 blocks,
        // and no entries give (0 + 1) / 2 = 0, so that only the head is left.
        int expected = kHead + (live.size() + slots - 1) / slots * BlockSize(slots);
        for (const auto& [name, content] : live)
            expected += RecordSize(name, content);
        EXPECT_EQ(std::filesystem::file_size(package.path), expected);

        // The handle must go on with the places of the rebuilt package, not with those from
        // before.
        ASSERT_TRUE(Add(files, "later.txt", "added after the rebuild"));
        live["later.txt"] = "added after the rebuild";
        const std::multimap<std::string, std::string> all(live.begin(), live.end());
        EXPECT_EQ(ReadAll(files), all);
        ASSERT_TRUE(package.Open());
        EXPECT_EQ(ReadAll(*package), all);
    }
}

TEST(PackageTest, RebuildKeepsLargeRecords) {
    Package package("large.fs");
    ASSERT_TRUE(package.Create(2));
    ASSERT_TRUE(Add(*package, "gone.txt", "makes all others move"));
    // Without a seed it gives the same bytes in each run.
    std::mt19937 dice;
    std::multimap<std::string, std::string> entries;
    // The first record stays just below 64 KiB with its header and meta text, the second passes it
    // with them, and the third needs several times as much.
    for (const int size : {65'400, 65'536, 200'001}) {
        for (const char* ending : {".txt", ".zip"}) {
            std::string content(size, '\0');
            // By reference, because a copy would start each entry with the same bytes.
            std::ranges::generate(content, std::ref(dice));
            ASSERT_TRUE(Add(*package, std::to_string(size) + ending, content));
            entries.emplace(std::to_string(size) + ending, content);
        }
    }
    ASSERT_TRUE(package->Delete("gone.txt"));
    const auto before = std::filesystem::file_size(package.path);
    package->Rebuild();
    EXPECT_LT(std::filesystem::file_size(package.path), before);
    ASSERT_TRUE(package.Open());
    // Not EXPECT_EQ, which would print all the bytes on a failure.
    EXPECT_TRUE(ReadAll(*package) == entries);
}

TEST(PackageTest, GrowsBeyondFourGigabytes) {
    Package package("huge.fs"); // most of it a hole, which takes no room on the disk
    ASSERT_TRUE(package.Create(1));
    ASSERT_TRUE(Add(*package, "first.txt", "1"));
    // Five GiB, so the next records and blocks lie at places that don't fit in 32 bits.
    std::filesystem::resize_file(package.path, std::uintmax_t{5} << 30);
    ASSERT_TRUE(package.Open());
    ASSERT_TRUE(Add(*package, "second.txt", "2"));
    ASSERT_TRUE(Add(*package, "third.txt", "3"));
    ASSERT_TRUE(package->Delete("second.txt"));
    package->Rebuild(); // happens in memory, where there is room for it
    ASSERT_TRUE(package.Open());
    EXPECT_THAT(ReadAll(*package), UnorderedElementsAre(Pair("first.txt", "1"), Pair("third.txt", "3")));
    // The hole is gone: a head of 35, two blocks of 24 and two records of 62 bytes make 207.
    EXPECT_LT(std::filesystem::file_size(package.path), 1000u);
}

TEST(PackageTest, RebuildOfAReadOnlyPackageLeavesItAlone) {
    Package package("readonly.fs");
    ASSERT_TRUE(package.Create(4));
    // Leaves a dead record, so that a rebuild would have something to drop.
    Add(*package, "a.txt", "a");
    package->Delete("a.txt");
    const auto size = std::filesystem::file_size(package.path);
    ASSERT_TRUE(package.Open(true));
    package->Rebuild();
    EXPECT_EQ(std::filesystem::file_size(package.path), size);
}

TEST(PackageTest, MemoryPackageHoldsPlainBytesAndOpensFromThem) {
    PackagePointer<IMemoryFileSystem> package(CreateMemoryFileSystem());
    EXPECT_EQ(package->GetResultData(), nullptr);
    ASSERT_TRUE(package->Create(1));
    IFileSystem& files = *package->QueryInterface("IFileSystem");
    Add(files, "a.txt", "plain bytes");
    Add(files, "b.txt", "b");
    files.Delete("b.txt");
    files.Rebuild();
    const std::string bytes(static_cast<const char*>(package->GetResultData()), package->GetResultLength());
    // Only one block and one record remain: 35 + 24 + 68 = 127 bytes.
    EXPECT_EQ(bytes.size(), kHead + BlockSize(1) + RecordSize("a.txt", "plain bytes"));
    EXPECT_NE(bytes.find("plain bytes"), std::string::npos);

    PackagePointer<IMemoryFileSystem> copy(CreateMemoryFileSystem());
    ASSERT_TRUE(copy->Open(bytes.data(), bytes.size()));
    EXPECT_THAT(ReadAll(*copy->QueryInterface("IFileSystem")), ElementsAre(Pair("a.txt", "plain bytes")));
}

TEST(PackageTest, RefusesWhatCannotHoldAnEntry) {
    Package package("refused.fs");
    EXPECT_FALSE(package.Open());
    EXPECT_FALSE(package.Create(0));
    // One more than 16 bits can hold.
    EXPECT_FALSE(package.Create(0x10000));
    // The number of slots must be checked before the file is made.
    EXPECT_FALSE(std::filesystem::exists(package.path));
    // The stream is a temporary, so the text is in the file before the next line opens it.
    std::ofstream(package.path) << "a text that is no package, though long enough to be one";
    EXPECT_FALSE(package.Open());
    // After a failed Open the object still answers, with false.
    EXPECT_FALSE(package->IsExists("a"));
    EXPECT_FALSE(Add(*package, "a", ""));
    ASSERT_TRUE(package.Create(1));
    // One more than the largest int. It must be refused before the content is touched, as there is
    // only one byte behind the pointer.
    EXPECT_FALSE(package->Add("a.txt", "", std::uint64_t{1} << 31));
    package->Close();
    EXPECT_FALSE(Add(*package, "a", ""));
}

} // namespace
