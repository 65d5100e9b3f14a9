/*
 * Draws a push button with its own picture and passes presses by mouse or keyboard on to the
 * program as Click events. The widget half measures text and picture in SizeWith and compares the
 * result with its real width when it paints, so the width alone decides what is left out. The
 * control half reads the attributes, escapes the text and listens to Qt's clicked signal.
 * OnKeyDown just calls click(), so the key takes the same path as the mouse, including the test
 * for hasty clicks.
 */
#include "platform/viewkit/control/Icon.h"
#include "platform/viewkit/control/Line.h"
#include "platform/viewkit/input/Input.h"
#include "platform/viewkit/layout/ElementRegistry.h"

#include <QHelpEvent>
#include <QPushButton>
#include <QStyleOptionButton>
#include <QStylePainter>
#include <QToolTip>

namespace Viewkit {
namespace {

// Where it is narrower than it wants to be, it shows its icon alone, or else its text ends in dots.
class ButtonWidget : public QPushButton {
public:
    Icon picture;
    bool pictureAtEnd = false;
    bool keepsText = false;

    QSize sizeHint() const override { return SizeWith(HasText()); }
    // One that can reduce gives the width without text as its minimum; others with text keep the
    // full width, so a layout that respects minimums does not cut them.
    QSize minimumSizeHint() const override { return SizeWith(HasText() && !CanReduce()); }

protected:
    bool event(QEvent* event) override {
        if (event->type() != QEvent::ToolTip || !toolTip().isEmpty() || !IsReduced())
            return QPushButton::event(event);
        QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(), TipOf(text().replace("&&", "&")),
                           this);
        return true;
    }

    void paintEvent(QPaintEvent*) override {
        QStyleOptionButton option;
        initStyleOption(&option);
        // With a hint of 120, a width of 100 and a text 70 wide, 20 are missing and the text is
        // elided to 50. This must be settled before AddIcon, which asks whether option.text is
        // empty.
        if (IsReduced())
            option.text.clear();
        else if (const int missing = sizeHint().width() - width(); missing > 0)
            option.text =
                fontMetrics().elidedText(text(), Qt::ElideRight, TextWidth() - missing, Qt::TextShowMnemonic);
        if (picture.picture)
            AddIcon(option);
        QStylePainter(this).drawControl(QStyle::CE_PushButton, option);
    }

private:
    static constexpr int kQtGap = 2; // what Qt's style sheets put between icon and text

    bool HasText() const { return !text().isEmpty(); }
    bool CanReduce() const { return picture.picture && !keepsText && !pictureAtEnd; }
    bool IsReduced() const { return HasText() && CanReduce() && width() < sizeHint().width(); }
    int TextWidth() const { return fontMetrics().size(Qt::TextShowMnemonic, text()).width(); }
    int Gap() const { return std::max(picture.gap, kQtGap); }

    QSize SizeWith(bool withText) const {
        // The style sheet's font has to be applied before anything is measured with it.
        ensurePolished();
        QStyleOptionButton option;
        initStyleOption(&option);
        // At least as high as a line of text, also where the picture is lower.
        QSize content = picture.Size().expandedTo({0, fontMetrics().height()});
        if (withText)
            content.rwidth() += TextWidth() + (picture.picture ? Gap() : 0);
        return style()->sizeFromContents(QStyle::CT_PushButton, &option, content, this);
    }

    // The rest of the gap is a clear part of the picture.
    void AddIcon(QStyleOptionButton& option) const {
        const QImage pixels = PixelsIn(*this, picture.picture.Get());
        if (pixels.isNull())
            return;
        // For a gap of 6 the style adds 2 and the picture is widened by 4; without text beside it,
        // it needs no gap.
        const int clear = option.text.isEmpty() ? 0 : Gap() - kQtGap;
        option.iconSize = picture.Size() + QSize(clear, 0);
        QPixmap wider(option.iconSize * pixels.devicePixelRatio());
        wider.setDevicePixelRatio(pixels.devicePixelRatio());
        wider.fill(Qt::transparent);
        // The clear strip faces the text: right of a picture at the start, left of one at the end,
        // which the right-to-left direction puts behind the text.
        QPainter(&wider).drawImage(pictureAtEnd ? clear : 0, 0, pixels);
        // Without a pixmap for Disabled, Qt would make a greyed one itself.
        for (const QIcon::Mode mode : {QIcon::Normal, QIcon::Disabled, QIcon::Active})
            option.icon.addPixmap(wider, mode);
        if (pictureAtEnd)
            option.direction = Qt::RightToLeft;
    }
};

// A click gives it no focus, so the field that was edited keeps it; the Tab key does.
class Button : public Control {
public:
    Button() : Control(new ButtonWidget) {
        Face().setFocusPolicy(Qt::TabFocus);
        QObject::connect(&Face(), &QPushButton::clicked, this, [this] {
            if (!IsHasty())
                Fire(ZQ::UI::GuiEvent::Click);
        });
    }

    bool SetAttribute(const QString& name, const QString& value) override {
        if (name == "image_place") {
            Face().pictureAtEnd = value == "end";
            return Face().pictureAtEnd || value == "start";
        }
        if (name == "hasty") {
            m_takesHasty = value != "no";
            return value == "no";
        }
        if (name == "tab") {
            Face().setFocusPolicy(value == "no" ? Qt::NoFocus : Qt::TabFocus);
            return value == "no" || value == "yes";
        }
        // No return here, as Control keeps a shrink flag of its own under the same name.
        if (name == "shrink")
            Face().keepsText = value == "no";
        return Face().picture.SetAttribute(name, value) || Control::SetAttribute(name, value);
    }

    // It comes before the window's own button for this key.
    bool OnKeyDown(int key, bool ctrl) override {
        // A held key still gets true, so it goes no further, but it does not click again. A
        // disabled button leaves the key to others.
        const bool pressed = key == ZQ::Types::KeyReturn && !ctrl && Face().isEnabled();
        if (pressed && !LastInput().held)
            Face().click();
        return pressed;
    }
    // The mouse has pressed it already.
    void OnMouse(MouseAction& action) override {
        // Click is fired from the clicked signal; Control::OnMouse would fire it a second time.
        if (action.kind == MouseAction::RightClick)
            Control::OnMouse(action);
        else
            action.taken = true;
    }
    void OnLookChanged() override { Face().updateGeometry(); }

private:
    // Also where a list has closed up and moved the next row's button there.
    bool IsHasty() {
        struct Click {
            quint64 time = 0;
            QRect place = {};
        };
        static Click last; // of all buttons
        const Click now{LastInput().time, {Face().mapToGlobal(QPoint()), Face().size()}};
        // Stored before the test, so a dropped click also counts as the previous one for the next.
        // Clicks with the same input time pass, and the comparison of times keeps the unsigned
        // difference from wrapping. Before the first click the place is empty and intersects
        // nothing.
        const Click before = std::exchange(last, now);
        return !m_takesHasty && now.time > before.time && now.time - before.time < kHaste &&
               now.place.intersects(before.place);
    }

    // "R&D" becomes "R&&D", else Qt would read the ampersand as the mark of a shortcut key.
    void ShowText(const QString& text) override { Face().setText(QString(text).replace('&', "&&")); }
    bool IsNamedByText() const override { return true; }
    ButtonWidget& Face() const { return *static_cast<ButtonWidget*>(Widget()); }

    bool m_takesHasty = true;
};

const Element<Button> button("button");

} // namespace
} // namespace Viewkit
