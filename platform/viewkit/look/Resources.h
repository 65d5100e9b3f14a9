#pragma once

#include "platform/viewkit/Images.h"

#include <QColor>
#include <QFont>
#include <QString>

namespace Viewkit {

// The resource with this name, or null.
CMiniComPointerT<ZQ::UI::INativeDrawable> DrawableOf(const QString& name);

QColor ColorOf(ZQ::UI::INativeColor& color);
QFont FontOf(ZQ::UI::INativeFont& font);

} // namespace Viewkit
