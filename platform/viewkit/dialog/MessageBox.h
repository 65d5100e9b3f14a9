#pragma once

#include <QString>

class QWidget;

namespace Viewkit {

// Blocks until answered; gives a MessageBoxAnswer. `owner` may be null.
int AskPerson(QWidget* owner, const QString& text, const QString& caption, int buttons);

// Lets the open question alone stay on top: the other windows take no input meanwhile, and must not lie over
// it. Call it when another window was shown. False when no question is open.
bool KeepQuestionInSight();

// Shows a short message over the window in front, which goes by itself and takes no clicks.
void ShowToast(const QString& text);

} // namespace Viewkit
