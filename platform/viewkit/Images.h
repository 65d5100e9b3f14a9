#pragma once

#include "kernel/MiniCom.h"
#include "platform/viewkit/Types.h"

// Images, what is drawn with them, and the services that make them. Returned objects carry no reference.

namespace ZQ::UI {

// Bytes of an encoded image.
struct ZORVAN_API INativeStream : IMiniComBase {
    virtual void SetPosition(int position) = 0;
    virtual int Read(void* buffer, int size) = 0; // bytes read, 0 at the end
};

} // namespace ZQ::UI

namespace ZQ::Services {

struct ZORVAN_API INativeImage : IMiniComBase {
    virtual int GetWidth() = 0; // in pixels
    virtual int GetHeight() = 0;
};

} // namespace ZQ::Services

namespace ZQ::UI {

// A picture for controls and menus. One that was asked for by name follows the theme.
struct ZORVAN_API INativeDrawable : IMiniComBase {
    virtual Services::INativeImage* GetImage() = 0; // null when there is no picture of its name
};

// A colour by name; it follows the theme.
struct ZORVAN_API INativeColor : IMiniComBase {
    virtual Types::ZQColor GetColor() = 0;
};

struct ZORVAN_API INativeFont : IMiniComBase {
    virtual const wchar_t* GetFamily() = 0;
    virtual int GetSize() = 0;
    virtual bool IsBold() = 0;
    virtual bool IsItalic() = 0;
};

} // namespace ZQ::UI

namespace ZQ::Services {

// Every failure is null. A drawing (SVG) is no picture here.
struct ZORVAN_API INativeImageService {
    virtual ~INativeImageService() = default;
    virtual INativeImage* Decode(const void* bytes, int length) = 0;
    // Refuses, without the cost of decoding it, a picture with a longer side than this.
    virtual INativeImage* DecodeSmall(const void* bytes, int length, int largestSide) = 0;
    // The part `rect` of the image, all of it for an empty rectangle, scaled to width x height.
    virtual INativeImage* Resize(INativeImage* image, const Types::ZQRect& rect, int width, int height) = 0;
    virtual UI::INativeStream* EncodeJpeg(INativeImage* image, float quality) = 0; // 0 to 1, on white ground
    virtual UI::INativeStream* EncodePng(INativeImage* image) = 0;
    virtual INativeImage* GetImageByName(const char* name) = 0;
    virtual UI::INativeDrawable* CreateDrawable(INativeImage* image) = 0;
};

// Composes one image. After Finish it draws no more.
struct ZORVAN_API INativeCanvas : IMiniComBase {
    virtual void Begin(const Types::ZQRect& rect) = 0;
    virtual void DrawImage(const Types::ZQRect& target, INativeImage* image, const Types::ZQRect& source,
                           bool smooth) = 0;
    virtual Types::ZQColor SetTextColor(Types::ZQColor color) = 0; // gives the former colour
    virtual void DrawText(const Types::ZQRect& rect,
                          const wchar_t* text) = 0; // in the middle, as high as fits
    virtual INativeImage* Finish() = 0;
};

struct ZORVAN_API INativeDrawingService {
    virtual ~INativeDrawingService() = default;
    virtual INativeCanvas* CreateCanvas() = 0;
};

} // namespace ZQ::Services
