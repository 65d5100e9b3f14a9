#include "platform/viewkit/app/QtApplication.h"

#include "platform/viewkit/app/Application.h"
#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/input/Input.h"

#include <QThread>

namespace Viewkit {

bool QtApplication::notify(QObject* receiver, QEvent* event) {
    bool handled = false;
    const bool ours = QThread::currentThread() == thread();
    m_delivered += ours;
    Guarded("event", [&] {
        if (!ours || !receiver->isWidgetType())
            handled = QApplication::notify(receiver, event);
        else
            handled = DeliverInput(static_cast<QWidget*>(receiver), event,
                                   [&] { return QApplication::notify(receiver, event); });
    });
    return handled;
}

// Told to wait, Qt would do so after it has handled what was pending.
bool QtApplication::HandleOrWait() {
    if (m_withoutDisplay) { // a look at the display would end the process
        QThread::msleep(1);
        sendPostedEvents();
        return !m_withoutDisplay->hasExpired();
    }
    const auto before = m_delivered;
    sendPostedEvents(); // also those that an outer loop has begun with
    processEvents();
    if (m_delivered == before)
        processEvents(QEventLoop::WaitForMoreEvents);
    return true;
}

bool QtApplication::event(QEvent* event) {
    // The system asks the program to end. Qt would ask every window, and the main window always refuses.
    if (event->type() == QEvent::Quit) {
        Application::Get().ForceQuit();
        return true;
    }
    return QApplication::event(event);
}

} // namespace Viewkit
