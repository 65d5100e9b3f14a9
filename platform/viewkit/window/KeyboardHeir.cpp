#include "platform/viewkit/window/KeyboardHeir.h"

#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/input/Input.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QPointer>
#include <QWidget>

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <vector>

#if QT_CONFIG(xcb)
#include <xcb/xcb.h>
#endif

namespace Viewkit {
namespace {

bool IsOpen(const QWidget* window) {
    return window && window->isVisible() && !window->isMinimized();
}

bool TakesKeys(const QWidget* window) {
    return (window->windowType() == Qt::Window || window->windowType() == Qt::Dialog) &&
           !window->windowFlags().testFlag(Qt::WindowDoesNotAcceptFocus);
}

bool IsWithin(quint64 milliseconds, const QElapsedTimer& since) {
    return since.isValid() && !since.hasExpired(qint64(milliseconds));
}

#if QT_CONFIG(xcb)
xcb_connection_t* GetServer() { // none when offscreen
    const auto* const display = qApp->nativeInterface<QNativeInterface::QX11Application>();
    return display ? display->connection() : nullptr;
}
#endif

// At once, without the window manager. It takes no keyboard from a program that the person has turned to
// since the last input here.
void GiveKeyboard([[maybe_unused]] const QWidget& window) {
#if QT_CONFIG(xcb)
    if (xcb_connection_t* const server = GetServer())
        xcb_set_input_focus(server, XCB_INPUT_FOCUS_PARENT, xcb_window_t(window.winId()),
                            xcb_timestamp_t(LastInput().time));
#endif
}

// Qt takes a window for the active one as soon as it has asked for that. If this closes before it gets the
// keyboard, the one that has it all the time hears nothing, and no window would seem to be in front. So that
// one loses it for a moment.
void RemindOfKeyboard([[maybe_unused]] const QWidget& window) {
#if QT_CONFIG(xcb)
    xcb_connection_t* const server = GetServer();
    if (!server)
        return;
    const auto id = xcb_window_t(window.winId());
    const std::unique_ptr<xcb_get_input_focus_reply_t, decltype(&std::free)> now(
        xcb_get_input_focus_reply(server, xcb_get_input_focus(server), nullptr), &std::free);
    if (!now || now->focus != id)
        return;
    xcb_set_input_focus(server, XCB_INPUT_FOCUS_NONE, XCB_INPUT_FOCUS_NONE, XCB_CURRENT_TIME);
    xcb_set_input_focus(server, XCB_INPUT_FOCUS_PARENT, id, XCB_CURRENT_TIME);
    xcb_flush(server);
#endif
}

// Where a window closes, the window manager may give the keyboard to one that has come unasked and that the
// person has never used. It goes back to where the person was before.
class KeyboardHeir : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (event->type() == QEvent::WindowActivate)
            m_awaited = nullptr;
        auto* const window = receiver->isWidgetType() ? static_cast<QWidget*>(receiver) : nullptr;
        if (!window || (event->type() != QEvent::WindowActivate && event->type() != QEvent::Hide) ||
            !window->isWindow() || !TakesKeys(window))
            return false;
        // The window manager may be quicker.
        if (event->type() == QEvent::WindowActivate && std::exchange(m_isHandedOver, false) &&
            !IsUsed(window))
            return false;
        const bool wasInFront = !m_used.empty() && m_used.back() == window;
        if (event->type() == QEvent::WindowActivate) {
            PutInFront(window);
            if (const QWidget* const heir = window->isVisible() ? nullptr : FindHeir(window))
                RemindOfKeyboard(*heir);
            return false;
        }
        Forget(window);
        if (wasInFront)
            m_sinceClosing.start();
        if (wasInFront && QGuiApplication::applicationState() == Qt::ApplicationActive)
            HandOver();
        return false;
    }

    void PutInFront(QWidget* window) {
        Forget(window);
        m_used.emplace_back(window);
    }

    void Await(QWidget* window) {
        PutInFront(window);
        m_awaited = window->isActiveWindow() ? nullptr : window;
    }

    QWidget* GetAwaited() const { return IsOpen(m_awaited) ? m_awaited.data() : nullptr; }

    bool HasJustClosed() const { return IsWithin(kHaste, m_sinceClosing); }
    bool HasGoneUnasked() const { return IsWithin(2 * kHaste, m_sinceUnasked); }

    void Leave(const QWidget& window, bool isUnasked) {
        if (m_used.empty() || m_used.back() != &window || QApplication::activeWindow() != &window)
            return;
        const QWidget* const heir = FindHeir(&window);
        if (!heir)
            return; // the next key can hit nothing
        if (isUnasked)
            m_sinceUnasked.start();
        RemindOfKeyboard(*heir);
        GiveKeyboard(*heir);
    }

private:
    void Forget(const QWidget* window) {
        std::erase_if(m_used, [&](const auto& known) { return !known || known == window; });
    }

    bool IsUsed(const QWidget* window) const {
        return std::ranges::find(m_used, window, &QPointer<QWidget>::data) != m_used.end();
    }

    // The one that was used last, but for the one that closes.
    QWidget* FindHeir(const QWidget* closing) const {
        const auto heir = std::find_if(m_used.rbegin(), m_used.rend(), [&](const auto& window) {
            return window != closing && IsOpen(window);
        });
        return heir == m_used.rend() ? nullptr : heir->data();
    }

    void HandOver() {
        QWidget* const heir = FindHeir(nullptr);
        QWidgetList unasked = QApplication::topLevelWidgets();
        unasked.removeIf([this](const QWidget* window) {
            return !IsOpen(window) || !TakesKeys(window) || IsUsed(window);
        });
        m_isHandedOver = heir && !unasked.isEmpty();
        if (!m_isHandedOver)
            return;
        heir->activateWindow();
        for (QWidget* const window : unasked) // which the heir covers now, and the person may not have read
            window->raise();
    }

    std::vector<QPointer<QWidget>> m_used; // the last one is in front
    QPointer<QWidget> m_awaited;           // told to take the keyboard, which it hasn't yet
    bool m_isHandedOver = false;           // and not yet taken
    QElapsedTimer m_sinceClosing;          // of the one in front
    QElapsedTimer m_sinceUnasked;          // the same where nobody has asked for it
};

QPointer<KeyboardHeir> s_heir;

const RunsIn begin(Phase::WithQt, [] { qApp->installEventFilter(s_heir = new KeyboardHeir(qApp)); });

} // namespace

void AwaitKeyboard(QWidget* window) {
    if (s_heir && TakesKeys(window))
        s_heir->Await(window);
}

void LeaveKeyboard(const QWidget& window, bool isUnasked) {
    if (s_heir)
        s_heir->Leave(window, isUnasked);
}

QWidget* WindowInFront() {
    QWidget* const active = QApplication::activeWindow();
    QWidget* const awaited = s_heir && active ? s_heir->GetAwaited() : nullptr;
    return awaited ? awaited : active;
}

bool HasFrontJustClosed() {
    return s_heir && s_heir->HasJustClosed();
}

bool HasFrontGoneUnasked() {
    return s_heir && s_heir->HasGoneUnasked();
}

} // namespace Viewkit
