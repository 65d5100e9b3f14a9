#pragma once

#include <QColor>
#include <QImage>
#include <QString>

// The SVG files of "ui/image" in the colours of the look. `icon` is what "currentColor" stands for.
namespace Viewkit::Look {

QByteArray DrawingText(const QString& name, const QColor& icon); // empty when there is no such file
QImage Draw(const QByteArray& text, double scale);

// The sheet with every "url(image:name.svg)" leading to a coloured copy, for Qt takes pictures only from
// files.
QString WithColoredFiles(const QString& sheet, const QColor& icon);

} // namespace Viewkit::Look
