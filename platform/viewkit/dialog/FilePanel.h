#pragma once

#include "platform/viewkit/Dialogs.h"

#include <QString>
#include <QStringList>

class QWidget;

namespace Viewkit {

enum class FilePanel { Open, OpenSeveral, Save, Folder };

struct FilePanelTexts {
    QString title, name, folder, button, filter;
};

// Returns at once; the callback hears the answer, once.
void ShowFilePanel(FilePanel kind, QWidget* owner, const FilePanelTexts& texts,
                   ZQ::UI::INativeFileDialogCallback* callback);

// "label|*.a;*.b" as Qt writes it. "*.*" means every file, also those without a dot.
QStringList NameFilters(const QString& filter);

} // namespace Viewkit
