#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/image/Image.h"
#include "platform/viewkit/look/Look.h"

#include <QBuffer>
#include <QImageReader>
#include <QPainter>

#include <algorithm>
#include <cmath>
#include <cstring>

namespace Viewkit {
namespace {

using namespace ZQ::Services;

class Stream : public CBaseMiniComImplT<Stream, ZQ::UI::INativeStream> {
public:
    explicit Stream(QByteArray bytes) : m_bytes(std::move(bytes)) {}

    void SetPosition(int position) override {
        m_position = std::clamp(position, 0, static_cast<int>(m_bytes.size()));
    }
    int Read(void* buffer, int size) override {
        const int count = std::clamp(size, 0, static_cast<int>(m_bytes.size()) - m_position);
        std::memcpy(buffer, m_bytes.constData() + m_position, count);
        m_position += count;
        return count;
    }

private:
    const QByteArray m_bytes;
    int m_position = 0;
};

ZQ::UI::INativeStream* Encode(const QImage& pixels, const char* format, int quality) {
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    if (pixels.isNull() || !pixels.save(&buffer, format, quality))
        return nullptr;
    return new Stream(buffer.data());
}

QImage OnWhite(const QImage& pixels) {
    if (!pixels.hasAlphaChannel())
        return pixels;
    QImage opaque(pixels.size(), QImage::Format_RGB32);
    opaque.fill(Qt::white);
    QPainter(&opaque).drawImage(0, 0, pixels);
    return opaque;
}

// The scans of a JPEG and the packed texts of a PNG are read one after the other. A few bytes can stand for
// one that takes long, and no honest picture has that many.
bool IsEndless(const QByteArray& format, const QByteArray& data) {
    constexpr int kMost = 50;
    if (format == "jpeg")
        return data.count(QByteArray("\xff\xda\0", 3)) > kMost;
    return format == "png" && data.count("zTXt") + data.count("iTXt") > kMost;
}

class ImageService : public INativeImageService {
public:
    INativeImage* Decode(const void* bytes, int length) override {
        return DecodeSmall(bytes, length, INT_MAX);
    }

    INativeImage* DecodeSmall(const void* bytes, int length, int largestSide) override {
        if (!bytes || length <= 0)
            return nullptr;
        QByteArray data = QByteArray::fromRawData(static_cast<const char*>(bytes), length);
        QBuffer buffer(&data);
        buffer.open(QIODevice::ReadOnly);
        QImageReader reader(&buffer);
        // To tell a drawing's size, Qt opens the files and devices that it names, and may wait for them
        // forever.
        if (reader.format().startsWith("svg") || IsEndless(reader.format(), data))
            return nullptr;
        const QSize size = reader.size();
        if (std::max(size.width(), size.height()) > largestSide)
            return nullptr;
        // Qt refuses what takes more than 128 MB, as the photographs of many telephones do, and may read more
        // than it is asked for.
        constexpr double kMostPixels = 32e6, kAskedFor = 20e6;
        // No photograph has more. A file of a hundred bytes can claim to, and take gigabytes in the reader.
        constexpr double kLargestPhotograph = 210e6;
        const double pixels = double(size.width()) * size.height();
        if (pixels > kLargestPhotograph)
            return nullptr;
        if (pixels > kMostPixels)
            reader.setScaledSize(size * std::sqrt(kAskedFor / pixels));
        reader.setAutoTransform(true); // photographs may lie on their side
        return Image::From(reader.read());
    }

    INativeImage* Resize(INativeImage* image, const ZQ::Types::ZQRect& rect, int width, int height) override {
        QImage pixels = PixelsOf(image);
        pixels.setDevicePixelRatio(1);
        if (pixels.isNull() || width <= 0 || height <= 0)
            return nullptr;
        const QRect all = pixels.rect();
        const QRect part = rect == ZQ::Types::ZQRect{} ? all : QRect(rect.x, rect.y, rect.width, rect.height);
        if (!part.intersects(all))
            return nullptr;
        return Image::From(
            pixels.copy(part).scaled(width, height, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    }

    ZQ::UI::INativeStream* EncodeJpeg(INativeImage* image, float quality) override {
        return Encode(OnWhite(PixelsOf(image)), "JPEG",
                      std::clamp(static_cast<int>(std::lround(quality * 100)), 0, 100));
    }

    ZQ::UI::INativeStream* EncodePng(INativeImage* image) override {
        constexpr int kQuality =
            50; // Qt's own choice makes a photo no smaller, and takes three times as long
        return Encode(PixelsOf(image), "PNG", kQuality);
    }

    INativeImage* GetImageByName(const char* name) override { return Image::From(Look::Picture(name)); }

    ZQ::UI::INativeDrawable* CreateDrawable(INativeImage* image) override {
        return image ? new ImageDrawable(image) : nullptr;
    }
};

const ProvidesService<INativeImageService, ImageService> s_images;

} // namespace

QImage PixelsOf(INativeImage* image) {
    const auto* own = dynamic_cast<Image*>(image);
    return own ? own->Pixels() : QImage();
}

QImage PixelsOf(ZQ::UI::INativeDrawable* drawable) {
    const CMiniComPointerT<INativeImage> image = drawable ? drawable->GetImage() : nullptr;
    return PixelsOf(image.Get());
}

} // namespace Viewkit
