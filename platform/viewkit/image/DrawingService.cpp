/*
 * Paints pictures and lines of text into a pixel buffer and hands the result out as an image.
 * Begin makes a transparent buffer as large as the given rectangle and keeps its corner, which the
 * drawing calls subtract, so callers go on using their own coordinates. Before Begin and after
 * Finish the buffer is null, and drawing does nothing.
 */
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/image/Image.h"

#include <QFontMetrics>
#include <QPainter>

#include <utility>

namespace Viewkit {
namespace {

using namespace ZQ::Services;

QRect ToQt(const ZQ::Types::ZQRect& rect) {
    return {rect.x, rect.y, rect.width, rect.height};
}

// Any thread may draw on a canvas of its own.
class Canvas : public CBaseMiniComImplT<Canvas, INativeCanvas> {
public:
    void Begin(const ZQ::Types::ZQRect& rect) override {
        m_origin = {rect.x, rect.y};
        m_pixels = QImage(rect.width, rect.height, QImage::Format_ARGB32_Premultiplied);
        m_pixels.fill(Qt::transparent);
    }

    void DrawImage(const ZQ::Types::ZQRect& target, INativeImage* image, const ZQ::Types::ZQRect& source,
                   bool smooth) override {
        QImage picture = PixelsOf(image);
        // Changes only this local QImage; the pixels that the image object holds keep their ratio.
        picture.setDevicePixelRatio(1); // the program counts pixels
        if (m_pixels.isNull() || picture.isNull())
            return;
        QPainter painter(&m_pixels);
        painter.translate(-m_origin);
        painter.setRenderHint(QPainter::SmoothPixmapTransform, smooth);
        painter.drawImage(ToQt(target), picture, ToQt(source));
    }

    ZQ::Types::ZQColor SetTextColor(ZQ::Types::ZQColor color) override {
        // Gives back the former colour, so that a caller can restore it.
        return std::exchange(m_color, color);
    }

    void DrawText(const ZQ::Types::ZQRect& rect, const wchar_t* text) override {
        const QString shown = QString::fromWCharArray(text);
        if (m_pixels.isNull() || shown.isEmpty() || rect.width <= 0 || rect.height <= 0)
            return;
        QFont font;
        font.setPixelSize(rect.height);
        const int width = QFontMetrics(font).horizontalAdvance(shown);
        // Too wide a text shrinks in proportion: at height 20, a text 250 wide in a rectangle of
        // 100 gets size 8. The division may round down to 0, which Qt refuses as a pixel size,
        // hence at least 1.
        if (width > rect.width)
            font.setPixelSize(std::max(1, rect.height * rect.width / width));
        QPainter painter(&m_pixels);
        painter.translate(-m_origin);
        painter.setFont(font);
        painter.setPen(QColor(m_color.red, m_color.green, m_color.blue, m_color.alpha));
        painter.drawText(ToQt(rect), Qt::AlignCenter | Qt::TextDontClip | Qt::TextSingleLine, shown);
    }

    // Null if Begin got an empty rectangle or was not called since the last Finish.
    INativeImage* Finish() override { return Image::From(std::exchange(m_pixels, QImage())); }

private:
    QImage m_pixels;
    QPoint m_origin;
    ZQ::Types::ZQColor m_color;
};

class DrawingService : public INativeDrawingService {
public:
    INativeCanvas* CreateCanvas() override { return new Canvas; }
};

const ProvidesService<INativeDrawingService, DrawingService> s_drawing;

} // namespace
} // namespace Viewkit
