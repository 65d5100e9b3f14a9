/*
 * Forwards drawing calls to a canvas that the drawing service creates for each object.
 */
#include "DllUIWrapper/wrapper/ImageCanvas.h"

#include "DllUIWrapper/platform/DllApplication.h"

namespace Varnu {

CImageCanvas::CImageCanvas()
    : m_canvas(CDllApplication::GetServices()->GetDrawingService()->CreateCanvas()) {}

void CImageCanvas::DrawImage(int x, int y, int width, int height, ZQ::Services::INativeImage* image,
                             bool smooth) {
    // Source and target have the same size, so the picture is cropped to width by height and not
    // scaled.
    if (image)
        m_canvas->DrawImage({x, y, width, height}, image, {0, 0, width, height}, smooth);
}

void CImageCanvas::DrawText(int x, int y, int width, int height, const std::wstring& text) {
    m_canvas->DrawText({x, y, width, height}, text.c_str());
}

} // namespace Varnu
