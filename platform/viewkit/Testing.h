#pragma once

#include "platform/viewkit/Window.h"

#include <functional>
#include <string>
#include <vector>

// What a test of the user interface needs: real mouse and key events, dialogs answered in advance, pictures.
namespace ZQ::Testing {

// Runs the event loop until the condition holds; false when it does not within the time.
ZORVAN_API bool WaitFor(const std::function<bool()>& condition, int milliseconds = 5000);
// Runs what is pending, also windows and views that wait for their end.
ZORVAN_API void Settle();

enum class Button { Left, Right };
ZORVAN_API void Click(UI::IUIObject* control, Button button = Button::Left);
ZORVAN_API void DoubleClick(UI::IUIObject* control);
// The same at a place within the window.
ZORVAN_API void ClickAt(UI::INativeWindow* window, int x, int y, Button button = Button::Left);
ZORVAN_API void DoubleClickAt(UI::INativeWindow* window, int x, int y);
ZORVAN_API void MoveMouseTo(UI::INativeWindow* window, int x, int y);

// To the control with the keyboard focus.
ZORVAN_API void Type(const std::wstring& text);
ZORVAN_API void PressKey(int key, bool ctrl = false);
ZORVAN_API void InputMethod(const std::wstring& composing, const std::wstring& committed);

// Answers the next dialog of its kind instead of showing it. Without an answer in store a test's dialog is
// shown.
ZORVAN_API void AnswerMessageBox(int answer);
ZORVAN_API void AnswerFilePanel(const std::vector<std::wstring>& paths); // empty: cancelled
// The texts of message boxes and toasts since the last call.
ZORVAN_API std::vector<std::wstring> TakeMessages();

ZORVAN_API bool SavePicture(UI::INativeWindow* window, const std::string& pngFile);

} // namespace ZQ::Testing
