/*
 * Lets a test act as the user: it enters mouse and key events where the system would, waits for
 * their effects, and looks at windows, controls and pixels. Clicks of all kinds end in
 * PressAndRelease, and it, Drag and MoveMouseTo share the time stamp s_time, which decides what
 * counts as a double click. Settle lets pending events and postponed work run; WaitFor calls it
 * before each look at its condition.
 */
#include "platform/viewkit/Testing.h"

#include "platform/viewkit/app/Application.h"
#include "platform/viewkit/app/Later.h"
#include "platform/viewkit/app/Text.h"
#include "platform/viewkit/dialog/Answers.h"
#include "platform/viewkit/layout/LayoutFile.h"
#include "platform/viewkit/look/Look.h"
#include "platform/viewkit/testing/Mouse.h"
#include "platform/viewkit/window/Window.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QElapsedTimer>
#include <QInputMethodEvent>
#include <QThread>
#include <QWindow>

// Qt's own test library enters events here, as the system would.
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow* window, const QPointF& local, const QPointF& global,
                                      Qt::MouseButtons state, Qt::MouseButton button, QEvent::Type type,
                                      Qt::KeyboardModifiers modifiers, int timestamp);
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow* window, QEvent::Type type, int key,
                                    Qt::KeyboardModifiers modifiers, const QString& text, bool repeated,
                                    ushort count);

namespace ZQ::Testing {
namespace {

constexpr int kBetweenClicks = 1000; // milliseconds: two clicks make no double click
// Made-up time for the mouse events, in milliseconds. Because it doesn't follow the real clock, a
// slow machine can't tear a double click apart, nor a fast one join two clicks.
int s_time = 0;

void Mouse(QWidget* top, QPoint place, QEvent::Type type, Qt::MouseButton button,
           Qt::KeyboardModifiers modifiers) {
    QWindow* const window = top ? top->windowHandle() : nullptr;
    // Without a visible window the event is dropped silently.
    if (!window || !window->isVisible())
        return;
    const bool down = type == QEvent::MouseButtonPress;
    // The fourth argument tells which buttons are down after the event: the button itself for a
    // press, none for a release or a move. The time advances by 1 with each event, so no two have
    // the same stamp.
    qt_handleMouseEvent(window, place, window->mapToGlobal(place), down ? button : Qt::NoButton, button, type,
                        modifiers, ++s_time);
}

} // namespace

void PressAndRelease(QWidget* top, QPoint place, int count, Button which, int modifiers) {
    const Qt::MouseButton button = which == Button::Left ? Qt::LeftButton : Qt::RightButton;
    Qt::KeyboardModifiers keys;
    keys.setFlag(Qt::ControlModifier, modifiers & Ctrl);
    keys.setFlag(Qt::ShiftModifier, modifiers & Shift);
    s_time += kBetweenClicks;
    // A press may delete the window. The pointer is then null, and Mouse ignores the remaining
    // events.
    const QPointer<QWidget> window(top);
    // Other events wait until the end: they could move away what lies at the place, or put something else
    // there.
    Mouse(window, place, QEvent::MouseMove, Qt::NoButton, keys);
    for (int i = 0; i < count; ++i) {
        Mouse(window, place, QEvent::MouseButtonPress, button, keys);
        Mouse(window, place, QEvent::MouseButtonRelease, button, keys);
    }
    QCoreApplication::processEvents();
}

namespace {

QWidget* WidgetOf(UI::INativeWindow* window) {
    return window ? static_cast<Viewkit::Window*>(window)->Widget() : nullptr;
}

void ClickMiddle(UI::IUIObject* control, int count, Button button, int modifiers) {
    if (!control || !control->GetWindow())
        return;
    const auto rect = control->GetRect();
    const auto* const window = static_cast<Viewkit::Window*>(control->GetWindow());
    // The events need a place within the widget, hence the shift is taken off. A control at x 10
    // with a width of 25 is hit at 10 + 12 = 22, before the shift.
    const QPoint middle = QPoint(rect.x + rect.width / 2, rect.y + rect.height / 2) - window->Shift();
    PressAndRelease(window->Widget(), middle, count, button, modifiers);
}

int QtKey(int key) {
    static const std::pair<int, int> keys[] = {
        {Types::KeyBackspace, Qt::Key_Backspace},
        {Types::KeyTab, Qt::Key_Tab},
        {Types::KeyReturn, Qt::Key_Return},
        {Types::KeyEscape, Qt::Key_Escape},
        {Types::KeyLeft, Qt::Key_Left},
        {Types::KeyUp, Qt::Key_Up},
        {Types::KeyRight, Qt::Key_Right},
        {Types::KeyDown, Qt::Key_Down},
        {Types::KeyDelete, Qt::Key_Delete},
        {KeyHome, Qt::Key_Home},
        {KeyEnd, Qt::Key_End},
        {KeyPageUp, Qt::Key_PageUp},
        {KeyPageDown, Qt::Key_PageDown},
        {KeyMenu, Qt::Key_Menu},
    };
    for (const auto& [code, qtKey] : keys)
        if (code == key)
            return qtKey;
    // Codes outside the table pass unchanged. That suits capital letters and digits, whose codes
    // are the same in Qt: A is 65 in both.
    return key;
}

void Key(int qtKey, Qt::KeyboardModifiers modifiers, const QString& text) {
    // The focus window is looked up for the press and again for the release, since handling the
    // press may close the window or move the focus.
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
        if (QWindow* const window = QGuiApplication::focusWindow()) {
            qt_handleKeyEvent(window, type, qtKey, modifiers, text, false, 1);
            QCoreApplication::processEvents();
        }
    QThread::msleep(1); // or the next press would pass for a repetition
}

// A limit for a busy machine grows with PATIENCE, as the sanitizers make all slower; one for what shouldn't
// come doesn't.
int WithPatience(int milliseconds) {
    // Read once per run. The division comes first and rounds down: 10000 becomes 166 * 60 = 9960
    // with the default, and 166 * 180 = 29880 with a PATIENCE of 180.
    static const int patience = qEnvironmentVariable("PATIENCE", "60").toInt();
    return milliseconds < 10'000 ? milliseconds : milliseconds / 60 * patience;
}

} // namespace

// The condition is tried at least once, even with a limit of 0, and each time after things have
// settled. The limit is checked only after a failed try, so a condition that comes true during a
// long Settle still counts.
bool WaitFor(const std::function<bool()>& condition, int milliseconds) {
    milliseconds = WithPatience(milliseconds);
    QElapsedTimer timer;
    timer.start();
    for (;;) {
        Settle();
        if (condition())
            return true;
        if (timer.elapsed() > milliseconds)
            return false;
        QThread::msleep(1);
    }
}

namespace {

// What never comes to rest is left after a while. Time alone doesn't tell: on a busy machine it passes
// between two events.
void HandlePending() {
    constexpr int kLongest = 100; // milliseconds
    constexpr int kSteps = 20;
    QElapsedTimer timer;
    timer.start();
    // Normally ends as soon as there was nothing to process. Otherwise it gives up only when both
    // limits are passed: after 15 steps in 300 milliseconds it goes on, and so it does after 40
    // steps in 60.
    for (int step = 1; step <= kSteps || timer.elapsed() <= kLongest; ++step) {
        auto* const events = QAbstractEventDispatcher::instance(); // none after the program's end
        if (!events || !events->processEvents(QEventLoop::AllEvents))
            break;
    }
}

} // namespace

// Events may postpone work for RunLater, and that work may cause new events, hence a round on
// either side.
void Settle() {
    HandlePending();
    Viewkit::RunLater();
    HandlePending();
}

void End() {
    Viewkit::Application::Get().End();
}

void AddLayout(const std::string& name, const std::string& text) {
    Viewkit::AddLayoutText(QString::fromStdString(name), QByteArray::fromStdString(text));
}

void Click(UI::IUIObject* control, Button button, int modifiers) {
    ClickMiddle(control, 1, button, modifiers);
}

void ClickAgain(UI::IUIObject* control) {
    // Cancels the pause that PressAndRelease adds. If the first click was pressed at 1002 and
    // released at 1003, the move follows at 1004 and this press at 1005, near enough for a double
    // click. It has to come right after the first click, without other mouse input between them.
    s_time -= kBetweenClicks;
    Click(control);
}

void DoubleClick(UI::IUIObject* control) {
    // Both clicks go into one call, so their presses are just 2 milliseconds apart.
    ClickMiddle(control, 2, Button::Left, 0);
}

void ClickAt(UI::INativeWindow* window, int x, int y, Button button, int modifiers) {
    PressAndRelease(WidgetOf(window), QPoint(x, y), 1, button, modifiers);
}

void DoubleClickAt(UI::INativeWindow* window, int x, int y) {
    PressAndRelease(WidgetOf(window), QPoint(x, y), 2, Button::Left, 0);
}

void MoveMouseTo(UI::INativeWindow* window, int x, int y) {
    Mouse(WidgetOf(window), QPoint(x, y), QEvent::MouseMove, Qt::NoButton, {});
    QCoreApplication::processEvents();
}

void Drag(UI::INativeWindow* window, Types::ZQPoint from, Types::ZQPoint to) {
    QWidget* const top = WidgetOf(window);
    const QPoint start(from.x, from.y), end(to.x, to.y);
    // Keeps the press from passing for the second half of a double click.
    s_time += kBetweenClicks;
    Mouse(top, start, QEvent::MouseMove, Qt::NoButton, {});
    Mouse(top, start, QEvent::MouseButtonPress, Qt::LeftButton, {});
    // Entered directly, because Mouse reports a move with no button down, and this one must have
    // the left button held to count as dragging.
    qt_handleMouseEvent(top->windowHandle(), end, top->mapToGlobal(end), Qt::LeftButton, Qt::NoButton,
                        QEvent::MouseMove, {}, ++s_time);
    Mouse(top, end, QEvent::MouseButtonRelease, Qt::LeftButton, {});
    QCoreApplication::processEvents();
}

void Type(const std::wstring& text) {
    // Qt names letter keys by their capitals: "a" goes in as key 65 with the text "a", and "A" as
    // key 65 with Shift and the text "A".
    for (const QChar character : QString::fromStdWString(text))
        Key(character.toUpper().unicode(), character.isUpper() ? Qt::ShiftModifier : Qt::NoModifier,
            character);
}

void PressKey(int key, int modifiers) {
    Qt::KeyboardModifiers keys;
    keys.setFlag(Qt::ControlModifier, modifiers & Ctrl);
    keys.setFlag(Qt::ShiftModifier, modifiers & Shift);
    // With Ctrl or Shift held, these two keys bring no text along either.
    const bool typed = !modifiers && (key == Types::KeyReturn || key == Types::KeyEscape);
    const bool leadsBack = key == Types::KeyTab && modifiers & Shift; // keyboards have a code for it
    Key(leadsBack ? int(Qt::Key_Backtab) : QtKey(key), keys,
        typed ? QString(QChar(key)) : QString()); // a page heeds the sign
}

void InputMethod(const std::wstring& composing, const std::wstring& committed) {
    QInputMethodEvent event(QString::fromStdWString(composing), {});
    event.setCommitString(QString::fromStdWString(committed));
    // Sent straight to the widget with the focus, so it has been handled on return. Without such a
    // widget nothing happens.
    if (QWidget* const focus = QApplication::focusWidget())
        QCoreApplication::sendEvent(focus, &event);
}

void AnswerMessageBox(int answer) {
    Viewkit::Answers::AddMessageBox(answer);
}

void AnswerFilePanel(const std::vector<std::wstring>& paths) {
    Viewkit::Answers::AddFilePanel(paths);
}

std::vector<std::wstring> TakeMessages() {
    return Viewkit::Answers::TakeSaid();
}

void ForgetAnswers() {
    Viewkit::Answers::Forget();
}

UI::IUIObject* FindInWindows(const char* name) {
    UI::IUIObject* newest = nullptr;
    // Closed windows are passed over. If several open ones have a control of that name, the last
    // in the list wins.
    for (const auto& window : Viewkit::Application::Get().Windows())
        if (UI::IUIObject* const control = window->IsOpen() ? window->FindControl(name) : nullptr)
            newest = control;
    return newest;
}

UI::IUIObject* RootOf(UI::INativeWindow* window) {
    return Viewkit::Control::Of(WidgetOf(window));
}

void SetDarkLook(bool dark) {
    Viewkit::Look::SetDark(dark);
}

bool SavePicture(UI::INativeWindow* window, const std::string& pngFile) {
    Settle();
    QWidget* const widget = WidgetOf(window);
    // The widget draws itself into the picture, so other windows in front of it don't show. False
    // means that there is no widget or that the file couldn't be written.
    return widget && widget->grab().save(QString::fromStdString(pngFile), "PNG");
}

unsigned ColorAt(UI::INativeWindow* window, int x, int y) {
    Settle();
    // The mask removes the opacity from the top byte: 0xff336699 becomes 0x336699.
    return WidgetOf(window)->grab(QRect(x, y, 1, 1)).toImage().pixel(0, 0) & RGB_MASK;
}

} // namespace ZQ::Testing
