#include "platform/viewkit/Controls.h"
#include "platform/viewkit/layout/ElementRegistry.h"
#include "platform/viewkit/look/Resources.h"

#include <QFrame>
#include <QHelpEvent>
#include <QPainter>
#include <QTextLayout>
#include <QToolTip>

#include <cmath>
#include <cstring>

namespace Viewkit {
namespace {

// Shows plain text: on one line, ended by dots where the room ends, or on as many lines as it needs.
class TextWidget : public QFrame {
public:
    QString text;
    bool wrap = false;
    Qt::Alignment alignment = Qt::AlignLeft;
    CMiniComPointerT<ZQ::UI::INativeFont> ownFont;
    CMiniComPointerT<ZQ::UI::INativeColor> ownColor;

    QSize sizeHint() const override {
        ensurePolished();
        const QFontMetrics metrics(Face());
        int width = 0;
        for (const QString& line : text.split('\n'))
            width = std::max(width, metrics.horizontalAdvance(line));
        const int lines = wrap ? static_cast<int>(text.count('\n')) + 1 : 1;
        return QSize(width + 1, metrics.height() * lines).grownBy(contentsMargins());
    }

    QSize minimumSizeHint() const override {
        ensurePolished();
        const QFontMetrics metrics(Face());
        return QSize(text.isEmpty() ? 0 : metrics.averageCharWidth() * 2, metrics.height())
            .grownBy(contentsMargins());
    }

    bool hasHeightForWidth() const override { return wrap; }

    int heightForWidth(int width) const override {
        if (!wrap)
            return sizeHint().height();
        ensurePolished();
        const QMargins margins = contentsMargins();
        QTextLayout layout(LineText(), Face());
        const double height = LayOut(layout, width - margins.left() - margins.right());
        return static_cast<int>(std::ceil(height)) + margins.top() + margins.bottom();
    }

protected:
    // What had to be cut shows whole under the mouse.
    bool event(QEvent* event) override {
        if (event->type() != QEvent::ToolTip || !toolTip().isEmpty() || wrap || sizeHint().width() <= width())
            return QFrame::event(event);
        QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(),
                           "<qt>" + text.toHtmlEscaped() + "</qt>", this);
        return true;
    }

    void paintEvent(QPaintEvent* event) override {
        QFrame::paintEvent(event);
        const QRect room = contentsRect();
        QPainter painter(this);
        painter.setFont(Face());
        painter.setPen(ownColor ? ColorOf(*ownColor) : palette().color(foregroundRole()));
        if (!wrap) {
            const QString line = QString(text).replace('\n', ' ');
            painter.drawText(room, Qt::TextSingleLine | Qt::AlignVCenter | alignment,
                             painter.fontMetrics().elidedText(line, Qt::ElideRight, room.width()));
            return;
        }
        QTextLayout layout(LineText(), Face());
        const double height = LayOut(layout, room.width());
        layout.draw(&painter, room.topLeft() + QPointF(0, std::max(0.0, (room.height() - height) / 2)));
    }

private:
    QFont Face() const { return ownFont ? FontOf(*ownFont) : font(); }
    QString LineText() const { return QString(text).replace('\n', QChar::LineSeparator); }

    double LayOut(QTextLayout& layout, int width) const {
        QTextOption option(alignment);
        option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
        layout.setTextOption(option);
        double height = 0;
        layout.beginLayout();
        for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
            line.setLineWidth(std::max(width, 1));
            line.setPosition({0, height});
            height += line.height();
        }
        layout.endLayout();
        return height;
    }
};

class Text : public Control, public ZQ::UI::ITextViewAction {
public:
    Text() : Control(new TextWidget) { SetWrap(false); }

    bool SetAttribute(const QString& name, const QString& value) override {
        if (name == "wrap")
            SetWrap(value == "yes");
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
        Changed();
    }
    void SetFont(ZQ::UI::INativeFont* font) override {
        Shown().ownFont = font;
        Changed();
    }
    void SetTextColor(ZQ::UI::INativeColor* color) override {
        Shown().ownColor = color;
        Shown().update();
    }
    void OnLookChanged() override { Changed(); }

private:
    void ShowText(const QString& text) override {
        if (Shown().text == text)
            return;
        Shown().text = text;
        Shown().setAccessibleName(text);
        Changed();
    }
    void SetWrap(bool wrap) {
        Shown().wrap = wrap;
        Shown().setSizePolicy(QSizePolicy::Preferred, wrap ? QSizePolicy::Preferred : QSizePolicy::Fixed);
    }
    void Changed() {
        Shown().updateGeometry();
        Shown().update();
    }
    TextWidget& Shown() const { return *static_cast<TextWidget*>(Widget()); }
};

const Element<Text> text("text");

} // namespace
} // namespace Viewkit
