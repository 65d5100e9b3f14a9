/*
 * Shows a still of one screen and lets the mouse mark a part of it. Press sets the start, moves
 * reshape m_region and repaint, and release cuts that part from the still. The ways out meet in
 * Finish, which gives up the keyboard, hides the window and calls the function.
 */
#include "platform/viewkit/capture/RegionPicker.h"

#include "platform/viewkit/look/Look.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScreen>

namespace Viewkit {

// The screen is grabbed before show(), so this window is not in the picture.
RegionPicker::RegionPicker(QScreen& screen, std::function<void(const QImage&)> picked)
    : QWidget(nullptr, Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint | Qt::BypassWindowManagerHint)
    , m_screen(screen.grabWindow(0))
    , m_picked(std::move(picked)) {
    setAttribute(Qt::WA_QuitOnClose, false);
    setCursor(Qt::CrossCursor);
    setGeometry(screen.geometry());
    show();
    // The window manager is bypassed and gives this window no focus, so keys such as Escape need
    // the grab.
    grabKeyboard();
}

void RegionPicker::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.drawPixmap(rect(), m_screen);
    QColor veil = Look::Color("paper_text").value_or(QColor());
    veil.setAlphaF(0.45f);
    for (const QRect& outside : QRegion(rect()) - m_region)
        painter.fillRect(outside, veil);
    if (m_region.isEmpty())
        return;
    painter.setPen(Look::Color("accent").value_or(QColor()));
    // The outline lies just outside the region: for columns 10 to 19 it is drawn on 9 and 20.
    painter.drawRect(m_region.adjusted(-1, -1, 0, 0));
}

void RegionPicker::mousePressEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton)
        m_start = event->pos();
}

void RegionPicker::mouseMoveEvent(QMouseEvent* event) {
    if (!m_start)
        return;
    // A drag may go up or left: from (30, 40) to (10, 10) gives a 20 by 30 rectangle at (10, 10).
    m_region = QRectF(*m_start, event->pos()).normalized().toRect() & rect();
    update();
}

// A click without a drag begins anew.
void RegionPicker::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::RightButton)
        return Finish({});
    mouseMoveEvent(event);
    m_start.reset();
    if (!m_region.isEmpty())
        Finish(Cut(m_region).toImage());
}

void RegionPicker::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape)
        Finish({});
    else if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        Finish(m_screen.toImage());
}

QPixmap RegionPicker::Cut(const QRect& region) const {
    // The still is in device pixels, the region in the widget's units. A still 3840 wide on a
    // widget 1920 wide gives 2, so a width of 100 becomes 200.
    const qreal scale = qreal(m_screen.width()) / width();
    return m_screen.copy(QRect(region.topLeft() * scale, region.size() * scale));
}

void RegionPicker::Finish(const QImage& picture) {
    releaseKeyboard();
    hide();
    // Emptied first, so a close event that follows calls nothing.
    if (const auto picked = std::exchange(m_picked, {}))
        picked(picture);
}

} // namespace Viewkit
