/*
 * Measures, shortens and paints plain text with QTextLayout. Prepare sets up a layout with
 * direction, wrapping and the ranges for emoji and for signs to keep apart. FirstLine builds a
 * single line on that, which LineWidth measures and PaintLine draws, so the two agree on widths.
 * EndOfPath searches with LineWidth for the longest end that fits, while TipOf only writes markup.
 */
#include "platform/viewkit/control/Line.h"

#include "platform/viewkit/look/Book.h"

#include <QFontMetricsF>
#include <QPainter>
#include <QTextBoundaryFinder>
#include <QTextLayout>

#include <algorithm>
#include <cmath>
#include <ranges>

namespace Viewkit {
namespace {

constexpr double kEndless = 1e6; // pixels
constexpr QChar kDots(0x2026);

// The first half of a character from the planes of the emoji, or the request to show one as an emoji.
bool MarksEmoji(QChar unit) {
    // These first halves cover U+1F000 to U+1FBFF. An older sign such as the heart U+2764 counts
    // only where U+FE0F follows it.
    return (unit.unicode() >= 0xD83C && unit.unicode() <= 0xD83E) || unit.unicode() == 0xFE0F;
}

// Qt picks a font for each character, and so tears joined emoji apart where the text font has one of their
// parts.
QList<QTextLayout::FormatRange> EmojiIn(const QString& text, const QFont& font) {
    QList<QTextLayout::FormatRange> ranges;
    if (std::ranges::none_of(text, MarksEmoji) || Look::TheBook().families.isEmpty())
        return ranges;
    // The last family in the book has to be the one with the emoji.
    QFont face(Look::TheBook().families.last());
    face.setPixelSize(QFontMetrics(font).height());
    // Keeps Qt from taking parts of a joined emoji from another font.
    face.setStyleStrategy(QFont::NoFontMerging);
    QTextCharFormat emoji;
    emoji.setFont(face);
    QTextBoundaryFinder signs(QTextBoundaryFinder::Grapheme, text);
    // Goes by whole graphemes: man, woman and girl with two joiners are 8 units of UTF-16 and get
    // one range.
    for (qsizetype start = 0, end; (end = signs.toNextBoundary()) >= 0; start = end)
        if (std::any_of(text.begin() + start, text.begin() + end, MarksEmoji))
            ranges.append({static_cast<int>(start), static_cast<int>(end - start), emoji});
    return ranges;
}

void KeepApart(const QString& text, QList<QTextLayout::FormatRange>& ranges) {
    // The formats are empty and change no look; the borders of the ranges are what counts.
    for (const int place : SignsToKeepApart(text))
        ranges.append({place, 1, {}});
}

QString OnOneLine(const QString& text) {
    constexpr int kMostInSight = 1000; // characters
    // Cut before anything is measured, so a huge text costs no more than its first 1000
    // characters.
    QString line = text.left(kMostInSight);
    for (QChar& unit : line)
        if (unit < ' ' || unit == QChar::LineSeparator || unit == QChar::ParagraphSeparator)
            unit = ' ';
    return line;
}

// As much of the text as fits.
QTextLine FirstLine(QTextLayout& layout, const QString& text, const QFont& font, Qt::Alignment alignment,
                    double width) {
    Prepare(layout, text, font, alignment);
    QTextOption option = layout.textOption();
    // Prepare prefers to break between words; here the line may end after any letter, so that more
    // of the text stays.
    option.setWrapMode(QTextOption::WrapAnywhere);
    layout.setTextOption(option);
    layout.beginLayout();
    QTextLine line = layout.createLine();
    // The width is negative where the room is narrower than the dots.
    line.setLineWidth(std::max(width, 0.0));
    layout.endLayout();
    // The line is only a handle into the layout, which has to outlive it.
    return line;
}

} // namespace

QList<int> SignsToKeepApart(const QString& text) {
    const auto isPart = [](QChar unit) { return QStringView(u"-<=>").contains(unit); };
    QList<int> places;
    // "a->b 2x3" gives 2 and 6, the places of ">" and "x".
    for (int i = 1; i < text.size(); ++i)
        if ((isPart(text[i]) && isPart(text[i - 1])) || (text[i] == 'x' && text[i - 1].isDigit()))
            places.append(i);
    return places;
}

QTextOption::WrapMode WrapModeOf(const QString& text) {
    constexpr qsizetype kLongestWord = 1000;
    // A text of up to 1000 units can't hold a longer word, so the finder gets nothing to search.
    QTextBoundaryFinder ends(QTextBoundaryFinder::Line, text.size() > kLongestWord ? text : QString());
    for (qsizetype begin = 0, end = 0; (end = ends.toNextBoundary()) >= 0; begin = end)
        if (end - begin > kLongestWord)
            return QTextOption::WrapAnywhere;
    return QTextOption::WrapAtWordBoundaryOrAnywhere;
}

void Prepare(QTextLayout& layout, const QString& text, const QFont& font, Qt::Alignment alignment) {
    // Without AlignAbsolute Qt would swap left and right in a text that runs from right to left.
    QTextOption option(alignment | Qt::AlignAbsolute);
    option.setTextDirection(text.isRightToLeft() ? Qt::RightToLeft : Qt::LeftToRight);
    option.setWrapMode(WrapModeOf(text));
    layout.setText(text);
    layout.setFont(font);
    layout.setTextOption(option);
    QList<QTextLayout::FormatRange> ranges = EmojiIn(text, font);
    KeepApart(text, ranges);
    // This replaces all earlier formats, so both kinds of range go in together.
    layout.setFormats(ranges);
    layout.setCacheEnabled(true);
}

// Height 20, ascent 12.5 and descent 4 give 14.25, and with the 0.25 added that rounds to 15.
int Baseline(const QFont& font, int height) {
    const QFontMetricsF metrics(font);
    // Rather low than high: so the normal and the small font share it.
    return qRound((height + metrics.ascent() - metrics.descent()) / 2 + 0.25);
}

int LineWidth(const QString& text, const QFont& font) {
    if (text.isEmpty())
        return 0;
    QTextLayout layout;
    const QTextLine line = FirstLine(layout, OnOneLine(text), font, Qt::AlignLeft, kEndless);
    // Rounded up: with 12 for a width of 12.2, PaintLine would find too little room and put dots.
    return static_cast<int>(std::ceil(line.naturalTextWidth()));
}

void PaintLine(QPainter& painter, const QRect& room, const QString& text, const QFont& font,
               Qt::Alignment alignment) {
    if (text.isEmpty())
        return;
    const QString whole = OnOneLine(text);
    QTextLayout layout;
    QTextLine line = FirstLine(layout, whole, font, Qt::AlignLeft, kEndless);
    if (line.naturalTextWidth() > room.width()) {
        const double width = room.width() - QFontMetricsF(font).horizontalAdvance(kDots);
        // A first guess at how many characters fit beside the dots. The loop then takes off one at
        // a time and stops at one letter, even if that is still too wide.
        int fitting = FirstLine(layout, whole, font, Qt::AlignLeft, width).textLength();
        do // a letter can be wider at the end of a word, as in Arabic
            line = FirstLine(layout, whole.left(fitting).trimmed() + kDots, font, Qt::AlignLeft, kEndless);
        while (line.naturalTextWidth() > room.width() && --fitting > 0);
    }
    const double free = room.width() - line.naturalTextWidth();
    // Of a room of 100 with a text of 60, 40 are free: the text begins at 40 on the right, at 20
    // in the middle.
    const double before = alignment & Qt::AlignRight ? free : alignment & Qt::AlignHCenter ? free / 2 : 0;
    // Drawing starts at the top of the line. Taking off the line's own ascent keeps the baseline
    // in place even where an emoji makes the line taller.
    line.draw(&painter, QPointF(room.x() + before, room.y() + Baseline(font, room.height()) - line.ascent()));
}

QString EndOfPath(const QString& text, const QFont& font, int width) {
    if (!text.contains('/') || LineWidth(text, font) <= width)
        return text;
    const auto from = [&](qsizetype start) { return kDots + text.mid(start).trimmed(); };
    const auto starts = std::views::iota(1, static_cast<int>(text.size()) + 1);
    // A later start never makes the text wider, so halving finds the first that fits: about 8
    // measurements for 200 characters.
    const auto start =
        std::ranges::partition_point(starts, [&](int place) { return LineWidth(from(place), font) > width; });
    // Where even the dots are too wide, they alone are the answer.
    return from(start == starts.end() ? text.size() : *start);
}

QString TipOf(const QString& text) {
    constexpr int kLine = 80; // letters. Qt breaks lines by itself, but also those that would have room
    constexpr int kMostLetters = 2000; // more take seconds, and no screen has room for them
    // Cut before escaping, which could otherwise leave half an entity at the end.
    const QString shown = text.size() > kMostLetters ? text.left(kMostLetters) + kDots : text;
    const QStringList lines = shown.toHtmlEscaped().split('\n');
    const bool isShort = std::ranges::all_of(lines, [](const QString& line) { return line.size() <= kLine; });
    // One line of more than 80 is enough to let Qt wrap the whole tip.
    return (isShort ? "<div style='white-space:pre'>" : "<div>") + lines.join("<br>") + "</div>";
}

} // namespace Viewkit
