#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/input/Input.h"
#include "platform/viewkit/system/HotKeyService.h"
#include "platform/viewkit/window/Window.h"

#include <QApplication>
#include <QKeyEvent>

namespace Viewkit {
namespace {

bool TakesText(const QWidget& widget) {
    return widget.testAttribute(Qt::WA_InputMethodEnabled) && widget.inputMethodQuery(Qt::ImEnabled).toBool();
}

// Hot keys come before the main menu, and both before the control that has the focus. A key that types or
// edits text belongs to the control while it takes text.
bool OnKeyPress(QWidget* receiver, QKeyEvent* event) {
    const auto modifiers = event->modifiers() & ~Qt::KeypadModifier;
    const bool isPlain = !(modifiers & ~Qt::ShiftModifier);
    Window* window = Window::Of(receiver);
    if (!window || QApplication::activePopupWidget() || (isPlain && TakesText(*receiver)))
        return false;
    const QKeySequence key(QKeyCombination(modifiers, Qt::Key(event->key())));
    return Eternal<HotKeyService>()->Run(key, *receiver, *window);
}

const RunsIn install(Phase::WithQt, [] { SetKeyFilter(&OnKeyPress); });

} // namespace
} // namespace Viewkit
