#pragma once

#include <QPixmap>
#include <QWidget>

#include <functional>
#include <optional>

namespace Viewkit {

// Covers a screen with a still picture of itself, on which the person drags a rectangle. Return takes the
// whole screen; Escape and the right button cancel.
class RegionPicker : public QWidget {
public:
    // The function is called once, with a null picture for a cancel.
    RegionPicker(QScreen& screen, std::function<void(const QImage&)> picked);

private:
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void closeEvent(QCloseEvent*) override { Finish({}); }

    QPixmap Cut(const QRect& region) const;
    void Finish(const QImage& picture);

    const QPixmap m_screen;
    std::function<void(const QImage&)> m_picked;
    std::optional<QPoint> m_start;
    QRect m_region;
};

} // namespace Viewkit
