#pragma once

#include "kernel/Export.h"

#include <QString>

#include <memory>
#include <utility>
#include <vector>

namespace Viewkit {

// One element of a layout, menu or look file.
struct LayoutNode {
    QString tag;
    std::vector<std::pair<QString, QString>> attributes;
    std::vector<LayoutNode> children;
    QString content; // the text between the tags

    QString Attribute(const char* name) const; // empty when missing
};

// Reads a file below the resource folder's "ui", once. Null, with a line in the log, when it is missing or
// not well formed.
std::shared_ptr<const LayoutNode> ReadLayoutFile(const QString& name);

// The same for a text that no file holds; for tests.
void AddLayoutText(const QString& name, const QByteArray& text);

// The path of a file below the resource folder's "ui".
QString ResourceFile(const QString& name);

// The text for an id of a layout or menu, by the installed provider; the id itself when there is none.
ZORVAN_API QString TextOfId(const QString& id);

} // namespace Viewkit
