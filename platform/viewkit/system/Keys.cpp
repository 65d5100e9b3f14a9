#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/input/Input.h"
#include "platform/viewkit/system/HotKeyService.h"
#include "platform/viewkit/system/KeyAim.h"
#include "platform/viewkit/system/WindowFeature.h"
#include "platform/viewkit/window/Window.h"

#include <QApplication>
#include <QKeyEvent>

namespace Viewkit {
namespace {

bool TakesText(const QWidget& widget) {
    return widget.testAttribute(Qt::WA_InputMethodEnabled) && widget.inputMethodQuery(Qt::ImEnabled).toBool();
}

bool IsPage(const QWidget& widget) {
    Control* const control = Control::Of(&widget);
    return control && control->Widget() != &widget && control->GetAction("IChromeViewAction");
}

// Only a page knows, in its own time, whether a key is for its text. What it leaves comes back to its
// control. Shift+Del, which it takes as "cut" in any case, can't wait for that, nor can Escape, which it
// never leaves. A field has no use for that one.
bool IsForText(const QWidget& receiver, const QKeyEvent& event) {
    const bool isEscape = event.key() == Qt::Key_Escape, isPage = IsPage(receiver);
    if (isPage && !(event.modifiers() & Qt::ShiftModifier) && !isEscape)
        return true;
    if (isEscape && !isPage)
        return false;
    const QWidget* const inner = receiver.focusWidget();
    return TakesText(inner ? *inner : receiver);
}

bool TypesOrEdits(const QKeyEvent& event) {
    const bool isFunctionKey = event.key() >= Qt::Key_F1 && event.key() <= Qt::Key_F35;
    return !isFunctionKey && !(event.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier));
}

// Hot keys come before the main menu, and both before the control that has the focus.
bool OnKeyPress(QWidget* receiver, QKeyEvent* event) {
    const auto modifiers = event->modifiers() & ~Qt::KeypadModifier;
    const QKeyCombination key(modifiers, Qt::Key(event->key()));
    if (!KeyAim::IsMeantFor(receiver->window(), key))
        return true;
    // On its way to a window that has closed, a key was meant for nothing in any other one.
    if (!receiver->window()->isVisible())
        return Eternal<WindowFeature>()->RunMenuKey(key);
    Window* window = Window::Of(receiver);
    if (!window || QApplication::activePopupWidget())
        return false;
    // What lies on a window, such as a person's card, has no keyboard of its own, and goes before the window.
    if (event->key() == Qt::Key_Escape && !window->IsPopover() && ClosePopovers(receiver))
        return true;
    if (TypesOrEdits(*event) && IsForText(*receiver, *event))
        return false;
    return Eternal<HotKeyService>()->Run(key, *receiver, *window) ||
           Eternal<WindowFeature>()->RunMenuKey(key);
}

const RunsIn install(Phase::WithQt, [] { SetKeyFilter(&OnKeyPress); });

} // namespace
} // namespace Viewkit
