/*
 * Encodes, decodes and resizes images through the application's image service. Encoders answer
 * with a stream, which ReadAll turns into bytes; decoders take bytes from memory, so a file is
 * loaded whole first.
 */
#include "DllUIWrapper/wrapper/ImageProcessor.h"

#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/wrapper/NativeStreamWrapper.h"

namespace Varnu {

namespace {

ZQ::Services::INativeImageService* Images() {
    return CDllApplication::GetServices()->GetImageService();
}

bool ReadAll(ZQ::UI::INativeStream* stream, std::vector<unsigned char>& bytes) {
    Wrapper::CNativeStreamWrapper reader;
    reader.Attach(stream);
    return reader.ReadToBuffer(bytes);
}

} // namespace

bool CImageProcessor::ConvertToJpeg(ZQ::Services::INativeImage* image, std::vector<unsigned char>& bytes,
                                    int quality) {
    // The service takes quality as a fraction: 85 becomes 0.85.
    return ReadAll(Images()->EncodeJpeg(image, quality / 100.f), bytes);
}

bool CImageProcessor::ConvertToPng(ZQ::Services::INativeImage* image, std::vector<unsigned char>& bytes) {
    return ReadAll(Images()->EncodePng(image), bytes);
}

CImageProcessor::Image CImageProcessor::Decode(const std::vector<unsigned char>& bytes, int largestSide) {
    // The size is passed as an int, so the data has to stay below 2 GB.
    return Images()->DecodeSmall(bytes.data(), static_cast<int>(bytes.size()), largestSide);
}

CImageProcessor::Image CImageProcessor::LoadImageFromFile(const std::wstring& path) {
    const std::string content = FileContentHelper::Load(path);
    // A file that gives no content yields a null image without the decoder being asked.
    return content.empty() ? nullptr : Images()->Decode(content.data(), static_cast<int>(content.size()));
}

CImageProcessor::Image CImageProcessor::RawResizeImage(const Image& image, const ZQ::Types::ZQRect& rect,
                                                       int width, int height) {
    return Images()->Resize(image.Get(), rect, width, height);
}

} // namespace Varnu
