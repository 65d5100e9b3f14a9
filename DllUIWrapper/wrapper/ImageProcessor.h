#pragma once

#include "platform/viewkit/Images.h"

#include <climits>
#include <string>
#include <vector>

namespace Varnu {

// Loads, resizes and encodes images. Failures are false or an empty pointer. UI thread only.
class CImageProcessor {
public:
    using Image = CMiniComPointerT<ZQ::Services::INativeImage>;

    // Both add to `bytes`. The quality goes from 0 to 100.
    static bool ConvertToJpeg(ZQ::Services::INativeImage* image, std::vector<unsigned char>& bytes,
                              int quality);
    static bool ConvertToPng(ZQ::Services::INativeImage* image, std::vector<unsigned char>& bytes);

    static Image Decode(const std::vector<unsigned char>& bytes, int largestSide = INT_MAX);
    static Image LoadImageFromFile(const std::wstring& path);
    // The part `rect` of the image, scaled.
    static Image RawResizeImage(const Image& image, const ZQ::Types::ZQRect& rect, int width, int height);
};

} // namespace Varnu
