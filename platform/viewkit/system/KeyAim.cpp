#include "platform/viewkit/system/KeyAim.h"

#include "platform/viewkit/input/Input.h"
#include "platform/viewkit/window/KeyboardHeir.h"

#include <QMessageBox>
#include <QPointer>

namespace Viewkit::KeyAim {
namespace {

struct {
    QKeyCombination key;
    quint64 time = 0;
    QPointer<QWidget> window;
} s_last; // that has run a hot key or may have pressed a button

bool IsRepeatedWithin(quint64 milliseconds) {
    return LastInput().held || LastInput().time - s_last.time < milliseconds;
}

bool IsPlain(QKeyCombination key) {
    return !(key.keyboardModifiers() & ~Qt::ShiftModifier);
}

} // namespace

bool IsMeantFor(QWidget* window, QKeyCombination key) {
    const bool pressesButton =
        key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter || key.key() == Qt::Key_Space;
    const bool isQuestion = qobject_cast<QMessageBox*>(window);
    const bool answers = pressesButton && isQuestion;
    if (isQuestion && key.key() == Qt::Key_Escape && LastInput().held)
        return false; // it has closed what the question is about
    if (answers ? key.key() == s_last.key.key() : key == s_last.key) {
        const bool isElsewhere = window != s_last.window || !window->isVisible();
        // Any other plain key may close one window after another. On a busy machine, that comes late.
        if (isElsewhere && (answers || !IsPlain(key)) && (IsRepeatedWithin(kHaste) || HasFrontJustClosed())) {
            if (!answers)
                s_last.time = LastInput().time;
            return false;
        }
        s_last.window = window; // where it may be held down from now on
    }
    if (pressesButton && IsPlain(key))
        s_last = {key, LastInput().time, window};
    return true;
}

bool RunsHotKey(QWidget* window, QKeyCombination key) {
    constexpr quint64 kDoublePress = 250; // whoever deletes one mail after another takes longer
    const bool isRepeated =
        LastInput().held || (IsPlain(key) && key == s_last.key && IsRepeatedWithin(kDoublePress));
    s_last = {key, LastInput().time, window};
    return !isRepeated && !(IsPlain(key) && HasFrontGoneUnasked());
}

} // namespace Viewkit::KeyAim
