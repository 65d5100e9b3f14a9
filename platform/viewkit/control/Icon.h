#pragma once

#include "platform/viewkit/Images.h"

#include <QAbstractButton>

namespace Viewkit {

// Shows the picture in its own size beside the button's text; null takes it away.
void ShowIcon(QAbstractButton& button, ZQ::UI::INativeDrawable* picture);

} // namespace Viewkit
