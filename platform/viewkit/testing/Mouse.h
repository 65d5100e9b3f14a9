#pragma once

#include "platform/viewkit/Testing.h"

#include <QPoint>

class QWidget;

namespace ZQ::Testing {

// Clicks at a place of a window of Qt's, as the system would report it.
void PressAndRelease(QWidget* top, QPoint place, int count, Button which, int modifiers);

} // namespace ZQ::Testing
