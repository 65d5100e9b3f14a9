/*
 * Swallows key presses while holding, and on release posts their clones, in the order of typing,
 * to the view's focus proxy.
 */
#include "platform/viewkit/webengine/EarlyKeys.h"

#include <QCoreApplication>
#include <QKeyEvent>

namespace Viewkit {

EarlyKeys::EarlyKeys(QWidget& view) : m_view(view) {
    view.installEventFilter(this);
}

void EarlyKeys::Release() {
    // Posted keys may meet this filter again, so holding must have ended when they arrive.
    m_holding = false;
    for (auto& event : std::exchange(m_held, {}))
        if (QWidget* const receiver = m_view.focusProxy())
            QCoreApplication::postEvent(receiver, event.release(), Qt::HighEventPriority);
}

// The keys go to an inner widget, which the engine replaces now and then.
bool EarlyKeys::eventFilter(QObject* watched, QEvent* event) {
    if (watched == &m_view && event->type() == QEvent::ChildAdded)
        static_cast<QChildEvent*>(event)->child()->installEventFilter(this);
    if (!m_holding || event->type() != QEvent::KeyPress)
        return false;
    // A clone, because the original ends with its delivery.
    m_held.emplace_back(event->clone());
    return true;
}

} // namespace Viewkit
