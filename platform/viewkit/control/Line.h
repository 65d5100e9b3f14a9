#pragma once

#include <QFont>
#include <QList>
#include <QRect>
#include <QString>
#include <QTextOption>

class QPainter;
class QTextLayout;

// Plain text as every control sets it: in its own direction but at the edge that the layout names, emoji in
// colour, on the baseline of the font whatever script it is in.
namespace Viewkit {

// The look's font draws "->" as an arrow and "2x3" with the sign for times. Letters that lie in ranges of
// their own don't see each other, so everything stays as it was written: the places where such ranges begin.
QList<int> SignsToKeepApart(const QString& text);

// Between words, unless one is so long that to look for its end at each line takes many seconds.
QTextOption::WrapMode WrapModeOf(const QString& text);

// Gives the layout its text, font, direction and emoji.
void Prepare(QTextLayout& layout, const QString& text, const QFont& font, Qt::Alignment alignment);
// From the top of a line of this height.
int Baseline(const QFont& font, int height);

// On one line; line breaks count as blanks.
int LineWidth(const QString& text, const QFont& font);
// With the painter's pen; ends in dots where the room ends.
void PaintLine(QPainter& painter, const QRect& room, const QString& text, const QFont& font,
               Qt::Alignment alignment);

// As much of a path's end as fits, behind dots. The beginnings of folders are alike. Other texts stay whole.
QString EndOfPath(const QString& text, const QFont& font, int width);

// The markup of a tip that shows this text.
QString TipOf(const QString& text);

} // namespace Viewkit
