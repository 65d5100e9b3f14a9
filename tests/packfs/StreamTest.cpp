/*
 * Puts the memory stream and the file stream through the same steps of writing, seeking and
 * cutting, then tests what is special to each: the zeroes in a gap, and the changed bytes on the
 * disk. The last test is about zlib, where a stream that is incomplete must be refused.
 */
#include "packfs/MemoryStream.h"
#include "packfs/ZLibStreamUtils.h"
#include "packfs/ZQFileStream.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>

namespace {

// Reads at most 100 bytes from the current position, which is enough for the short texts here.
std::string Rest(IFileStream& stream) {
    std::string text(100, '\0');
    text.resize(stream.Read(text.data(), text.size()));
    return text;
}

template <class Stream>
void WriteSeekAndCut(Stream& stream) {
    EXPECT_EQ(stream.Write("0123456789", 10), 10u);
    EXPECT_EQ(Rest(stream), "");
    EXPECT_EQ(stream.Write("", 0), 0u);
    stream.Seek(2);
    EXPECT_EQ(stream.Write("ab", 2), 2u);
    EXPECT_EQ(stream.TellPos(), 4);
    EXPECT_EQ(Rest(stream), "456789");
    stream.Seek(1, 0);
    EXPECT_EQ(Rest(stream), "1ab456789");
    // Cuts "01ab456789" to its first five characters. The 2 in the next Seek counts from the end,
    // so "!" lands right behind the 4.
    stream.Reduce(5);
    EXPECT_EQ(stream.GetSize(), 5);
    stream.Seek(0, 2);
    stream.Write("!", 1);
    stream.Seek(0);
    EXPECT_EQ(Rest(stream), "01ab4!");
}

TEST(StreamTest, MemoryStreamFillsTheGapBeforeAWriteWithZeroes) {
    CMemoryStream stream;
    EXPECT_EQ(stream.GetData(), nullptr);
    WriteSeekAndCut(stream);
    // The stream ends at 6, so bytes 6 and 7 were never written and must read as zero.
    stream.Seek(8);
    stream.Write("x", 1);
    EXPECT_EQ(std::string(static_cast<const char*>(stream.GetData()), stream.GetDataLength()),
              std::string("01ab4!\0\0x", 9));
}

TEST(StreamTest, FileStreamStoresSubstitutedBytesOneToOne) {
    const std::wstring path = L"stream-邮件.fs";
    CZQFileStream stream;
    EXPECT_FALSE(stream.Open(path, false));
    EXPECT_TRUE(stream.IsFailed());
    ASSERT_TRUE(stream.Create(path));
    WriteSeekAndCut(stream);
    stream.Close();

    std::ifstream file("stream-邮件.fs", std::ios::binary);
    const std::string stored(std::istreambuf_iterator<char>(file), {});
    EXPECT_EQ(stored.size(), 6u);
    // The size is unchanged but each byte differs, so the stream replaces bytes and adds no
    // header.
    for (std::size_t i = 0; i < stored.size(); ++i)
        EXPECT_NE(stored[i], "01ab4!"[i]);

    ASSERT_TRUE(stream.Open(path, true));
    EXPECT_EQ(stream.Write("x", 1), 0u);
    EXPECT_EQ(Rest(stream), "01ab4!");
    stream.Reduce(6);
    EXPECT_EQ(stream.Write("x", 1), 1u) << "cutting leaves the file open for writing";
    stream.Close();
    std::filesystem::remove("stream-邮件.fs");
}

TEST(StreamTest, OnlyWholeZlibStreamsInflate) {
    const std::string text(100000, 't');
    std::string zipped, out = "untouched";
    CZLibStreamUtils::ZipStream(text.data(), text.size(), zipped);
    EXPECT_LT(zipped.size(), 1000u);
    // Only the last byte of the checksum is missing. The text itself would be complete, and still
    // it must be refused.
    EXPECT_FALSE(CZLibStreamUtils::UnZipStream(zipped.data(), zipped.size() - 1, out));
    // The low half of the first byte names the method, 8 for deflate. The letter t is 0x74 and has
    // a 4 there.
    EXPECT_FALSE(CZLibStreamUtils::UnZipStream(text.data(), text.size(), out));
    EXPECT_FALSE(CZLibStreamUtils::UnZipStream(nullptr, 0, out));
    EXPECT_EQ(out, "untouched");
    EXPECT_TRUE(CZLibStreamUtils::UnZipStream(zipped.data(), zipped.size(), out));
    EXPECT_EQ(out, text);
}

} // namespace
