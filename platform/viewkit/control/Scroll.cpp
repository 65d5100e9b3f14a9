/*
 * Scrolls a panel whose controls need more height than it has. The bar's value is the single
 * record of how far it is scrolled: each change of it calls Arrange, which moves the controls up
 * by that much and refits the bar. Wheel, bar and requests to show a certain part all work by
 * setting that value.
 */
#include "platform/viewkit/control/Scroll.h"

#include "platform/viewkit/control/Panel.h"
#include "platform/viewkit/layout/ElementRegistry.h"

#include <QApplication>
#include <QLineEdit>
#include <QScrollBar>
#include <QWheelEvent>

namespace Viewkit {
namespace {

// Gives its controls the height that they want. The bar lies over their right edge, so nothing moves when it
// comes.
class ScrollWidget : public PanelWidget {
public:
    ScrollWidget() {
        m_bar.hide();
        m_bar.setSingleStep(kStep);
        connect(&m_bar, &QScrollBar::valueChanged, this, &ScrollWidget::Arrange);
    }

    void Arrange() override {
        // At least the visible height, so short contents fill the panel. With 500 needed and 200
        // visible the bar runs from 0 to 300, and at 300 the controls start at -300.
        const int whole = std::max(PanelWidget::heightForWidth(width()), height());
        // Must be compared before setRange, which overwrites the old maximum. A nested Arrange,
        // set off by a change of the value, then sees no growth and does not scroll to the field
        // again.
        const bool grew = whole - height() > m_bar.maximum();
        m_bar.setPageStep(height());
        m_bar.setRange(0, whole - height());
        const int barWidth = m_bar.sizeHint().width();
        m_bar.setGeometry(width() - barWidth, 0, barWidth, height());
        if (m_bar.isHidden() == (whole > height()))
            m_bar.setVisible(whole > height());
        m_bar.raise();
        ArrangeIn(QRect(0, -m_bar.value(), width(), whole));
        // A field that its new neighbours have pushed down.
        if (const auto* const field = qobject_cast<QLineEdit*>(window()->focusWidget());
            grew && isAncestorOf(field))
            Show(QRect(field->mapTo(this, QPoint()), field->size()).adjusted(0, 0, 0, kStep / 2));
    }
    int heightForWidth(int width) const override {
        return std::min(PanelWidget::heightForWidth(width), highest);
    }
    int SmallestHeight(int width) const override { return std::min(heightForWidth(width), 2 * kStep); }

    void Show(const QRect& part) {
        // A part higher than the panel can never fit, so the position stays as it is.
        if (part.height() > height())
            return;
        // The part is measured from the visible top, and as it fits, at most one term is not zero.
        // In a panel 200 high, a part from 180 to 220 adds 20; one starting at -30 takes away 30.
        m_bar.setValue(m_bar.value() + std::min(part.top(), 0) + std::max(part.bottom() + 1 - height(), 0));
    }

    int highest = QWIDGETSIZE_MAX;

protected:
    void wheelEvent(QWheelEvent* event) override {
        if (m_bar.isVisible())
            static_cast<QObject&>(m_bar).event(event);
        else
            event->ignore();
    }

private:
    static constexpr int kStep = 20;
    QScrollBar m_bar{Qt::Vertical, this};
};

class Scroll : public Panel {
public:
    Scroll() : Panel(new ScrollWidget) {}

    bool SetAttribute(const QString& name, const QString& value) override {
        if (name != "max")
            return Panel::SetAttribute(name, value);
        return (static_cast<ScrollWidget*>(Widget())->highest = value.toInt()) > 0;
    }
};

const Element<Scroll> scroll("scroll");

} // namespace

void BringIntoSight(const QWidget& widget, const QRect& part) {
    // Goes from the inside out and maps the part anew for each panel, as an inner one may just
    // have moved the widget.
    for (const QWidget* inner = &widget; !inner->isWindow(); inner = inner->parentWidget())
        if (auto* const around = dynamic_cast<ScrollWidget*>(inner->parentWidget()))
            around->Show(QRect(widget.mapTo(around, part.topLeft()), part.size()));
}

} // namespace Viewkit
