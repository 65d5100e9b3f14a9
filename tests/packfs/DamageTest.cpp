/*
 * Damages packages and checks that using them still comes to an end and that the undamaged entries
 * survive. Some tests patch or cut the bytes of a package in memory and open them again; others
 * shrink a file, write through two handles or make reading fail. The patched positions follow from
 * the layout: a block is its slots and then an 8-byte link to the next block, a record is its
 * header, its meta text and then its content.
 */
#include "tests/packfs/Package.h"

#include "packfs/PackageFormat.h"

#include <gmock/gmock.h>

#include <cstring>
#include <functional>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <thread>

using testing::Pair;

namespace {

using Bytes = std::string;

// Two blocks of two slots, a zipped and three plain entries.
Bytes Sample() {
    PackagePointer<IMemoryFileSystem> package(CreateMemoryFileSystem());
    package->Create(2);
    IFileSystem& files = *package->QueryInterface("IFileSystem");
    // Two entries fill a block, so a.txt and zipped stand in the first one, b.txt and c.txt in the
    // second.
    for (const char* name : {"a.txt", "zipped", "b.txt", "c.txt"})
        Add(files, name, std::string("content of ") + name);
    return {static_cast<const char*>(package->GetResultData()),
            static_cast<std::size_t>(package->GetResultLength())};
}

// Opens, reads, changes and rebuilds the package. Whatever it holds, each step must come to an end, and an
// entry that was added must be readable.
void UseAll(const Bytes& bytes) {
    PackagePointer<IMemoryFileSystem> package(CreateMemoryFileSystem());
    // To refuse the bytes is a good outcome too.
    if (!package->Open(bytes.data(), static_cast<int>(bytes.size())))
        return;
    IFileSystem& files = *package->QueryInterface("IFileSystem");
    // What is read doesn't matter here, only that the walk through the index ends.
    ReadAll(files);
    // May fail, as the damage can have hit this very entry.
    files.Delete("b.txt");
    ASSERT_TRUE(Add(files, "new.txt", "new"));
    files.Rebuild();
    ASSERT_EQ(Read(files, "new.txt"), "new");
    // The rebuilt bytes must make a package by themselves, without anything that the first object
    // still knows.
    PackagePointer<IMemoryFileSystem> again(CreateMemoryFileSystem());
    ASSERT_TRUE(again->Open(package->GetResultData(), package->GetResultLength()));
    ASSERT_EQ(Read(*again->QueryInterface("IFileSystem"), "new.txt"), "new");
}

TEST(DamageTest, EveryCutAndEveryWrongByteIsSurvived) {
    const Bytes sample = Sample();
    // Goes from no bytes at all up to the whole sample.
    for (std::size_t length = 0; length <= sample.size(); ++length) {
        SCOPED_TRACE(testing::Message() << "cut to " << length);
        // An ASSERT in UseAll only leaves UseAll; this ends the test at the first bad length as
        // well.
        ASSERT_NO_FATAL_FAILURE(UseAll(sample.substr(0, length)));
    }
    for (std::size_t at = 0; at < sample.size(); ++at)
        for (const char wrong : {'\0', '\x01', '\x7f', '\xff'}) {
            SCOPED_TRACE(testing::Message() << "byte " << at << " is " << int(wrong));
            Bytes damaged = sample;
            damaged[at] = wrong;
            ASSERT_NO_FATAL_FAILURE(UseAll(damaged));
        }
}

TEST(DamageTest, AnEntryDoesNotInflateBeyondItsDeclaredLength) {
    const std::uint32_t length = 0x123456;
    PackagePointer<IMemoryFileSystem> package(CreateMemoryFileSystem());
    package->Create(2);
    Add(*package->QueryInterface("IFileSystem"), "zipped", std::string(length, 'x'));
    Bytes bytes(static_cast<const char*>(package->GetResultData()), package->GetResultLength());
    // The declared length stands in the bytes as 56 34 12 00 and is turned into 10. If it weren't
    // found, replace would throw and the test would fail instead of checking an undamaged package.
    bytes.replace(bytes.rfind(Bytes(reinterpret_cast<const char*>(&length), 4)), 4, {10, 0, 0, 0});

    PackagePointer<IMemoryFileSystem> lying(CreateMemoryFileSystem());
    ASSERT_TRUE(lying->Open(bytes.data(), static_cast<int>(bytes.size())));
    // Either a failed or a shortened read will do. The comparison stands inside EXPECT_TRUE so
    // that a failure doesn't print more than a million letters.
    EXPECT_TRUE(Read(*lying->QueryInterface("IFileSystem"), "zipped") != std::string(length, 'x'));
}

// Copies bytewise because the fields may lie at odd addresses. The type of the value decides how
// many bytes are overwritten, so it must have the width of the field.
template <class T>
void Put(Bytes& bytes, std::size_t at, T value) {
    std::memcpy(bytes.data() + at, &value, sizeof value);
}

TEST(DamageTest, LinksThatLeadBackEndTheIndex) {
    // The link of the first block, behind its two slots.
    constexpr std::size_t kLink = kFirstBlockOffset + 2 * sizeof(headerBlockInfo_t);
    // The first four targets lead back to the start of the package or into the block itself, which
    // could make a walk go round for ever. The others lie far behind the end. With the last one
    // even the sum overflows: a block of two slots has 2 * 16 + 8 = 40 bytes, and ~0 - 39 + 40 is
    // 0 in 64 bits, which would look like an end within the package.
    for (const std::uint64_t target :
         {std::uint64_t{0}, std::uint64_t{1}, kFirstBlockOffset, kFirstBlockOffset + 1,
          std::uint64_t{1} << 40, ~std::uint64_t{0}, ~std::uint64_t{0} - 39}) {
        SCOPED_TRACE(target);
        Bytes damaged = Sample();
        Put(damaged, kLink, target);
        PackagePointer<IMemoryFileSystem> package(CreateMemoryFileSystem());
        ASSERT_TRUE(package->Open(damaged.data(), damaged.size()));
        // The first block's entries, a.txt and zipped. The other two can only be reached through
        // the link.
        EXPECT_EQ(ReadAll(*package->QueryInterface("IFileSystem")).size(), 2u);
        UseAll(damaged);
    }
}

TEST(DamageTest, LengthsBeyondThePackageFailWithoutTakingMemory) {
    const Bytes sample = Sample();
    // The record of a.txt, which was added first and so follows the first block directly.
    const std::size_t record = kFirstBlockOffset + 2 * sizeof(headerBlockInfo_t) + sizeof(std::uint64_t);
    for (const std::size_t field :
         {offsetof(fileContentHeader_t, headerSize), offsetof(fileContentHeader_t, storedLength)})
        for (const std::uint32_t length : {0x7FFFFFFFu, 0xFFFFFFFFu, 0xFFFFFFF0u, 1u << 16}) {
            SCOPED_TRACE(testing::Message() << "field " << field << " is " << length);
            Bytes damaged = sample;
            Put(damaged, record + field, length);
            PackagePointer<IMemoryFileSystem> package(CreateMemoryFileSystem());
            ASSERT_TRUE(package->Open(damaged.data(), damaged.size()));
            IFileSystem& files = *package->QueryInterface("IFileSystem");
            EXPECT_EQ(Read(files, "a.txt"), "missing");
            // A wrong length in one record must not harm its neighbour.
            EXPECT_EQ(Read(files, "zipped"), "content of zipped");
        }
}

TEST(DamageTest, EntryWhoseContentIsCutOffCanBeReplacedAndIsDroppedByARebuild) {
    Bytes damaged = Sample();
    // Takes the last byte of the content of c.txt, whose record is the last one.
    damaged.pop_back();
    PackagePointer<IMemoryFileSystem> package(CreateMemoryFileSystem());
    ASSERT_TRUE(package->Open(damaged.data(), damaged.size()));
    IFileSystem& files = *package->QueryInterface("IFileSystem");
    EXPECT_EQ(Read(files, "c.txt"), "missing");
    // The index still knows the name, though the content can't be read.
    EXPECT_TRUE(files.IsExists("c.txt"));
    files.Rebuild();
    EXPECT_FALSE(files.IsExists("c.txt"));
    EXPECT_EQ(ReadAll(files).size(), 3u);
    // The rebuild has dropped the entry, so the damaged bytes are opened again to try Delete on
    // it.
    ASSERT_TRUE(package->Open(damaged.data(), damaged.size()));
    EXPECT_TRUE(package->QueryInterface("IFileSystem")->Delete("c.txt"));
}

TEST(DamageTest, DamagedMetaTextEndsTheSearchForItsName) {
    PackagePointer<IMemoryFileSystem> memory(CreateMemoryFileSystem());
    memory->Create(4);
    IFileSystem& files = *memory->QueryInterface("IFileSystem");
    Add(files, "a.txt", "first");
    Add(files, "a.txt", "second");
    Bytes damaged(static_cast<const char*>(memory->GetResultData()), memory->GetResultLength());
    // Hits the first of the two entries, because records lie in the order in which they were
    // added.
    damaged[damaged.find("{\"f\"")] = '!';
    ASSERT_TRUE(memory->Open(damaged.data(), damaged.size()));
    // The second a.txt is whole but must not be shown in place of the damaged one.
    EXPECT_EQ(Read(*memory->QueryInterface("IFileSystem"), "a.txt"), "missing");
    EXPECT_TRUE(memory->QueryInterface("IFileSystem")->IsExists("a.txt"));
}

// After a power cut the index may know of a record that never wholly reached the disk.
TEST(DamageTest, AnEntryThatWasCutOffIsNotFilledUpByTheNextOne) {
    const std::string old(100, 'o'), next(300, 'n');
    // The record of old.txt ends with 100 bytes of content, before them 35 of meta text with its
    // NUL, before them 24 of header. So 1 and 100 cut only content, 101 also takes the NUL, and
    // 150 takes 15 bytes of the header.
    for (const int cut : {1, 100, 101, 150}) { // in the content, in the meta text and in the header
        SCOPED_TRACE(cut);
        Package package("cut.fs");
        ASSERT_TRUE(package.Create(4));
        ASSERT_TRUE(Add(*package, "kept.txt", "kept"));
        ASSERT_TRUE(Add(*package, "old.txt", old));
        std::filesystem::resize_file(package.path, std::filesystem::file_size(package.path) - cut);

        ASSERT_TRUE(package.Open());
        // Opening the file for writing has freed the slot. If it were kept, the bytes of next.txt
        // could fill the gap and make old.txt look complete again, with foreign content.
        EXPECT_FALSE(package->IsExists("old.txt"));
        ASSERT_TRUE(Add(*package, "next.txt", next));
        // The first round reads through the handle that added the entry, the second one what a
        // fresh handle finds in the file.
        for (int reopened = 0; reopened < 2; ++reopened) {
            EXPECT_THAT(ReadAll(*package),
                        testing::UnorderedElementsAre(Pair("kept.txt", "kept"), Pair("next.txt", next)));
            ASSERT_TRUE(package.Open());
        }
    }
}

TEST(DamageTest, APackageThatShrankWhileItWasOpenTakesNothing) {
    Package package("shrunk.fs");
    ASSERT_TRUE(package.Create(4));
    ASSERT_TRUE(Add(*package, "old.txt", std::string(100, 'o')));
    // Head and block take 35 + 4 * 16 + 8 = 107 bytes and the record's header 24 more, so the file
    // now ends within the meta text of old.txt. The package isn't reopened and must notice this by
    // itself.
    std::filesystem::resize_file(package.path, 150);
    EXPECT_FALSE(Add(*package, "next.txt", std::string(300, 'n')));
    EXPECT_EQ(Read(*package, "old.txt"), "missing");
}

TEST(DamageTest, ABlockThatNeverReachedTheDiskIsNotSoughtInLaterEntries) {
    Package package("block.fs");
    // With one slot in a block, b.txt needs a second block, and the first one gets a link to it.
    ASSERT_TRUE(package.Create(1));
    ASSERT_TRUE(Add(*package, "a.txt", "old"));
    const auto size = std::filesystem::file_size(package.path);
    ASSERT_TRUE(Add(*package, "b.txt", "b"));
    // Removes all that b.txt appended, but the link in the first block stays and now points behind
    // the end.
    std::filesystem::resize_file(package.path, size);

    ASSERT_TRUE(package.Open());
    const std::string content(100, 'c');
    // The new record is written where the link points. If the link were still followed, the
    // letters of this content would be taken for slots.
    ASSERT_TRUE(package->Replace("a.txt", "", content.data(), content.size()));
    ASSERT_TRUE(package.Open());
    EXPECT_THAT(ReadAll(*package), testing::ElementsAre(Pair("a.txt", content)));
}

TEST(DamageTest, ADamagedEntryCanBeReplaced) {
    PackagePointer<IMemoryFileSystem> memory(CreateMemoryFileSystem());
    memory->Create(4);
    Add(*memory->QueryInterface("IFileSystem"), "a.txt", "old");
    Add(*memory->QueryInterface("IFileSystem"), "b.txt", "b");
    const Bytes sample(static_cast<const char*>(memory->GetResultData()), memory->GetResultLength());
    // The first match belongs to a.txt, which was added first; its header stands directly before
    // the meta text.
    const std::size_t metaText = sample.find("{\"f\""), record = metaText - sizeof(fileContentHeader_t);
    Bytes withoutText = sample, endingBehindThePackage = sample;
    withoutText[metaText] = '!';
    // Makes the record one byte too long for the package: record + (size - record + 1) is size +
    // 1.
    Put<std::uint32_t>(endingBehindThePackage, record, sample.size() - record + 1);
    for (const Bytes& damaged : {withoutText, endingBehindThePackage}) {
        ASSERT_TRUE(memory->Open(damaged.data(), damaged.size()));
        IFileSystem& files = *memory->QueryInterface("IFileSystem");
        ASSERT_TRUE(files.Replace("a.txt", "", "new", 3));
        // The damaged a.txt must be gone and not stand beside the new one.
        EXPECT_THAT(ReadAll(files), testing::UnorderedElementsAre(Pair("a.txt", "new"), Pair("b.txt", "b")));
    }
}

// As a power cut left it when packages still grew over a block that had never reached the disk.
TEST(DamageTest, ALinkIntoAnotherEntryTakesNothingFromIt) {
    // Read as a block, the x's give senseless slots, while the zeros could pass for a block with
    // nothing in it.
    for (const std::string& content : {std::string(200, 'x'), std::string(200, '\0')}) {
        SCOPED_TRACE(int(content[0]));
        PackagePointer<IMemoryFileSystem> memory(CreateMemoryFileSystem());
        memory->Create(2);
        Add(*memory->QueryInterface("IFileSystem"), "a.txt", "a");
        Add(*memory->QueryInterface("IFileSystem"), "b.txt", content);
        Bytes damaged(static_cast<const char*>(memory->GetResultData()), memory->GetResultLength());
        // The content of b.txt is the last 200 bytes, so the link leads 50 bytes into it.
        Put<std::uint64_t>(damaged, kFirstBlockOffset + 2 * sizeof(headerBlockInfo_t), damaged.size() - 150);
        ASSERT_TRUE(memory->Open(damaged.data(), damaged.size()));
        IFileSystem& files = *memory->QueryInterface("IFileSystem");
        // Both slots are taken, so this needs another block. Writing it where the link leads would
        // overwrite b.txt.
        ASSERT_TRUE(Add(files, "c.txt", "c"));
        EXPECT_TRUE(Read(files, "b.txt") == content);
        EXPECT_EQ(ReadAll(files).size(), 3u);
    }
}

TEST(DamageTest, TwoWritersOfOnePackageKeepEachOthersEntries) {
    // Each handle has its own view of the file. With two slots in a block the six entries need
    // three blocks, so each writer has to notice slots and blocks that the other one has filled.
    Package one("twice.fs"), other("twice.fs");
    ASSERT_TRUE(one.Create(2));
    ASSERT_TRUE(other.Open());
    for (const char* name : {"a.txt", "c.txt", "e.txt"}) {
        ASSERT_TRUE(Add(*one, name, name));
        ASSERT_TRUE(Add(*other, std::string(name) + "2", name));
    }
    ASSERT_TRUE(one.Open());
    EXPECT_EQ(ReadAll(*one).size(), 6u);
}

// As in a network folder that fails for a moment. Ends with the thread.
bool MakeReadingFail() {
    // Loads the number of the system call. For pread64 it goes on to the step that returns EIO,
    // for others it jumps over that step and lets the call through.
    sock_filter steps[] = {BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
                           BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_pread64, 0, 1),
                           BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EIO),
                           BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW)};
    const sock_fprog program{std::size(steps), steps};
    // Without this flag the kernel takes a filter only from a privileged process.
    return prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 &&
           prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) == 0;
}

TEST(DamageTest, APackageThatCannotBeReadNowIsNotEmptied) {
    Package package("unread.fs");
    ASSERT_TRUE(package.Create(4));
    ASSERT_TRUE(Add(*package, "a.txt", "kept"));
    // A filter can't be taken off again, so it is put on a thread that ends right after the
    // attempt.
    std::thread([&] {
        ASSERT_TRUE(MakeReadingFail());
        // Must fail and not create a new package over the one that it couldn't read.
        EXPECT_FALSE(package.object->OpenOrCreate(L"unread.fs", 4));
    }).join();
    ASSERT_TRUE(package.Open());
    EXPECT_EQ(Read(*package, "a.txt"), "kept");
}

TEST(DamageTest, OpeningAPackageFreesNothingThatIsBeingAdded) {
    Package one("busy.fs"), other("busy.fs");
    ASSERT_TRUE(one.Create(30));
    // Opening for writing clears away entries that were cut off. An entry that is only half
    // written at that moment must not be mistaken for one. If an ASSERT leaves the test early, the
    // jthread asks for the stop and joins by itself.
    std::jthread opener([&](const std::stop_token& end) {
        while (!end.stop_requested())
            other.Open();
    });
    for (int i = 0; i < 3000; ++i)
        ASSERT_TRUE(Add(*one, std::to_string(i) + ".txt", "x"));
    opener.request_stop();
    opener.join();
    ASSERT_TRUE(one.Open());
    EXPECT_EQ(ReadAll(*one).size(), 3000u);
}

} // namespace
