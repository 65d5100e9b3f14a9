#pragma once

#include <QString>

class QWidget;

namespace Viewkit {

// Blocks until answered; gives a MessageBoxAnswer. `owner` may be null.
int AskPerson(QWidget* owner, const QString& text, const QString& caption, int buttons);

// Shows a short message over the window in front, which goes by itself and takes no clicks.
void ShowToast(const QString& text);

} // namespace Viewkit
