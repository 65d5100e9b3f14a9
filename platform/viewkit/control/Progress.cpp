/*
 * Shows how far something has come, as a bar, or that it is still going on, as a turning arc. The
 * bar is Qt's own, with the asked position kept beside it. The arc is driven by a timer in its
 * widget: each tick moves the angle and asks for a repaint, and the paint code decides whether
 * there is anything to see yet. It is started and stopped by calls, or by the widget's being shown
 * and hidden if the "running" attribute says so.
 */
#include "platform/viewkit/Controls.h"
#include "platform/viewkit/layout/ElementRegistry.h"
#include "platform/viewkit/look/Look.h"

#include <QBasicTimer>
#include <QElapsedTimer>
#include <QPainter>
#include <QProgressBar>
#include <QTimerEvent>

#include <cstring>

namespace Viewkit {
namespace {

class Progress : public Control, public ZQ::UI::IProgressBarAction {
public:
    Progress() : Control(new QProgressBar) {
        Bar().setTextVisible(false);
        Bar().setRange(0, 100);
        Bar().setValue(0);
    }

    void* GetAction(const char* name) override {
        return std::strcmp(name, "IProgressBarAction") == 0 ? static_cast<ZQ::UI::IProgressBarAction*>(this)
                                                            : nullptr;
    }
    void SetRange(int min, int max) override { Bar().setRange(min, max); }
    // QProgressBar ignores a value outside its range, so the bar gets the nearest one inside. The
    // caller still reads back its own number: with 0 to 100, a position of 130 fills the bar and
    // GetPosition returns 130.
    void SetPosition(int position) override {
        m_position = position;
        Bar().setValue(std::clamp(position, Bar().minimum(), Bar().maximum()));
    }
    int GetPosition() override { return m_position; }

private:
    QProgressBar& Bar() const { return *static_cast<QProgressBar*>(Widget()); }
    int m_position = 0;
};

// Turns while something is under way; invisible otherwise, and for what is over soon, in the same place.
class BusyWidget : public QWidget {
public:
    void Turn(bool turn) {
        // Starting again while it turns must not restart the clock, or repeated calls would keep
        // the arc hidden.
        if (turn && !m_timer.isActive())
            m_running.start();
        if (turn)
            m_timer.start(kStep, this);
        else
            m_timer.stop();
        // Needed for stopping too: the repaint then draws nothing and so wipes the arc.
        update();
    }
    QSize sizeHint() const override { return {20, 20}; }

    bool turnsWhileShown = false;

protected:
    void showEvent(QShowEvent*) override {
        // The timer runs only while the widget is shown, so a hidden one costs no ticks.
        if (turnsWhileShown)
            Turn(true);
    }
    void hideEvent(QHideEvent*) override {
        if (turnsWhileShown)
            Turn(false);
    }
    void timerEvent(QTimerEvent*) override {
        // 12 degrees a step make 30 steps for a full turn, about one second at 33 milliseconds
        // each.
        m_angle = (m_angle + 12) % 360;
        update();
    }
    void paintEvent(QPaintEvent*) override {
        if (!m_timer.isActive() || !m_running.hasExpired(kUnnoticed))
            return;
        // The 4 pixels leave room for the pen around the circle. At the hinted 20 by 20 the circle
        // is 16 wide, and it never exceeds 28.
        const int size = std::min({width(), height(), 32}) - 4;
        QRect circle(0, 0, size, size);
        circle.moveCenter(rect().center());
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(Look::Color("line").value_or(Qt::gray), 2));
        painter.drawEllipse(circle);
        painter.setPen(QPen(Look::Color("accent").value_or(Qt::gray), 2, Qt::SolidLine, Qt::RoundCap));
        // Qt counts in sixteenths of a degree and counterclockwise, so the minus makes the arc
        // turn clockwise. It spans a quarter of the circle.
        painter.drawArc(circle, -m_angle * 16, 90 * 16);
    }

private:
    static constexpr int kStep = 33, kUnnoticed = 300; // milliseconds
    QBasicTimer m_timer;
    QElapsedTimer m_running;
    int m_angle = 0;
};

class Busy : public Control, public ZQ::UI::IIndicatorViewAction {
public:
    Busy() : Control(new BusyWidget) {}
    bool SetAttribute(const QString& name, const QString& value) override {
        if (name != "running")
            return Control::SetAttribute(name, value);
        // Read only when the widget is shown or hidden, so a change takes effect at the next of
        // these.
        Shown().turnsWhileShown = value == "yes";
        return true;
    }
    void* GetAction(const char* name) override {
        return std::strcmp(name, "IIndicatorViewAction") == 0
                   ? static_cast<ZQ::UI::IIndicatorViewAction*>(this)
                   : nullptr;
    }
    void Start() override { Shown().Turn(true); }
    void Stop() override { Shown().Turn(false); }

private:
    BusyWidget& Shown() const { return *static_cast<BusyWidget*>(Widget()); }
};

const Element<Progress> progress("progress");
const Element<Busy> busy("busy");

} // namespace
} // namespace Viewkit
