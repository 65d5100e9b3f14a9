/*
 * Turns named SVG drawings into text or pixels in the colours of the look, and leads a style sheet
 * to copies of them on disk. For a sheet the path is WithColoredFiles, ColoredFile, DrawingText
 * and then Keep, with Draw in between where pixels are wanted. A copy is named by the hash of its
 * coloured text, so another colour gives another file.
 */
#include "platform/viewkit/look/Drawing.h"

#include "platform/viewkit/look/Book.h"
#include "platform/viewkit/look/Look.h"

#include <QBuffer>
#include <QCryptographicHash>
#include <QDir>
#include <QGuiApplication>
#include <QPainter>
#include <QRegularExpression>
#include <QSaveFile>
#include <QStandardPaths>
#include <QSvgRenderer>

#include <cmath>

namespace Viewkit::Look {
namespace {

bool Keep(const QString& path, const QByteArray& bytes) {
    // Another size means that the copy is absent or cut short. QSaveFile then puts the new one in
    // place only at commit(), so a failed write leaves no half file.
    if (QFileInfo(path).size() == bytes.size()) // its name tells its content
        return true;
    QDir().mkpath(QFileInfo(path).path());
    QSaveFile file(path);
    return file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size() && file.commit();
}

QByteArray Png(const QByteArray& text, int scale) {
    QBuffer buffer;
    Draw(text, scale).save(&buffer, "PNG");
    return buffer.data();
}

// Qt draws a ground from pixels, and looks for finer ones in "name@2x.png".
QString ColoredFile(const QString& name, const QColor& icon, bool isGround) {
    const QByteArray text = DrawingText(name, icon);
    const QString path = QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) +
                         "/Zorvan/look/" + QCryptographicHash::hash(text, QCryptographicHash::Md5).toHex();
    // Rounded up: a ratio of 1.25 gives 2, and so a "@2x.png" beside the plain file; at 1 there is
    // the plain one alone.
    const int scale = static_cast<int>(std::ceil(qApp->devicePixelRatio()));
    if (isGround && scale > 1)
        Keep(path + '@' + QString::number(scale) + "x.png", Png(text, scale));
    const QString file = path + (isGround ? ".png" : ".svg");
    return Keep(file, isGround ? Png(text, 1) : text) ? file : ResourceFile("image/" + name + ".svg");
}

} // namespace

QByteArray DrawingText(const QString& name, const QColor& icon) {
    QFile file(ResourceFile("image/" + name + ".svg"));
    if (!file.open(QIODevice::ReadOnly))
        return {};
    const auto color = [](const std::string& token) { return Color(token).value_or(Qt::magenta).name(); };
    return WithValues(QString::fromUtf8(file.readAll()), color).replace("currentColor", icon.name()).toUtf8();
}

QImage Draw(const QByteArray& text, double scale) {
    QSvgRenderer drawing(text);
    if (!drawing.isValid())
        return {};
    QImage image(drawing.defaultSize() * scale, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    drawing.render(&painter);
    painter.end();
    // Set after painting, so that the drawing fills the real pixels: 16x16 at 1.5 becomes 24x24
    // pixels that still measure 16x16.
    image.setDevicePixelRatio(scale);
    return image;
}

QString WithColoredFiles(const QString& sheet, const QColor& icon) {
    static const QRegularExpression address(R"((background[-\w]*:[^;{}]*)?url\((image:([\w.]+)\.svg)\))");
    QString result;
    qsizetype done = 0;
    for (auto match = address.globalMatch(sheet); match.hasNext();) {
        const auto found = match.next();
        // Only group 2, the address, is replaced, so "url(" and ")" are copied with the text
        // around them. Group 1 is there only in a background property, and asks for pixels.
        result += QStringView(sheet).mid(done, found.capturedStart(2) - done);
        result += '"' + ColoredFile(found.captured(3), icon, found.hasCaptured(1)) + '"';
        done = found.capturedEnd(2);
    }
    result += QStringView(sheet).mid(done);
    return result;
}

} // namespace Viewkit::Look
