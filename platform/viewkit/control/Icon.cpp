#include "platform/viewkit/control/Icon.h"

#include "platform/viewkit/image/Image.h"

namespace Viewkit {

void ShowIcon(QAbstractButton& button, ZQ::UI::INativeDrawable* picture) {
    const QImage pixels = picture ? PixelsOf(picture) : QImage();
    button.setIcon(QPixmap::fromImage(pixels));
    if (!pixels.isNull())
        button.setIconSize(pixels.deviceIndependentSize().toSize());
}

} // namespace Viewkit
