#pragma once

#include <QWidget>

// People press a key for what they see. Held down, or pressed again in haste, it means nothing that has come
// since: a question, the window below, the next row.
namespace Viewkit::KeyAim {

// Whether the press that is being acted on is meant for the window that gets it.
bool IsMeantFor(QWidget* window, QKeyCombination key);
// Whether it is to run the hot key that the window has for it.
bool RunsHotKey(QWidget* window, QKeyCombination key);

} // namespace Viewkit::KeyAim
