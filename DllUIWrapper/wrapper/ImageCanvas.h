#pragma once

#include "platform/viewkit/Images.h"

#include <string>

namespace Varnu {

// Composes a new image from pictures and text. One thread at a time.
class CImageCanvas {
public:
    CImageCanvas();

    void Init(int width, int height) { m_canvas->Begin({0, 0, width, height}); }
    // The image's top left corner of that size; a null image draws nothing.
    void DrawImage(int x, int y, int width, int height, ZQ::Services::INativeImage* image, bool smooth);
    // In the middle of the rectangle, as high as it.
    void DrawText(int x, int y, int width, int height, const std::wstring& text);
    ZQ::Types::ZQColor SetTextColor(const ZQ::Types::ZQColor& color) { return m_canvas->SetTextColor(color); }
    // The canvas has one font.
    bool PushFont(ZQ::UI::INativeFont*) { return false; }
    void PopFont(ZQ::UI::INativeFont*) {}
    // Ends the drawing.
    CMiniComPointerT<ZQ::Services::INativeImage> GetResult() { return m_canvas->Finish(); }

private:
    const CMiniComPointerT<ZQ::Services::INativeCanvas> m_canvas;
};

} // namespace Varnu
