#pragma once

#include "kernel/Export.h"

#include <QKeyEvent>
#include <QWidget>

#include <functional>

namespace Viewkit {

// Delivers one event to a widget: keys go to the program first, presses and releases of the mouse become
// clicks on controls after the widget has seen them.
bool DeliverInput(QWidget* receiver, QEvent* event, const std::function<bool()>& deliver);

// When the key or button went down or up that is being acted on, by the system's clock in milliseconds,
// however late that is done; whether it is a key that is held down; whether it is a key at all; and how many
// have gone down so far.
struct InputMoment {
    quint64 time = 0;
    bool held = false;
    bool isKey = false;
    int presses = 0;
};
const InputMoment& LastInput();

// Since the last key, the last use of the mouse over a window of the program, or the last step into one.
int IdleSeconds();

// A second press or click within this time was meant for what the first has taken away.
constexpr quint64 kHaste = 500; // milliseconds

// Code of a key as the program knows it; 0 for the others.
int KeyCode(int qtKey);
bool IsMenuKey(int qtKey, Qt::KeyboardModifiers modifiers);

// Sees every key press before all others; true ends its way. For the hot keys.
using KeyFilter = std::function<bool(QWidget* receiver, QKeyEvent* event)>;
void SetKeyFilter(KeyFilter filter);

// On the screen. Once a key has acted for the mouse, the place that it acts on, until the mouse is used.
QPoint PointerPosition();
ZORVAN_API void StandInForPointer(QPoint position);

// Closes the popovers that the window does not belong to. Null: the program has become inactive.
// True if there were any.
bool ClosePopovers(const QWidget* pressed);

} // namespace Viewkit
