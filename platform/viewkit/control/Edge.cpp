#include "platform/viewkit/layout/ElementRegistry.h"
#include "platform/viewkit/look/Look.h"

#include <QMouseEvent>
#include <QPainter>

#include <algorithm>

namespace Viewkit {
namespace {

constexpr int kReach = 2; // how far the mouse may be beside the line

// A line of one pixel that reaches over its neighbours.
class EdgeWidget : public QWidget {
public:
    int least = 0, most = QWIDGETSIZE_MAX;

    EdgeWidget() { setCursor(Qt::SplitHCursor); }
    QSize sizeHint() const override { return {2 * kReach + 1, 0}; }
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void showEvent(QShowEvent*) override {
        raise();
        parentWidget()->installEventFilter(this);
    }
    // What was dragged wide gives way where a narrow window would cut off the rest, and comes back with the
    // window's width. The rest may also need more room when it shows another page.
    bool eventFilter(QObject*, QEvent* event) override {
        const bool isResized = event->type() == QEvent::Resize;
        if (m_wanted > 0 && (isResized || event->type() == QEvent::LayoutRequest))
            if (Control* const before = Before())
                SetWidth(*before, isResized ? m_wanted : before->GetLayout().width);
        return false;
    }
    void paintEvent(QPaintEvent*) override {
        QPainter(this).fillRect(kReach, 0, 1, height(), Look::Color("line").value_or(Qt::gray));
    }

    void mousePressEvent(QMouseEvent* event) override {
        if (const Control* const before = Before())
            m_origin = event->globalPosition().toPoint().x() - before->Widget()->width();
    }
    void mouseMoveEvent(QMouseEvent* event) override {
        Control* const before = Before();
        if (!before || !(event->buttons() & Qt::LeftButton))
            return;
        m_wanted = SetWidth(*before, event->globalPosition().toPoint().x() - m_origin);
    }

private:
    int SetWidth(Control& before, int wanted) const {
        const int free = parentWidget()->width() - parentWidget()->minimumSizeHint().width();
        auto layout = before.GetLayout();
        layout.width = std::max(least, std::min({wanted, most, layout.width + free}));
        before.SetLayout(layout);
        return layout.width;
    }
    Control* Before() const {
        const Control* const self = Control::Of(this);
        Control* before = nullptr;
        for (Control* const neighbour : self->Container()->Children()) {
            if (neighbour == self)
                break;
            if (neighbour->TakesSpace())
                before = neighbour;
        }
        return before;
    }

    int m_wanted = 0; // as the person has dragged it
    int m_origin = 0; // where the mouse would be at a width of 0
};

class Edge : public Control {
public:
    Edge() : Control(new EdgeWidget) { SetLayout({.left = -kReach, .right = -kReach}); }

    bool SetAttribute(const QString& name, const QString& value) override {
        if (name != "min" && name != "max")
            return Control::SetAttribute(name, value);
        auto& line = *static_cast<EdgeWidget*>(Widget());
        bool good = false;
        (name == "min" ? line.least : line.most) = value.toInt(&good);
        return good;
    }
};

const Element<Edge> edge("edge");

} // namespace
} // namespace Viewkit
