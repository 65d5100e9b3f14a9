#pragma once

class QWidget;

namespace Viewkit {

// The window was told to take the keyboard, which it gets in its own time. What closes until then leaves it
// to this one.
void AwaitKeyboard(QWidget* window);

} // namespace Viewkit
