#pragma once

#include <QTimer>

#include <functional>

namespace Viewkit {

// Notices that a page keeps the processor busy for seconds without drawing a picture, or fills the memory. It
// counts the time of the processor: on a busy computer, every page takes long by the clock.
class DrawingWatch {
public:
    // The page is asked to tell of its next picture only while it works: a page at rest stays so.
    DrawingWatch(std::function<void()> askForPicture, std::function<void(qint64 renderer)> heldUp);

    // More is allowed to a page of more letters. Goes on if it watches already.
    void Begin(qint64 renderer, int letters);
    void End() { m_timer.stop(); }
    void OnDrawn();

private:
    struct Work {
        double scriptsAndLayout = 0, all = 0; // seconds
        double bytes = 0;                     // that it takes now
        bool operator==(const Work&) const = default;
    };

    static Work WorkOf(qint64 renderer);
    void Look();

    const std::function<void()> m_askForPicture;
    const std::function<void(qint64)> m_heldUp;
    QTimer m_timer;
    qint64 m_renderer = 0;
    double m_limit = 0;
    bool m_isAsked = false;
    Work m_atLastPicture, m_lastSeen;
};

} // namespace Viewkit
