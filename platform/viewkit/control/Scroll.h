#pragma once

#include <QRect>

class QWidget;

namespace Viewkit {

// Scrolls the panels around the widget until this part of it can be seen.
void BringIntoSight(const QWidget& widget, const QRect& part);

} // namespace Viewkit
