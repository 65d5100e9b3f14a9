#pragma once

#include "kernel/Export.h"

#include <QByteArray>
#include <QList>
#include <QString>
#include <QUrl>

#include <utility>
#include <vector>

namespace Viewkit {

// What is safe to use of a file name that others chose: its last path component, which hides nothing. Never
// empty.
ZORVAN_API QString SafeFileName(QString name);

// Writes files for other programs, all into one new folder, and gives their addresses. Of a name only the
// last path component counts; equal names are numbered. The files stay until the program ends.
QList<QUrl> WriteSharedFiles(const std::vector<std::pair<QString, QByteArray>>& files);

} // namespace Viewkit
