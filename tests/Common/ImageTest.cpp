/*
 * Takes one small picture through loading, cutting, scaling and encoding, and checks that a
 * missing or unreadable file gives an empty image.
 */
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/wrapper/ImageProcessor.h"

#include <gtest/gtest.h>

#include <filesystem>

using Varnu::CImageProcessor;
using Varnu::FileContentHelper;

TEST(ImageProcessor, LoadsCutsAndEncodes) {
    const std::wstring path = std::filesystem::absolute("image").wstring();
    EXPECT_FALSE(CImageProcessor::LoadImageFromFile(path + L"-missing"));
    // A binary PPM of 4 x 2 pixels with three bytes each, so 24 bytes of data follow the header.
    FileContentHelper::Save(path, "P6 4 2 255 " + std::string(4 * 2 * 3, '\x40'));
    const CImageProcessor::Image image = CImageProcessor::LoadImageFromFile(path);
    FileContentHelper::Save(path, "no image");
    EXPECT_FALSE(CImageProcessor::LoadImageFromFile(path));
    std::filesystem::remove(path);
    // The image must not depend on its file, which has been overwritten and removed by now.
    ASSERT_TRUE(image);

    // Takes the 2 x 2 pixels that start at column 1 and scales them to 20 x 10.
    const CImageProcessor::Image part = CImageProcessor::RawResizeImage(image, {1, 0, 2, 2}, 20, 10);
    ASSERT_TRUE(part);
    EXPECT_EQ(part->GetWidth(), 20);
    EXPECT_EQ(part->GetHeight(), 10);

    std::vector<unsigned char> png, jpeg;
    EXPECT_TRUE(CImageProcessor::ConvertToPng(part.Get(), png));
    // ConvertToPng appends to the vector, so a second call with the same one doubles its size.
    const auto once = png;
    EXPECT_TRUE(CImageProcessor::ConvertToPng(part.Get(), png));
    EXPECT_EQ(png.size(), 2 * once.size());
    EXPECT_EQ(once[1], 'P');
    EXPECT_TRUE(CImageProcessor::ConvertToJpeg(part.Get(), jpeg, 90));
    EXPECT_EQ(jpeg[0], 0xff);
}
