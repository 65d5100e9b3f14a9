/*
 * Gets the pixels of a picture in a widget's icon colour, and reads the attributes of a picture
 * beside a text.
 */
#include "platform/viewkit/control/Icon.h"

#include "platform/viewkit/image/Image.h"
#include "platform/viewkit/look/Resources.h"

namespace Viewkit {

QImage PixelsIn(const QWidget& widget, ZQ::UI::INativeDrawable* picture) {
    // The AlternateBase role carries the icon colour, so changing it recolours icons.
    return PixelsOf(picture, widget.palette().color(QPalette::AlternateBase));
}

bool Icon::SetAttribute(const QString& name, const QString& value) {
    bool good = false;
    if (name == "image") {
        picture = DrawableOf(value);
        good = picture.Get();
    } else if (name == "image_gap") {
        gap = value.toInt(&good);
    }
    return good;
}

QSize Icon::Size() const {
    // Only the size counts here, so no colour is given.
    return PixelsOf(picture.Get()).deviceIndependentSize().toSize();
}

} // namespace Viewkit
