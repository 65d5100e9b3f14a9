#pragma once

class QWidget;

namespace Viewkit {

// The window was told to take the keyboard, which it gets in its own time. What closes until then leaves it
// to this one.
void AwaitKeyboard(QWidget* window);
// Before a window closes: the next key is for the window where the person was before. Without this, keys are
// lost until the window manager has seen that the window is gone.
void LeaveKeyboard(const QWidget& window, bool isUnasked);
// The active window, or the one that was told to take its place. Null while the program isn't in front.
QWidget* WindowInFront();
// Whether the window in front has closed a moment ago: a key may have been meant for it.
bool HasFrontJustClosed();
// The same where nobody has asked for that: it takes a person longer to notice.
bool HasFrontGoneUnasked();

} // namespace Viewkit
