/*
 * Tests decoding, scaling, encoding and drawing of pictures, and the passing of files and pictures
 * through the clipboard. Small pictures are written by hand as bytes and go through Decode; larger
 * ones are scaled up from them. Where the content matters, two pictures are encoded the same way
 * and their bytes compared. Other tests feed input that must be refused, and expect null. The
 * clipboard tests share one service, so each first sets the content it looks at.
 */
#include "platform/viewkit/Exchange.h"
#include "platform/viewkit/Images.h"
#include "tests/viewkit/Helpers.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>

using namespace ZQ::Services;
using namespace ZQ::Types;
using namespace std::string_literals;
using testing::ElementsAre;
using ImagePointer = CMiniComPointerT<INativeImage>;

namespace {

INativeImageService& Images() {
    return *Services().GetImageService();
}

INativeClipboardService& Clipboard() {
    return *Services().GetClipboardService();
}

std::string ReadAll(ZQ::UI::INativeStream* stream) {
    // Holds the stream while it is read. A null stream gives an empty string, so a failed encoding
    // can be passed in directly.
    const CMiniComPointerT<ZQ::UI::INativeStream> held = stream;
    std::string bytes;
    char part[1000];
    while (const int count = held ? held->Read(part, sizeof part) : 0)
        bytes.append(part, count);
    return bytes;
}

ImagePointer Decode(const std::string& bytes) {
    return Images().Decode(bytes.data(), static_cast<int>(bytes.size()));
}

// Red on the left, blue on the right.
ImagePointer TwoPixels() {
    // The length is given because the pixels contain zero bytes, at which a plain literal would
    // end: 11 bytes of header and two pixels of 3 bytes make 17.
    return Decode(std::string("P6 2 1 255\n\xff\0\0\0\0\xff", 17));
}

TEST(Images, CutScaleAndEncodeWithoutLoss) {
    const ImagePointer image = TwoPixels();
    ASSERT_TRUE(image);
    // Cuts out the right pixel alone and enlarges it. The result must equal a purely blue picture
    // of the same size, so no red from the neighbour may bleed in.
    const ImagePointer right = Images().Resize(image.Get(), {1, 0, 1, 1}, 3, 5);
    EXPECT_EQ(right->GetWidth(), 3);
    EXPECT_EQ(right->GetHeight(), 5);
    const ImagePointer blue = Decode(std::string("P6 1 1 255\n\0\0\xff", 14));
    EXPECT_EQ(ReadAll(Images().EncodePng(right.Get())),
              ReadAll(Images().EncodePng(ImagePointer(Images().Resize(blue.Get(), {}, 3, 5)).Get())));
    const ImagePointer again = Decode(ReadAll(Images().EncodePng(image.Get())));
    EXPECT_EQ(again->GetWidth(), 2);
}

TEST(Images, APhotographOfFortyEightMegapixelsIsReadAndASmallerOneAsItIs) {
    const auto read = [](int width, int height) {
        // Stretches the two pixels to the full size, so that the JPEG really has that many points
        // and does not merely claim them.
        const ImagePointer photo = Images().Resize(TwoPixels().Get(), {}, width, height);
        return Decode(ReadAll(Images().EncodeJpeg(photo.Get(), 0.5f)));
    };
    const ImagePointer large = read(8000, 6000), usual = read(6000, 4000);
    ASSERT_TRUE(large && usual);
    // The large picture may come back smaller, so only its shape of 4 to 3 is checked: 3 * 8000 =
    // 4 * 6000. Multiplying avoids the rounding of a division.
    EXPECT_EQ(3 * large->GetWidth(), 4 * large->GetHeight());
    EXPECT_EQ(usual->GetWidth(), 6000);
}

// The pipe stands for a device: whoever opens it waits until somebody writes there.
TEST(Images, ADrawingOpensNoFile) {
    // Absolute, so that the link names the pipe whatever directory a reader starts from.
    const std::string pipe = std::filesystem::absolute("pipe");
    // mkfifo fails if the name exists, for example after a run that was broken off.
    std::filesystem::remove(pipe);
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    // A decoder that followed the link would hang here rather than fail the comparison. The
    // drawing is expected to be refused as a whole, not shown without its picture.
    EXPECT_EQ(Decode("<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' "
                     "width='8' height='8'><image width='8' height='8' xlink:href='" +
                     pipe + "'/></svg>"),
              nullptr);
}

// A progressive one, which a reader keeps in memory as a whole before it scales anything.
std::string Jpeg(const std::string& side, int scans) {
    // The side is two bytes, the high one first, and goes in twice, which makes the picture
    // square. The s suffix keeps the zero bytes in each piece.
    std::string file = "\xff\xd8\xff\xdb\x00\x43\x00"s + std::string(64, '\1') + "\xff\xc2\x00\x0b\x08"s +
                       side + side + "\x01\x01\x11\x00"s + "\xff\xc4\x00\x14\x00\x01"s +
                       std::string(16, '\0');
    // Each scan adds just 11 bytes, so 2000 of them cost a reader much work in a file of some
    // 22,000 bytes.
    for (int scan = 0; scan < scans; ++scan)
        file += "\xff\xda\x00\x08\x01\x01\x00\x00\x00\x00\x00"s;
    return file + "\xff\xd9";
}

TEST(Images, ATinyFileThatClaimsToBeHugeIsNotRead) {
    // That claims 400 million points, against the 48 million that are accepted above. With a
    // single scan, the number of parts cannot be the reason for the refusal.
    EXPECT_EQ(Decode(Jpeg("\x4e\x20", 1)), nullptr); // 20,000 points
}

// A file of two megabytes would hold the windows up for minutes.
TEST(Images, APictureOfThousandsOfPartsIsNotRead) {
    const std::string side = "\x00\x08"s, text = "\0\0\0\x03zTXta\0\0\0\0\0\0"s;
    const std::string png = ReadAll(Images().EncodePng(TwoPixels().Get()));
    // A PNG begins with a signature of 8 bytes and a header chunk of 25; other chunks may only
    // follow after these 33.
    const std::size_t header = 33;
    const auto withTexts = [&](int count) {
        std::string file = png;
        // Each insertion goes to the same place and pushes the earlier ones back. At 15 bytes
        // apiece, 2000 of them add 30,000 bytes.
        for (int i = 0; i < count; ++i)
            file.insert(header, text);
        return Decode(file);
    };
    // With 20 parts both kinds must still load, which shows that it is the number of parts, and
    // not their form, that is refused below.
    EXPECT_TRUE(Decode(Jpeg(side, 20)) && withTexts(20));
    EXPECT_FALSE(Decode(Jpeg(side, 2000)) || withTexts(2000));
}

TEST(Images, EveryFailureIsNull) {
    const ImagePointer image = TwoPixels();
    EXPECT_EQ(Images().Decode("no picture", 10), nullptr);
    EXPECT_EQ(Images().Decode(nullptr, 0), nullptr);
    EXPECT_EQ(Images().Resize(image.Get(), {}, 0, 5), nullptr);
    // This rectangle lies wholly outside the picture, which is 2 wide and 1 high.
    EXPECT_EQ(Images().Resize(image.Get(), {9, 9, 1, 1}, 5, 5), nullptr);
    EXPECT_EQ(Images().Resize(nullptr, {}, 5, 5), nullptr);
    EXPECT_EQ(Images().EncodeJpeg(nullptr, 1), nullptr);
    EXPECT_EQ(Images().GetImageByName("nobody has this one"), nullptr);
}

TEST(Images, CanvasDrawsPicturesAndText) {
    const auto draw = [](const wchar_t* text, ZQColor color) {
        const CMiniComPointerT<INativeCanvas> canvas = Services().GetDrawingService()->CreateCanvas();
        canvas->Begin({0, 0, 40, 40});
        canvas->DrawImage({0, 0, 40, 40}, TwoPixels().Get(), {0, 0, 2, 1}, false);
        // Setting a colour returns the one before it. Putting the former one back must therefore
        // return the colour set here, which is checked below.
        const ZQColor former = canvas->SetTextColor(color);
        canvas->DrawText({10, 10, 20, 20}, text);
        EXPECT_EQ(canvas->SetTextColor(former), color);
        const ImagePointer image = canvas->Finish();
        // The picture is handed over once; a second Finish has nothing left to give.
        EXPECT_EQ(canvas->Finish(), nullptr);
        return ReadAll(Images().EncodePng(image.Get()));
    };
    const std::string bare = draw(L"", {});
    EXPECT_NE(draw(L"A", {250, 250, 250, 255}), bare);
    EXPECT_EQ(draw(L"A", {250, 250, 250, 0}), bare); // quite transparent
    // The top left point must be the red of the left pixel, so the picture was stretched over the
    // canvas without being mirrored.
    const ImagePointer corner = Images().Resize(Decode(bare).Get(), {0, 0, 1, 1}, 1, 1);
    const ImagePointer red = Images().Resize(TwoPixels().Get(), {0, 0, 1, 1}, 1, 1);
    EXPECT_EQ(ReadAll(Images().EncodeJpeg(corner.Get(), 1)), ReadAll(Images().EncodeJpeg(red.Get(), 1)));
}

// The cast is unchecked, so Item must be the type that the name stands for.
template <class Item>
CMiniComPointerT<Item> Data(const char* name) {
    CMiniComPointerT<Item> data;
    data.Adopt(static_cast<Item*>(CreateCommonData(name)));
    return data;
}

TEST(Clipboard, GivesFilesWithSafeNamesAndTheirBytes) {
    const auto names = Data<IDllList>("IDllList"), contents = Data<IDllList>("IDllList");
    // Adds to both lists in step: the name and the bytes of one file share an index.
    const auto add = [&](std::wstring name, std::string_view content) {
        const auto text = Data<IDllStringW>("IDllStringW");
        text->Set(name.data(), static_cast<int>(name.size()));
        names->Add(text.Get());
        const auto bytes = Data<IDllBuffer>("IDllBuffer");
        bytes->Set(content.data(), static_cast<int>(content.size()));
        contents->Add(bytes.Get());
    };
    add(L"../../a.txt", "one");
    add(L"a.txt", "two");
    add(L"..", "");
    // In UTF-8 this name takes over 600 bytes, more than the 255 that common Linux file systems
    // allow, so it must be shortened without losing its extension. The content has a zero byte and
    // a line end that must pass unchanged.
    add(std::wstring(200, L'信') + L".pdf", std::string_view("\0\r\n", 3));
    const CMiniComPointerT<ZQ::UI::IWriteExchangeData> data = Clipboard().CreateExchangeData();
    data->SetFiles(names.Get(), contents.Get());
    Clipboard().SetExchangeData(data.Get());

    CMiniComPointerT<IDllList> paths;
    ASSERT_TRUE(Clipboard().HasFiles() && Clipboard().GetFiles(paths.Receive()));
    EXPECT_FALSE(Clipboard().HasUrl());
    std::vector<std::string> found;
    for (int i = 0; i < paths->GetCount(); ++i) {
        CMiniComPointerT<IDllStringW> path;
        paths->GetItem(i, path.ReceiveVoid());
        const std::wstring_view wide = path->GetCString();
        const std::filesystem::path file(std::u32string(wide.begin(), wide.end())); // whatever the locale
        std::ifstream stream(file, std::ios::binary);
        ASSERT_TRUE(stream.is_open()) << file;
        const std::string content{std::istreambuf_iterator<char>(stream), {}};
        // The first three names are compared in full, the shortened fourth only by its extension.
        found.push_back((i < 3 ? file.filename() : file.extension()).string() + '=' + content);
    }
    // The path before the first name is gone, the second gets a number because the first took its
    // name, and a name of dots alone is replaced.
    EXPECT_THAT(found, ElementsAre("a.txt=one", "a (2).txt=two", "file=", std::string(".pdf=\0\r\n", 8)));

    // New text takes the place of the files; the clipboard does not offer both.
    Clipboard().SetText(L"text");
    EXPECT_FALSE(Clipboard().HasFiles());
}

TEST(Clipboard, KeepsAnImage) {
    Clipboard().SetImage(TwoPixels().Get());
    ASSERT_TRUE(Clipboard().HasImage());
    EXPECT_EQ(ImagePointer(Clipboard().GetImage())->GetWidth(), 2);
    Clipboard().SetText(L"");
    EXPECT_EQ(Clipboard().GetImage(), nullptr);
}

} // namespace
