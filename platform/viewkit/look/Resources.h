#pragma once

#include "platform/viewkit/Images.h"

#include <QColor>
#include <QFont>
#include <QImage>
#include <QString>

namespace Viewkit {

// The picture with this name; null, with a line in the log, when there is none.
CMiniComPointerT<ZQ::UI::INativeDrawable> DrawableOf(const QString& name);

// With an icon in this colour.
QImage PixelsOf(ZQ::UI::INativeDrawable* drawable, const QColor& icon);

QColor ColorOf(ZQ::UI::INativeColor& color);
QFont FontOf(ZQ::UI::INativeFont& font);

} // namespace Viewkit
