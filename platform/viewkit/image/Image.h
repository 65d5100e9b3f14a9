/*
 * Wraps Qt's pictures and fonts in the interfaces that the program works with. Image::From leads
 * from a QImage to the program's side, and PixelsOf leads back; it knows only Image objects, so
 * another implementation of the interface gives a null picture.
 */
#pragma once

#include "platform/viewkit/Images.h"

#include <QByteArray>
#include <QFont>
#include <QFontInfo>
#include <QImage>

#include <string>

namespace Viewkit {

class Image : public CBaseMiniComImplT<Image, ZQ::Services::INativeImage> {
public:
    // Null for a null picture.
    static Image* From(const QImage& pixels) { return pixels.isNull() ? nullptr : new Image(pixels); }

    int GetWidth() override { return m_pixels.width(); }
    int GetHeight() override { return m_pixels.height(); }
    const QImage& Pixels() const { return m_pixels; }

private:
    explicit Image(const QImage& pixels) : m_pixels(pixels) {}

    // Never null, since the constructor is private and From turns null pictures away.
    QImage m_pixels;
};

// A null picture where there is none.
QImage PixelsOf(ZQ::Services::INativeImage* image);
QImage PixelsOf(ZQ::UI::INativeDrawable* drawable);

// A picture of its own, unlike one of a name.
class ImageDrawable : public CBaseMiniComImplT<ImageDrawable, ZQ::UI::INativeDrawable> {
public:
    explicit ImageDrawable(ZQ::Services::INativeImage* image) : m_image(image) {}
    ZQ::Services::INativeImage* GetImage() override { return m_image.Get(); }

private:
    CMiniComPointerT<ZQ::Services::INativeImage> m_image;
};

class Font : public CBaseMiniComImplT<Font, ZQ::UI::INativeFont> {
public:
    explicit Font(const QFont& font) : m_font(font), m_family(font.family().toStdWString()) {}

    const wchar_t* GetFamily() override { return m_family.c_str(); }
    // QFont's own pixelSize() is -1 for a font set in points; QFontInfo tells the pixels in either
    // case.
    int GetSize() override { return QFontInfo(m_font).pixelSize(); }
    bool IsBold() override { return m_font.bold(); }
    bool IsItalic() override { return m_font.italic(); }
    const QFont& Value() const { return m_font; }

private:
    QFont m_font;
    // Kept as a member because GetFamily hands out a pointer into it, which must outlast the call.
    std::wstring m_family;
};

} // namespace Viewkit
