/*
 * Writes the look as one ":root" rule of CSS variables: the scheme, colours, font families, fonts
 * and drawings. The string is a snapshot, so a page needs a new one after the look changes. The
 * drawings are encoded at the first call and kept.
 */
#include "platform/viewkit/look/Book.h"
#include "platform/viewkit/look/Drawing.h"
#include "platform/viewkit/look/Look.h"

#include <QDir>

namespace Viewkit::Look {
namespace {

QString Variable(const QString& name, const QString& value) {
    return "--" + name + ':' + value + ';';
}

// Pages take only the shape from them, so they are the same in every look.
QString Masks() {
    QString masks;
    const QDir folder(ResourceFile("image"));
    for (const QFileInfo& file :
         folder.entryInfoList({"icon_*.svg", "mark_*.svg", "star_*.svg", "empty_*.svg"}))
        masks += Variable(file.baseName(), "url(data:image/svg+xml;base64," +
                                               DrawingText(file.baseName(), Qt::black).toBase64() + ')');
    return masks;
}

} // namespace

QString PageStyle() {
    QString style = Variable("scheme", IsDark() ? "dark" : "light");
    // The light table gives the names, and its own value stands in where the current look lacks
    // one.
    for (const auto& [name, own] : TheBook().light) {
        const QString argb = Color(name).value_or(own).name(QColor::HexArgb);
        // Qt writes alpha first, CSS last: "#80112233" becomes "#11223380", and "#ff112233" just
        // "#112233".
        const QString alpha = argb.mid(1, 2);
        style +=
            Variable(QString::fromStdString(name), '#' + argb.mid(3) + (alpha == "ff" ? QString() : alpha));
    }
    style += Variable("font_family", QuotedFamilies() + ", sans-serif");
    // Weight 500, 13 pixels and a line of 18 give "500 13px/18px var(--font_family)", the order of
    // the CSS "font" shorthand.
    for (const auto& [name, face] : TheBook().fonts)
        style += Variable("font_" + QString::fromStdString(name), QString("%1 %2px/%3px var(--font_family)")
                                                                      .arg(face.font.weight())
                                                                      .arg(face.font.pixelSize())
                                                                      .arg(face.line));
    static const QString& masks = *new QString(Masks());
    return ":root{" + style + masks + '}';
}

} // namespace Viewkit::Look
