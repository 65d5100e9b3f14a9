/*
 * Shows text that cannot be edited, on one line or wrapped, and works out the size it needs. The
 * control sets fields of its widget and then calls Changed if the size may be affected, or just
 * asks for a repaint if not. One-line text is painted directly; wrapped text goes through LayOut,
 * which serves both the height and the painting, so the two always agree. The width is measured
 * once and kept until the next Changed.
 */
#include "platform/viewkit/Controls.h"
#include "platform/viewkit/control/Line.h"
#include "platform/viewkit/layout/ElementRegistry.h"
#include "platform/viewkit/look/Look.h"
#include "platform/viewkit/look/Resources.h"

#include <QFrame>
#include <QHelpEvent>
#include <QPainter>
#include <QTextLayout>
#include <QToolTip>

#include <cstring>

namespace Viewkit {
namespace {

// Shows plain text: on one line, ended by dots where the room ends, or on as many lines as it needs.
class TextWidget : public QFrame {
public:
    QString text;
    bool wrap = false;
    bool isPath = false;
    Qt::Alignment alignment = Qt::AlignLeft;
    CMiniComPointerT<ZQ::UI::INativeFont> ownFont;
    CMiniComPointerT<ZQ::UI::INativeColor> ownColor;

    QSize sizeHint() const override {
        ensurePolished();
        // Only the line breaks in the text are counted here, as the width is not yet known: "a\nb"
        // asks for two lines. What wrapping adds comes from heightForWidth.
        const int lines = wrap ? static_cast<int>(text.count('\n')) + 1 : 1;
        return QSize(TextWidth(), LineHeight() * lines)
            .grownBy(contentsMargins())
            .expandedTo({minimumWidth(), 0});
    }

    QSize minimumSizeHint() const override {
        ensurePolished();
        const int letters = QFontMetrics(Face()).averageCharWidth() * 2;
        // Room for two average letters is enough to shrink to, and a shorter text asks for no more
        // than its own width.
        return QSize(std::min(TextWidth(), letters), LineHeight()).grownBy(contentsMargins());
    }

    void Changed() {
        m_textWidth = -1;
        updateGeometry();
        update();
    }

    bool hasHeightForWidth() const override { return wrap; }

    int heightForWidth(int width) const override {
        if (!wrap)
            return sizeHint().height();
        ensurePolished();
        const QMargins margins = contentsMargins();
        QTextLayout layout;
        return LayOut(layout, width - margins.left() - margins.right()) + margins.top() + margins.bottom();
    }

protected:
    void changeEvent(QEvent* event) override {
        if (event->type() == QEvent::FontChange)
            Changed();
        QFrame::changeEvent(event);
    }

    // What had to be cut shows whole under the mouse.
    bool event(QEvent* event) override {
        // Left to Qt if the widget has a tip of its own, if the text wraps, or if it fits and so
        // nothing was cut.
        if (event->type() != QEvent::ToolTip || !toolTip().isEmpty() || wrap || sizeHint().width() <= width())
            return QFrame::event(event);
        QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(), TipOf(text), this);
        return true;
    }

    void paintEvent(QPaintEvent* event) override {
        QFrame::paintEvent(event);
        const QRect room = contentsRect();
        QPainter painter(this);
        painter.setPen(ownColor ? ColorOf(*ownColor) : palette().color(foregroundRole()));
        if (!wrap)
            return PaintLine(painter, room, isPath ? EndOfPath(text, Face(), room.width()) : text, Face(),
                             alignment);
        QTextLayout layout;
        const int height = LayOut(layout, room.width());
        // Centred from top to bottom: 40 in a room of 60 starts 10 down. Text higher than the room
        // starts at the top, so its beginning stays in sight.
        layout.draw(&painter, room.topLeft() + QPoint(0, std::max(0, (room.height() - height) / 2)));
    }

private:
    QFont Face() const { return ownFont ? FontOf(*ownFont) : font(); }
    int LineHeight() const { return Look::LineHeight(Face()); }

    int TextWidth() const {
        if (m_textWidth < 0) {
            m_textWidth = 0;
            // Added to the width, wrap counts as 1, a spare pixel for text that may break. The
            // widest line decides.
            for (const QString& line : wrap ? text.split('\n') : QStringList{text})
                m_textWidth = std::max(m_textWidth, LineWidth(line, Face()) + wrap);
        }
        return m_textWidth;
    }

    int LayOut(QTextLayout& layout, int width) const {
        // QTextLayout does not break at a newline character, only at Unicode's line separator.
        Prepare(layout, QString(text).replace('\n', QChar::LineSeparator), Face(), alignment);
        const int step = LineHeight(), baseline = Baseline(Face(), step);
        int height = 0;
        layout.beginLayout();
        for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
            // Margins wider than the widget would make the width negative.
            line.setLineWidth(std::max(width, 1));
            // Lines are set by a fixed step, not by their own height, so letters from another font
            // do not push them apart. With a step of 20, a baseline at 15 and an ascent of 12, the
            // lines start at 3, 23 and 43.
            line.setPosition({0, height + baseline - line.ascent()});
            height += step;
        }
        layout.endLayout();
        return height;
    }

    mutable int m_textWidth = -1;
};

class Text : public Control, public ZQ::UI::ITextViewAction {
public:
    // Goes through SetWrap, as the size policy has to match the flag from the start.
    Text() : Control(new TextWidget) { SetWrap(false); }

    bool SetAttribute(const QString& name, const QString& value) override {
        if (name == "wrap")
            SetWrap(value == "yes");
        else if (name == "path")
            Shown().isPath = value == "yes";
        else if (name == "align")
            Shown().alignment = value == "center" ? Qt::AlignHCenter
                                : value == "end"  ? Qt::AlignRight
                                                  : Qt::AlignLeft;
        else
            return Control::SetAttribute(name, value);
        return true;
    }

    void* GetAction(const char* name) override {
        return std::strcmp(name, "ITextViewAction") == 0 ? static_cast<ZQ::UI::ITextViewAction*>(this)
                                                         : nullptr;
    }

    void SetSingleLine(bool singleLine) override {
        SetWrap(!singleLine);
        // The kept width depends on wrapping too: a text with line breaks is measured line by line
        // only when it wraps.
        Changed();
    }
    void SetFont(ZQ::UI::INativeFont* font) override {
        Shown().ownFont = font;
        Changed();
    }
    void SetTextColor(ZQ::UI::INativeColor* color) override {
        Shown().ownColor = color;
        // A colour does not alter the size, so a repaint will do.
        Shown().update();
    }
    void OnLookChanged() override { Changed(); }
    bool IsText() const override { return true; }

private:
    void ShowText(const QString& text) override {
        // The same text again costs no new measurement or layout.
        if (Shown().text == text)
            return;
        Shown().text = text;
        Changed();
    }
    void SetWrap(bool wrap) {
        Shown().wrap = wrap;
        // A single line keeps its height when there is room to spare; wrapped text may be given
        // more or less.
        Shown().setSizePolicy(QSizePolicy::Preferred, wrap ? QSizePolicy::Preferred : QSizePolicy::Fixed);
    }
    void Changed() { Shown().Changed(); }
    TextWidget& Shown() const { return *static_cast<TextWidget*>(Widget()); }
};

const Element<Text> text("text");

} // namespace
} // namespace Viewkit
