#include "platform/viewkit/app/QtApplication.h"

#include "platform/viewkit/app/Application.h"
#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/input/Input.h"

#include <QLabel>
#include <QThread>

namespace Viewkit {
namespace {

// Qt's dialogs let their labels guess whether a text is a page. A label would open the file that the name of
// an attachment or a printer gives as a picture. Only tool tips are written as pages.
void KeepPlain(QObject* widget) {
    auto* const label = qobject_cast<QLabel*>(widget);
    if (label && label->textFormat() == Qt::AutoText && label->windowType() != Qt::ToolTip)
        label->setTextFormat(Qt::PlainText);
}

} // namespace

bool QtApplication::notify(QObject* receiver, QEvent* event) {
    bool handled = false;
    const bool ours = QThread::currentThread() == thread();
    m_delivered += ours;
    Guarded("event", [&] {
        if (event->type() == QEvent::Polish)
            KeepPlain(receiver);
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
