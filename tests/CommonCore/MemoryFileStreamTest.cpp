#include "DllUIWrapper/helper/file/MemoryFileStream.h"

#include <gtest/gtest.h>

#include <boost/make_shared.hpp>

namespace {

std::string Read(IMiniStream& stream, int size) {
    std::string bytes(std::max(size, 0), '\0');
    bytes.resize(stream.Read(bytes.data(), size));
    return bytes;
}

TEST(MemoryFileStream, ReadsAndWritesTheStringOfItsCreator) {
    const auto content = boost::make_shared<std::string>("0123456789");
    CMiniComPointerT<IMiniStream> stream = new CMemoryFileStream(content);
    EXPECT_EQ(Read(*stream, 6), "012345");
    EXPECT_EQ(Read(*stream, 10), "6789");
    EXPECT_EQ(Read(*stream, 10), "");
    stream->Seek(1, 8);
    char text[] = "abcd";
    EXPECT_EQ(stream->Write(text, 4), 4);
    EXPECT_EQ(stream->TellPos(), 12);
    EXPECT_EQ(Read(*stream, -1), "");
    stream.Reset();
    EXPECT_EQ(*content, "01234567abcd");
}

TEST(MemoryFileStream, SeeksWithinTheContent) {
    const auto stream = CMemoryFileStream::CreateNew();
    stream->SetSize(10);
    struct {
        int origin, offset, expected;
    } cases[] = {{1, 4, 4},   {0, 3, 7},           {0, -5, 2}, {2, 3, 7},
                 {1, 99, 10}, {0, 2147483647, 10}, {2, 11, 0}, {3, 5, 0}};
    for (const auto& [origin, offset, expected] : cases)
        EXPECT_EQ(stream->Seek(origin, offset), expected) << origin << ' ' << offset;
}

TEST(MemoryFileStream, ShrinkingPullsThePositionBack) {
    const auto stream = CMemoryFileStream::CreateNew();
    stream->SetSize(4);
    EXPECT_EQ(Read(*stream, 3), std::string(3, '\0'));
    stream->SetSize(2);
    EXPECT_EQ(stream->TellPos(), 2);
    stream->SetSize(0);
    EXPECT_EQ(stream->TellPos(), 0);
    EXPECT_EQ(stream->GetData(), nullptr);
}

TEST(MemoryFileStream, GivesItsWholeContentThroughASecondInterface) {
    CMiniComPointerT<IMiniStream> stream = new CMemoryFileStream(boost::make_shared<std::string>("abc"));
    CMiniComPointerT<IMemoryContent> content;
    ASSERT_TRUE(stream->QueryInterface("IMemoryContent", content.ReceiveVoid()));
    CMiniComPointerT<IMiniStream> again;
    ASSERT_TRUE(content->QueryInterface("IMiniStream", again.ReceiveVoid()));
    EXPECT_EQ(again, stream);
    EXPECT_FALSE(content->QueryInterface("IMiniComBase", again.ReceiveVoid()));
    stream.Reset();
    EXPECT_EQ(std::string(static_cast<const char*>(content->GetData()), content->GetFileSize()), "abc");
}

} // namespace
