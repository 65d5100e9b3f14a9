#include "platform/viewkit/webengine/DrawingWatch.h"

#include <QFile>

#include <unistd.h>

namespace Viewkit {
namespace {

constexpr int kPauseMilliseconds = 1000;
constexpr double kRest = 0.5; // seconds of work that aren't worth asking for

// Of the scripts and the layout. Several threads paint, and may take twice as much. A table with 40,000
// cells, of 500 KB, takes twelve seconds while others use the computer, a long newsletter three.
constexpr double kLeast = 7, kMost = 32, kLettersInSecond = 20'000;

// What unpacked pictures take is shared between processes, and no limit of the system counts it.
constexpr double kMostBytes = 3e9;

struct Usage {
    double seconds = 0, bytes = 0;
};

Usage UsageIn(const QString& stat) {
    QFile file(stat);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    const QByteArray line = file.readAll();
    const QList<QByteArray> values = line.mid(line.lastIndexOf(')') + 2).split(' '); // a name may hold blanks
    constexpr int kUser = 11, kSystem = 12, kPages = 21;
    if (values.size() <= kPages)
        return {};
    return {(values[kUser].toDouble() + values[kSystem].toDouble()) / double(sysconf(_SC_CLK_TCK)),
            values[kPages].toDouble() * double(sysconf(_SC_PAGESIZE))};
}

} // namespace

DrawingWatch::DrawingWatch(std::function<void()> askForPicture, std::function<void(qint64)> heldUp)
    : m_askForPicture(std::move(askForPicture))
    , m_heldUp(std::move(heldUp)) {
    m_timer.callOnTimeout([this] { Look(); });
}

void DrawingWatch::Begin(qint64 renderer, int letters) {
    m_limit = std::min(kMost, kLeast + letters / kLettersInSecond);
    if (m_timer.isActive() && m_renderer == renderer)
        return;
    m_renderer = renderer;
    OnDrawn();
    m_timer.start(kPauseMilliseconds);
}

void DrawingWatch::OnDrawn() {
    m_atLastPicture = m_lastSeen = WorkOf(m_renderer);
    m_isAsked = false;
}

DrawingWatch::Work DrawingWatch::WorkOf(qint64 renderer) {
    const QString process = QString("/proc/%1/").arg(renderer);
    const auto [seconds, bytes] = UsageIn(process + "stat");
    return {UsageIn(process + QString("task/%1/stat").arg(renderer)).seconds, seconds, bytes};
}

void DrawingWatch::Look() {
    const Work work = WorkOf(m_renderer);
    if (std::exchange(m_lastSeen, work) == work) // nothing is to be drawn, as in a window out of sight
        m_atLastPicture = work;
    else if (work.scriptsAndLayout - m_atLastPicture.scriptsAndLayout > m_limit ||
             work.all - m_atLastPicture.all > 2 * m_limit || work.bytes > kMostBytes)
        m_heldUp(m_renderer);
    else if (!m_isAsked && work.all - m_atLastPicture.all > kRest) {
        m_isAsked = true;
        m_askForPicture();
    }
}

} // namespace Viewkit
