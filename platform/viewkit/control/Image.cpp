#include "platform/viewkit/image/Image.h"
#include "platform/viewkit/Controls.h"
#include "platform/viewkit/layout/ElementRegistry.h"
#include "platform/viewkit/look/Resources.h"

#include <QFrame>
#include <QPainter>
#include <QPainterPath>

#include <cstring>

namespace Viewkit {
namespace {

// Shows a picture in its own size, or smaller where the room is small.
class ImageWidget : public QFrame {
public:
    CMiniComPointerT<ZQ::UI::INativeDrawable> drawable;
    bool round = false;

    QSize sizeHint() const override {
        ensurePolished();
        return Pixels().deviceIndependentSize().toSize().grownBy(contentsMargins());
    }
    QSize minimumSizeHint() const override { return QSize(0, 0).grownBy(contentsMargins()); }

protected:
    void paintEvent(QPaintEvent* event) override {
        QFrame::paintEvent(event);
        const QImage pixels = Pixels();
        if (pixels.isNull())
            return;
        const QRect room = contentsRect();
        QSizeF size = pixels.deviceIndependentSize();
        if (size.width() > room.width() || size.height() > room.height())
            size.scale(room.size(), Qt::KeepAspectRatio);
        QRect place(QPoint(), size.toSize());
        place.moveCenter(room.center());
        QPainter painter(this);
        painter.setRenderHints(QPainter::SmoothPixmapTransform | QPainter::Antialiasing);
        if (round) {
            QPainterPath circle;
            circle.addEllipse(place);
            painter.setClipPath(circle);
        }
        const QSize exact = place.size() * devicePixelRatioF();
        if (exact == pixels.size())
            painter.drawImage(place, pixels);
        else // Qt's painter alone would leave out pixels
            painter.drawImage(place, pixels.scaled(exact, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    }

private:
    QImage Pixels() const { return drawable ? PixelsOf(drawable.Get()) : QImage(); }
};

class ImageView : public Control, public ZQ::UI::IImageViewAction {
public:
    ImageView() : Control(new ImageWidget) {}

    bool SetAttribute(const QString& name, const QString& value) override {
        if (name == "image")
            SetDrawable(DrawableOf(value).Get());
        else if (name == "round")
            Shown().round = value == "yes";
        else
            return Control::SetAttribute(name, value);
        return true;
    }

    void* GetAction(const char* name) override {
        return std::strcmp(name, "IImageViewAction") == 0 ? static_cast<ZQ::UI::IImageViewAction*>(this)
                                                          : nullptr;
    }

    void SetImage(ZQ::Services::INativeImage* image) override {
        SetDrawable(image ? CMiniComPointerT<ImageDrawable>(new ImageDrawable(image)).Get() : nullptr);
    }
    void SetDrawable(ZQ::UI::INativeDrawable* drawable) override {
        Shown().drawable = drawable;
        OnLookChanged();
    }
    ZQ::UI::INativeDrawable* GetDrawable() override { return Shown().drawable.Get(); }
    void SetLetter(const wchar_t*, const char*) override { SetDrawable(nullptr); }
    void OnLookChanged() override {
        Shown().updateGeometry();
        Shown().update();
    }

private:
    ImageWidget& Shown() const { return *static_cast<ImageWidget*>(Widget()); }
};

const Element<ImageView> image("image");

} // namespace
} // namespace Viewkit
