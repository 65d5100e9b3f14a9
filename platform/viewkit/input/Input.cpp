#include "platform/viewkit/input/Input.h"

#include "platform/viewkit/TestingPresence.h"
#include "platform/viewkit/app/Application.h"
#include "platform/viewkit/window/Window.h"

#include <QAbstractButton>
#include <QApplication>
#include <QCursor>
#include <QGuiApplication>
#include <QInputMethod>
#include <QInputMethodEvent>
#include <QMouseEvent>
#include <QPointer>
#include <QScrollBar>
#include <QStyleHints>

#include <chrono>
#include <vector>

namespace Viewkit {
namespace {

KeyFilter s_keyFilter;
InputMoment s_lastInput;
std::chrono::steady_clock::time_point s_lastUse = std::chrono::steady_clock::now();
QPointer<QWidget> s_composing; // where an input method holds text that is not typed yet

struct StandIn {
    QPoint place;
    QPoint pointer; // where that was then
};
std::optional<StandIn> s_pointerStandIn;

struct PressedButton {
    CMiniComPointerT<Control> control;
    Qt::MouseButton button = Qt::NoButton;
    bool second = false; // of a double click
    QPoint position;
};
PressedButton s_pressed;

// On a button, the menu key is a right click on it or on what it lies in.
bool MenuKeyTaken(QWidget* receiver, const QKeyEvent& event) {
    if (!IsMenuKey(event.key(), event.modifiers()) || !qobject_cast<QAbstractButton*>(receiver))
        return false;
    for (Control* control = Control::Of(receiver); control; control = control->Container())
        if (control->HasHandler(ZQ::UI::GuiEvent::RightClick)) {
            control->Fire(ZQ::UI::GuiEvent::RightClick);
            return true;
        }
    return false;
}

bool KeyTaken(QWidget* receiver, QKeyEvent* event) {
    if (qobject_cast<QAbstractButton*>(receiver))
        StandInForPointer(receiver->mapToGlobal(receiver->rect().center()));
    const bool isComposing = s_composing && s_composing->isVisible();
    if (isComposing && event->key() == Qt::Key_Escape)
        return false; // it gives that text up, and the window stays
    if (s_keyFilter && s_keyFilter(receiver, event))
        return true;
    if (isComposing)
        return false;
    const ZQ::Types::NativeWindowKeyInfo info{KeyCode(event->key()),
                                              event->modifiers().testFlag(Qt::ControlModifier)};
    const CMiniComPointerT<Control> control = Control::Of(receiver);
    if ((control && control->OnKeyDown(info.key, info.ctrl)) || MenuKeyTaken(receiver, *event))
        return true;
    bool handled = false;
    if (Window* const window = Window::Of(receiver))
        window->Tell([&](auto* listener) {
            if (!handled)
                listener->KeyDown(info, handled);
        });
    return handled;
}

void SendUp(Control* innermost, MouseAction& action) {
    std::vector<CMiniComPointerT<Control>> way; // callbacks may take any of them out
    for (Control* control = innermost; control; control = control->Container())
        way.emplace_back(control);
    for (auto control = way.rbegin(); control != way.rend(); ++control)
        (*control)->BeforeMouse(action);
    for (const auto& control : way)
        control->OnMouse(action);
}

// Who comes from another program may only look. The mouse also seems to move when something moves below it.
bool IsUse(const QEvent& event) {
    static QPointF lastPlace;
    if (event.type() == QEvent::MouseMove) {
        const QPointF place = static_cast<const QMouseEvent&>(event).globalPosition();
        return std::exchange(lastPlace, place) != place;
    }
    return event.type() == QEvent::KeyPress || event.type() == QEvent::MouseButtonPress ||
           event.type() == QEvent::Wheel || event.type() == QEvent::WindowActivate;
}

// A scroll bar is no part of what it scrolls, and Qt's own menu for it no part of the program.
bool IsScrollBar(const QWidget* widget) {
    return qobject_cast<const QScrollBar*>(widget);
}

// The second half of a double click whose first half has opened or closed a window: it is not meant for what
// lies there now.
bool IsStray(QWidget* receiver, const QMouseEvent& event) {
    struct Press {
        QPointer<QWidget> window;
        QPoint position;
        quint64 time = 0;
    };
    static Press last;
    const Press now{receiver->window(), event.globalPosition().toPoint(), event.timestamp()};
    const Press before = std::exchange(last, now);
    const auto* const hints = QGuiApplication::styleHints();
    return before.time != 0 && before.window != now.window && now.window->windowType() != Qt::Popup &&
           now.time - before.time < quint64(hints->mouseDoubleClickInterval()) &&
           (now.position - before.position).manhattanLength() <= hints->mouseDoubleClickDistance();
}

void Pressed(QWidget* receiver, const QMouseEvent& event) {
    s_pointerStandIn.reset();
    ClosePopovers(receiver);
    Control* const control =
        receiver->isEnabled() && !IsScrollBar(receiver) ? Control::Of(receiver) : nullptr;
    s_pressed = {control, event.button(), event.type() == QEvent::MouseButtonDblClick,
                 event.globalPosition().toPoint()};
    MouseAction action{MouseAction::Press, s_pressed.position, event.modifiers(), s_pressed.second};
    SendUp(control, action);
}

void Released(const QMouseEvent& event) {
    const PressedButton pressed = std::exchange(s_pressed, {});
    if (!pressed.control || event.button() != pressed.button)
        return;
    // A hand slips while it clicks, as from one line of a row to the next: it means what it has pressed.
    QPoint position = event.globalPosition().toPoint();
    if ((position - pressed.position).manhattanLength() < QApplication::startDragDistance())
        position = pressed.position;
    const QWidget* const widget = pressed.control->Widget();
    if (!widget || !widget->rect().contains(widget->mapFromGlobal(position)))
        return;
    MouseAction action{MouseAction::Click, position, event.modifiers()};
    if (pressed.button == Qt::RightButton)
        action.kind = MouseAction::RightClick;
    else if (pressed.button != Qt::LeftButton)
        return;
    else if (pressed.second)
        action.kind = MouseAction::DoubleClick;
    SendUp(pressed.control.Get(), action);
    if (action.kind == MouseAction::DoubleClick &&
        !action.taken) { // nobody tells them apart: two quick clicks
        action.kind = MouseAction::Click;
        SendUp(pressed.control.Get(), action);
    }
}

// A button may be about to read it. Qt sees to this only where the keyboard goes along with the mouse.
// Another window may hold suggestions for what is typed so far, which must not change under the mouse.
void TypeWhatIsComposed(const QWidget& pressed) {
    const QWidget* const field = QApplication::focusWidget();
    if (s_composing && field && field != &pressed && field->window() == pressed.window())
        QGuiApplication::inputMethod()->commit();
}

// An X server repeats a key by a release and a press of one moment, which Qt notices only when both have
// come. What a page has not taken comes a second time.
bool IsRepeated(const QKeyEvent& event) {
    static std::pair<int, quint64> press, release;
    static bool isRepetition = false;
    const std::pair<int, quint64> now(event.key(), event.timestamp());
    if (event.type() == QEvent::KeyRelease)
        release = now;
    else if (std::exchange(press, now) != now)
        isRepetition = event.isAutoRepeat() || now == release;
    return event.type() == QEvent::KeyPress && isRepetition;
}

// The way to a menu or a command, as to "Send" in other programs. Qt's fields and the browser engine would
// type its letter, in the place of what is marked.
bool IsCommand(const QWidget& receiver, const QKeyEvent& event) {
    const auto modifiers = event.modifiers() & (Qt::AltModifier | Qt::ControlModifier);
    return modifiers == Qt::AltModifier && receiver.testAttribute(Qt::WA_InputMethodEnabled) &&
           !event.text().isEmpty() && event.text().front().isPrint();
}

} // namespace

const InputMoment& LastInput() {
    return s_lastInput;
}

int IdleSeconds() {
    return int(std::chrono::duration_cast<std::chrono::seconds>(std::chrono::steady_clock::now() - s_lastUse)
                   .count());
}

bool DeliverInput(QWidget* receiver, QEvent* event, const std::function<bool()>& deliver) {
    if (IsUse(*event))
        s_lastUse = std::chrono::steady_clock::now();
    switch (event->type()) {
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease: {
        const auto* const key = dynamic_cast<QKeyEvent*>(event);
        const bool isPress =
            event->type() != QEvent::KeyRelease && event->type() != QEvent::MouseButtonRelease;
        s_lastInput = {static_cast<QInputEvent*>(event)->timestamp(), key && IsRepeated(*key), key != nullptr,
                       s_lastInput.presses + isPress};
        break;
    }
    default:
        break;
    }
    switch (event->type()) {
    case QEvent::KeyPress:
        if (!KeyTaken(receiver, static_cast<QKeyEvent*>(event)) &&
            !IsCommand(*receiver, *static_cast<QKeyEvent*>(event)))
            return deliver();
        event->accept();
        return true;
    case QEvent::InputMethod:
        s_composing = static_cast<QInputMethodEvent*>(event)->preeditString().isEmpty() ? nullptr : receiver;
        return deliver();
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        if (IsStray(receiver, *static_cast<QMouseEvent*>(event)))
            return true;
        TypeWhatIsComposed(*receiver);
        Pressed(receiver, *static_cast<QMouseEvent*>(event));
        return deliver();
    case QEvent::MouseButtonRelease: {
        const std::unique_ptr<QEvent> copy(event->clone()); // the widget may change it
        const bool handled = deliver();
        Released(*static_cast<QMouseEvent*>(copy.get()));
        return handled;
    }
    case QEvent::ContextMenu:
        return IsScrollBar(receiver) || deliver();
    default:
        return deliver();
    }
}

bool IsMenuKey(int qtKey, Qt::KeyboardModifiers modifiers) {
    return qtKey == Qt::Key_Menu || (qtKey == Qt::Key_F10 && modifiers & Qt::ShiftModifier);
}

int KeyCode(int qtKey) {
    using namespace ZQ::Types;
    if ((qtKey >= Qt::Key_A && qtKey <= Qt::Key_Z) || (qtKey >= Qt::Key_0 && qtKey <= Qt::Key_9))
        return qtKey;
    switch (qtKey) {
    case Qt::Key_Backspace:
        return KeyBackspace;
    case Qt::Key_Tab:
        return KeyTab;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return KeyReturn;
    case Qt::Key_Escape:
        return KeyEscape;
    case Qt::Key_Left:
        return KeyLeft;
    case Qt::Key_Up:
        return KeyUp;
    case Qt::Key_Right:
        return KeyRight;
    case Qt::Key_Down:
        return KeyDown;
    case Qt::Key_Delete:
        return KeyDelete;
    default:
        return 0;
    }
}

void SetKeyFilter(KeyFilter filter) {
    s_keyFilter = std::move(filter);
}

QPoint PointerPosition() {
    const QPoint pointer = QCursor::pos();
    return s_pointerStandIn && s_pointerStandIn->pointer == pointer ? s_pointerStandIn->place : pointer;
}

void StandInForPointer(QPoint position) {
    s_pointerStandIn = {position, QCursor::pos()};
}

bool ClosePopovers(const QWidget* pressed) {
    const QWidget* const place = pressed ? pressed->window() : nullptr;
    if (place && place->windowType() == Qt::Popup)
        return false; // menus belong to whoever opened them
    bool closed = false;
    const auto windows = Application::Get().Windows();
    for (const auto& window : windows) {
        if (!window->IsPopover() || !window->IsOpen() || window->Widget()->isHidden() ||
            window->Belongs(place))
            continue;
        if (Window* const other = Window::Of(pressed))
            window->Tell([other](auto* listener) { listener->OnClickOnOtherWin(other); });
        window->Close(1);
        closed = true;
    }
    return closed;
}

} // namespace Viewkit

void ZQ::Testing::LeaveTheDesk() {
    Viewkit::s_lastUse -= std::chrono::hours(3);
}
