#pragma once

#include <QString>

class QWidget;

namespace Viewkit {

// Blocks until answered; gives a MessageBoxAnswer. `owner` may be null.
int AskPerson(QWidget* owner, const QString& text, const QString& caption, int buttons);

// Call it when a window that stays on top was shown: it takes no input while a question is open, and must not
// lie over it. False when none is open.
bool KeepQuestionInSight();

// Shows a short message over the window in front, which goes by itself and takes no clicks.
void ShowToast(const QString& text);

} // namespace Viewkit
