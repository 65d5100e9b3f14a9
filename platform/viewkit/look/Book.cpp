/*
 * Reads colours, font families, fonts and styles from look.xml into one Book, which TheBook loads
 * on first use and then keeps. Styles are stored by name and also joined into a single Qt style
 * sheet. WithValues replaces names marked with @ in a text by what its caller supplies.
 */
#include "platform/viewkit/look/Book.h"

#include "platform/viewkit/app/Barrier.h"

#include <QRegularExpression>

namespace Viewkit::Look {
namespace {

Book::Face ReadFace(const LayoutNode& node, const QStringList& families) {
    QFont font(families);
    font.setPixelSize(node.Attribute("size").toInt());
    // A missing or unreadable weight gives 0 and leaves the font's default.
    if (const int weight = node.Attribute("weight").toInt())
        font.setWeight(static_cast<QFont::Weight>(weight));
    return {font, node.Attribute("line").toInt()};
}

// Qt's sheets have no colour for icons; one that no control of ours uses carries it into the palette.
QString InQtWords(const LayoutNode& style) {
    static const QRegularExpression self("\\bself\\b");
    // In a style named "row", "self:hover" becomes "#row:hover", which matches widgets by their
    // object name.
    return QString(style.content)
        .replace(self, "#" + style.Attribute("name"))
        .replace("icon-color", "alternate-background-color");
}

Book ReadBook() {
    Book book;
    const auto root = ReadLayoutFile("look.xml");
    // Without the file the book stays empty.
    if (!root)
        return book;
    for (const LayoutNode& node : root->children) {
        const std::string name = node.Attribute("name").toStdString();
        if (node.tag == "color") {
            const QString dark = node.Attribute("dark");
            book.light[name] = QColor(node.Attribute("value"));
            // A colour without a dark value is the same in both modes.
            book.dark[name] = dark.isEmpty() ? book.light[name] : QColor(dark);
        } else if (node.tag == "families") {
            // Fonts take the families read so far, so this element has to stand before them in the
            // file.
            book.families = node.content.split(", ");
        } else if (node.tag == "font") {
            book.fonts[name] = ReadFace(node, book.families);
        } else if (node.tag == "style") {
            book.styles[name] = node;
            book.sheet += InQtWords(node);
        } else {
            Log("look.xml", qPrintable("unknown element " + node.tag));
        }
    }
    return book;
}

} // namespace

const Book& TheBook() {
    // Never deleted, so the reference stays valid even while other static objects are destroyed at
    // exit.
    static const Book& book = *new Book(ReadBook());
    return book;
}

QString WithValues(const QString& text, QString (*valueOf)(const std::string& name)) {
    static const QRegularExpression name("@(\\w+)");
    QString result;
    qsizetype done = 0;
    for (auto match = name.globalMatch(text); match.hasNext();) {
        const auto found = match.next();
        result += QStringView(text).mid(done, found.capturedStart() - done);
        // With "red" for "ink", "color: @ink;" becomes "color: red;". Matches are sought in the
        // original text, so an @ inside a value is not replaced again.
        result += valueOf(found.captured(1).toStdString());
        done = found.capturedEnd();
    }
    result += QStringView(text).mid(done);
    return result;
}

QString QuotedFamilies() {
    // The join closes and opens the quotes between two names, and the outer ones complete the
    // first and the last.
    return '"' + TheBook().families.join("\", \"") + '"';
}

} // namespace Viewkit::Look
