#include "platform/viewkit/window/Window.h"

#include "platform/viewkit/HotKeys.h"
#include "platform/viewkit/app/Application.h"
#include "platform/viewkit/app/Later.h"
#include "platform/viewkit/app/Text.h"
#include "platform/viewkit/dialog/MessageBox.h"
#include "platform/viewkit/input/Input.h"
#include "platform/viewkit/window/KeyboardHeir.h"

#include <QApplication>
#include <QCloseEvent>
#include <QScreen>
#include <QSystemTrayIcon>
#include <QWindow>

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace Viewkit {
namespace {

Window* AsWindow(ZQ::UI::INativeWindow* window) {
    return static_cast<Window*>(window); // the toolkit makes all of them
}

// A minimised window still knows whether it fills the screen. Its widget may forget that, as it hears of both
// one after the other.
Qt::WindowStates StatesOf(const QWidget* widget) {
    const QWindow* const window = widget->windowHandle();
    return window ? window->windowStates() : widget->windowState();
}

} // namespace

Window::Window(Control* root) : m_root(root) {
    Application::Get().Add(this); // takes the first reference, before anything can happen to the window
    root->SetOwnerWindow(this);
    ApplyFlags();
    root->Widget()->installEventFilter(this);
}

Window* Window::Of(const QWidget* widget) {
    const Control* control = widget ? Control::Of(widget->window()) : nullptr;
    return control ? control->OwnerWindow() : nullptr;
}

bool Window::IsAbove(const Window* other) const {
    while (other && other != this)
        other = other->m_parent;
    return other;
}

bool Window::Belongs(const QWidget* place) const {
    while (place && place != Widget())
        place = place->parentWidget();
    return place;
}

void Window::SetLayoutAttributes(const std::string& id, bool frame, QPoint shift) {
    m_id = id;
    m_frame = frame;
    m_shift = shift;
    ApplyFlags();
}

void Window::StartWith(QSize size) {
    Widget()->resize(size);
    PlaceInMiddle();
}

long Window::Release() {
    const std::int32_t left = --m_references;
    if (left == 0)
        delete this;
    return left;
}

bool Window::QueryInterface(const char* name, void** out) {
    if (std::strcmp(name, "INativeWindow") != 0)
        return false;
    AddRef();
    *out = static_cast<ZQ::UI::INativeWindow*>(this);
    return true;
}

void Window::AddListener(ZQ::UI::INativeWindowListener* listener) {
    if (listener)
        m_listeners.emplace_back(listener);
}

void Window::RemoveListener(ZQ::UI::INativeWindowListener* listener) {
    std::erase_if(m_listeners, [listener](auto& known) { return known.Get() == listener; });
}

ZQ::UI::IUIObject* Window::FindControl(const char* name) {
    return m_root ? m_root->FindChild(name) : nullptr;
}

ZQ::Types::ZQRect Window::GetRect() {
    if (!m_root)
        return {};
    const QRect rect = Widget()->geometry().translated(-m_shift);
    return {rect.x(), rect.y(), rect.width(), rect.height()};
}

void Window::SetRect(const ZQ::Types::ZQRect& rect) {
    if (!m_root)
        return;
    if (!m_resizable)
        Widget()->setFixedSize(rect.width, rect.height);
    const QRect wanted = QRect(rect.x, rect.y, rect.width, rect.height).translated(m_shift);
    m_placed |= wanted.topLeft() != Widget()->geometry().topLeft();
    Widget()->setGeometry(wanted);
    if (m_opened && m_frame) // it may have grown
        FitScreen();
}

void Window::MoveTo(int x, int y) {
    const auto rect = GetRect();
    SetRect({x, y, rect.width, rect.height});
    m_placed = true;
}

void Window::SetSizeLimits(const ZQ::Types::ZQSize& smallest, const ZQ::Types::ZQSize& largest) {
    if (!m_root)
        return;
    const auto limit = [](int size) { return size > 0 ? size : QWIDGETSIZE_MAX; };
    Widget()->setMinimumSize(smallest.width, smallest.height);
    Widget()->setMaximumSize(limit(largest.width), limit(largest.height));
}

void Window::SetResizable(bool resizable) {
    if (!m_root || m_resizable == resizable)
        return;
    m_resizable = resizable;
    if (resizable)
        SetSizeLimits({}, {});
    else
        Widget()->setFixedSize(Widget()->size());
}

void Window::SetTitle(const wchar_t* title) {
    m_title = title ? title : L"";
    if (m_root)
        Widget()->setWindowTitle(FromWide(title).section('\n', 0, 0)); // a window manager has room for a line
}

void Window::Show() {
    if (!IsOpen())
        return;
    Widget()->setAttribute(Qt::WA_ShowWithoutActivating, !m_enableActivate);
    if (m_frame && m_enableActivate && !m_opened)
        ClosePopovers(Widget()); // they would lie on it
    Appear();
    if (!KeepQuestionInSight() && m_enableActivate) {
        Widget()->raise();
        Widget()->activateWindow();
        AwaitKeyboard(Widget());
    }
}

void Window::ShowNoActivate() {
    if (!IsOpen())
        return;
    if (Widget()->isMinimized())
        Widget()->setWindowState(StatesOf(Widget()) & ~Qt::WindowMinimized);
    Widget()->setAttribute(Qt::WA_ShowWithoutActivating);
    Appear();
    if (!KeepQuestionInSight())
        Widget()->raise();
}

void Window::Appear() {
    if (!m_placed && !m_opened) // from then on it is where the person has put it
        PlaceInMiddle();
    if (!m_opened && m_frame) {
        StepAside();
        FitScreen();
    }
    if (!m_opened && !Widget()->focusWidget())
        FocusFirstField();
    // Qt moves it on when the system activates a window that has just been hidden, as after a menu.
    if (QWidget* const focus = std::exchange(m_hiddenFocus, nullptr))
        focus->setFocus();
    Widget()->show();
    if (std::exchange(m_opened, true))
        return;
    Tell([](auto* listener) { listener->Opened(); });
}

// A form begins with its first field. Where a button comes first, nothing has the keyboard: Qt would give it
// to the button, and the space bar would press it.
void Window::FocusFirstField() {
    QWidget* first = Widget()->nextInFocusChain();
    while (first != Widget() && !(first->focusPolicy() & Qt::TabFocus && first->isVisibleTo(Widget())))
        first = first->nextInFocusChain();
    const bool takesText = first->testAttribute(Qt::WA_InputMethodEnabled);
    (takesText ? first : Widget())->setFocus();
}

void Window::PlaceInMiddle() {
    const QRect around = m_parent && m_parent->m_root ? m_parent->Widget()->geometry()
                                                      : QGuiApplication::primaryScreen()->availableGeometry();
    QRect rect = Widget()->geometry();
    rect.moveCenter(around.center());
    Widget()->setGeometry(rect.translated(m_shift));
}

// Two windows at one place look like one. It steps towards the middle, as it may lie in a corner.
void Window::StepAside() {
    constexpr int kStep = 32, kMostSteps = 8;
    const QPoint way = QGuiApplication::primaryScreen()->geometry().center() - Widget()->geometry().center();
    const QPoint step(way.x() < 0 ? -kStep : kStep, way.y() < 0 ? -kStep : kStep);
    const auto liesOn = [this](const QWidget* other) {
        const Window* const window = Of(other);
        const QPoint between = other->geometry().topLeft() - Widget()->geometry().topLeft();
        return window && window != this && window->m_frame && other->isVisible() && !other->isMinimized() &&
               std::abs(between.x()) < kStep && std::abs(between.y()) < kStep;
    };
    for (int i = 0; i < kMostSteps && std::ranges::any_of(QApplication::topLevelWidgets(), liesOn); ++i)
        Widget()->move(Widget()->geometry().topLeft() + step);
}

// With the frame that the system is about to give it, and even below its smallest size.
void Window::FitScreen() {
    constexpr QMargins kFrame(4, 40, 4, 8);
    if (QGuiApplication::platformName() == "offscreen") // which has no edge
        return;
    QRect rect = Widget()->geometry();
    const QScreen* const screen = QGuiApplication::screenAt(rect.center());
    const QRect room = (screen ? screen : QGuiApplication::primaryScreen())->availableGeometry() - kFrame;
    rect.setSize(rect.size().boundedTo(room.size()));
    rect.moveTo(std::clamp(rect.x(), room.x(), room.x() + room.width() - rect.width()),
                std::clamp(rect.y(), room.y(), room.y() + room.height() - rect.height()));
    Widget()->setMinimumSize(Widget()->minimumSize().boundedTo(room.size()));
    Widget()->setGeometry(rect);
}

void Window::Hide() {
    if (!m_root)
        return;
    // Nothing but the status bar would bring the main window back.
    if (Application::Get().GetMainWindow() == this && !QSystemTrayIcon::isSystemTrayAvailable())
        return SetShowState(ZQ::UI::ShowMinimized);
    m_hiddenFocus = Widget()->focusWidget();
    Widget()->hide();
}

void Window::SetShowState(int state) {
    if (!IsOpen())
        return;
    if (state == ZQ::UI::ShowHidden)
        return Hide();
    const bool comesBack = Widget()->isMinimized() && state != ZQ::UI::ShowMinimized;
    Widget()->setWindowState(state == ZQ::UI::ShowMinimized    ? StatesOf(Widget()) | Qt::WindowMinimized
                             : state == ZQ::UI::ShowMaximized  ? Qt::WindowMaximized
                             : state == ZQ::UI::ShowFullScreen ? Qt::WindowFullScreen
                             : comesBack                       ? StatesOf(Widget()) & ~Qt::WindowMinimized
                                                               : Qt::WindowNoState);
    comesBack ? Show() : Appear(); // in front, as the person has asked for it
}

int Window::GetShowState() {
    if (!m_root || Widget()->isHidden())
        return ZQ::UI::ShowHidden;
    const Qt::WindowStates state = Widget()->windowState();
    return state & Qt::WindowMinimized    ? ZQ::UI::ShowMinimized
           : state & Qt::WindowFullScreen ? ZQ::UI::ShowFullScreen
           : state & Qt::WindowMaximized  ? ZQ::UI::ShowMaximized
                                          : ZQ::UI::ShowNormal;
}

void Window::SetFullScreen(bool fullScreen) {
    SetShowState(fullScreen ? ZQ::UI::ShowFullScreen : ZQ::UI::ShowNormal);
}

void Window::SetOpacity(int opacity) {
    if (m_root)
        Widget()->setWindowOpacity(opacity / 255.0);
}

void Window::SetTopMost(bool topMost) {
    m_topMost = topMost;
    ApplyFlags();
}

void Window::SetNoTaskBar(bool noTaskBar) {
    m_noTaskBar = noTaskBar;
    ApplyFlags();
}

void Window::SetEnableActivate(bool enable) {
    m_enableActivate = enable;
    ApplyFlags();
}

// Qt hides a window whose kind changes.
void Window::ApplyFlags() {
    if (!m_root)
        return;
    // As a tool tip it never takes the keyboard, whatever the window manager thinks of it.
    Qt::WindowFlags flags = !m_enableActivate     ? Qt::ToolTip
                            : m_noTaskBar         ? Qt::Tool
                            : Widget()->isModal() ? Qt::Dialog // which the parent can't cover
                                                  : Qt::Window;
    flags.setFlag(Qt::FramelessWindowHint, !m_frame);
    flags.setFlag(Qt::WindowStaysOnTopHint, m_topMost);
    flags.setFlag(Qt::WindowDoesNotAcceptFocus, !m_enableActivate);
    QWidget* const parent = m_parent ? m_parent->Widget() : nullptr;
    if (std::exchange(m_flags, flags) == flags && Widget()->parentWidget() == parent)
        return;
    const bool shown = !Widget()->isHidden() && m_opened;
    const QRect rect = Widget()->geometry();
    Widget()->setParent(parent, flags);
    Widget()->setAttribute(Qt::WA_MacAlwaysShowToolWindow);
    Widget()->setGeometry(rect);
    if (shown)
        Widget()->show();
}

void Window::SetForeground() {
    if (IsOpen() && Widget()->isMinimized())
        Widget()->setWindowState(StatesOf(Widget()) & ~Qt::WindowMinimized);
    Show();
}

// A click on the status bar takes the focus away before the program hears of it, and then asks this.
bool Window::IsForeground() {
    constexpr int kJustNow = 400; // milliseconds
    if (!IsOpen() || Widget()->isHidden() || Widget()->isMinimized())
        return false;
    if (const QWidget* const active = QApplication::activeWindow())
        return active == Widget();
    return m_leftFront.isValid() && !m_leftFront.hasExpired(kJustNow);
}

void Window::SetParent(ZQ::UI::INativeWindow* parent) {
    if (IsAbove(AsWindow(parent)))
        return; // it would be its own parent
    m_parent = AsWindow(parent);
    ApplyFlags();
}

void Window::ShowModal(ZQ::UI::INativeWindow* parent) {
    if (!IsOpen())
        return;
    Widget()->setWindowModality(Qt::WindowModal);
    SetParent(parent);
    Show();
}

void Window::Close(int reason) {
    if (!IsOpen() || m_closing)
        return;
    const CMiniComPointerT<Window> held(this);
    m_closing = true;
    bool cancel = false;
    Tell([&](auto* listener) { listener->Closing(cancel); });
    if (!cancel && Application::Get().GetMainWindow() == this)
        cancel = !Application::Get().RequestQuit();
    m_closing = false;
    if (!cancel && IsOpen())
        Vanish(reason);
}

void Window::Vanish(int reason) {
    m_closed = true;
    LeaveKeyboard(*Widget(), reason == ZQ::Services::kGoneUnasked);
    Widget()->hide();
    // Qt would keep a press that was on its way beyond the window's end, and crash when the next one closes.
    if (QWindow* const native = Widget()->windowHandle())
        native->destroy();
    Tell([](auto* listener) { listener->Closed(); });
    ScheduleDestroy();
}

void Window::ScheduleDestroy() {
    Later([held = CMiniComPointerT<Window>(this)] {
        if (held->IsBusy())
            held->m_destroyDue = true; // a callback waits in a loop of its own
        else
            held->Destroy();
    });
}

bool Window::IsBusy() const {
    const auto& windows = Application::Get().Windows();
    return std::ranges::any_of(windows,
                               [this](auto& window) { return window->m_calls > 0 && IsAbove(window.Get()); });
}

void Window::LeaveCall() {
    if (--m_calls > 0)
        return;
    for (Window* window = this; window; window = window->m_parent)
        if (std::exchange(window->m_destroyDue, false))
            window->ScheduleDestroy();
}

void Window::Destroy() {
    if (!m_root)
        return;
    const CMiniComPointerT<Window> held(this);
    const auto windows = Application::Get().Windows();
    for (const auto& window : windows)
        if (window->m_parent == this)
            window->Destroy();
    if (!m_closed) {
        m_closed = true;
        Tell([](auto* listener) { listener->Closed(); });
    }
    Tell([](auto* listener) { listener->Destroying(); });
    m_listeners.clear();
    m_parent = nullptr;
    Application::Get().Remove(this);

    QWidget* const widget = Widget();
    widget->removeEventFilter(this);
    m_root->SilenceAll();
    m_root->SetOwnerWindow(nullptr);
    widget->setParent(nullptr);
    m_root.Reset();
}

bool Window::eventFilter(QObject*, QEvent* event) {
    const CMiniComPointerT<Window> held(this);
    switch (event->type()) {
    case QEvent::Close: // by the person or the system: the program decides
        event->ignore();
        Close(1);
        return true;
    case QEvent::WindowDeactivate:
        m_leftFront.start();
        if (IsOpen() && !Belongs(QApplication::activeWindow()))
            Tell([](auto* listener) { listener->OnDeactivated(); });
        return false;
    case QEvent::WindowStateChange: {
        const auto before = static_cast<QWindowStateChangeEvent*>(event)->oldState();
        if (IsOpen() && Widget()->isMinimized() && !(before & Qt::WindowMinimized))
            Tell([](auto* listener) { listener->OnMinimized(); });
        return false;
    }
    default:
        return false;
    }
}

} // namespace Viewkit
