#pragma once

#include "platform/viewkit/Window.h"

#include <functional>
#include <string>
#include <vector>

// What a test of the user interface needs: real mouse and key events, dialogs answered in advance, pictures.
namespace ZQ::Testing {

// Handles events until the condition holds; false when it does not within the time, which is long enough for
// a busy machine.
ZORVAN_API bool WaitFor(const std::function<bool()>& condition, int milliseconds = 60'000);
// Handles what is pending, also windows and views that wait for their end.
ZORVAN_API void Settle();
// Closes every window and ends the toolkit: the last call of a test program that has not run the application.
ZORVAN_API void End();

// A layout or menu file that only the test has.
ZORVAN_API void AddLayout(const std::string& name, const std::string& text);

enum class Button { Left, Right };
enum Modifier : int { Ctrl = 1, Shift = 2 };

// In the middle of the control, or at a place within the window.
ZORVAN_API void Click(UI::IUIObject* control, Button button = Button::Left, int modifiers = 0);
ZORVAN_API void DoubleClick(UI::IUIObject* control);
// Right after the last click: the second half of a double click that falls on another control.
ZORVAN_API void ClickAgain(UI::IUIObject* control);
ZORVAN_API void ClickAt(UI::INativeWindow* window, int x, int y, Button button = Button::Left,
                        int modifiers = 0);
ZORVAN_API void DoubleClickAt(UI::INativeWindow* window, int x, int y);
ZORVAN_API void MoveMouseTo(UI::INativeWindow* window, int x, int y);
ZORVAN_API void Drag(UI::INativeWindow* window, Types::ZQPoint from, Types::ZQPoint to);

// Keys that the toolkit acts on and the program has no code for.
enum OtherKey : int { KeyHome = 1000, KeyEnd, KeyPageUp, KeyPageDown, KeyMenu };

// To the control with the keyboard focus. Keys are those of Types.h and the other keys.
ZORVAN_API void Type(const std::wstring& text);
ZORVAN_API void PressKey(int key, int modifiers = 0);
ZORVAN_API void InputMethod(const std::wstring& composing, const std::wstring& committed);

// What the open menu shows, without its lines. Picking clicks on an item and gives false where there is none
// to click on; one that opens a further menu makes that the open one.
ZORVAN_API std::vector<std::wstring> MenuTitles();
ZORVAN_API bool PickFromMenu(const std::wstring& title);

// Answers the next message box or file panel instead of showing it. Without an answer it shows, and waits.
ZORVAN_API void AnswerMessageBox(int answer);
ZORVAN_API void AnswerFilePanel(const std::vector<std::wstring>& paths); // empty: cancelled
// The texts of message boxes and toasts since the last call.
ZORVAN_API std::vector<std::wstring> TakeMessages();
// Those texts, and the answers that no dialog has asked for.
ZORVAN_API void ForgetAnswers();

// The control of that name in the newest open window that has one, pop-ups included; else null.
ZORVAN_API UI::IUIObject* FindInWindows(const char* name);

// The panel that the layout's "window" element has become.
ZORVAN_API UI::IUIObject* RootOf(UI::INativeWindow* window);

// What a screen reader is told of the window, one "role: name" each, in the order of the tree. Roles are
// "button", "check", "radio", "field", "choice", "list", "row" and "text"; an empty name is a fault.
ZORVAN_API std::vector<std::wstring> AccessibleNames(UI::INativeWindow* window);

ZORVAN_API void SetDarkLook(bool dark);
ZORVAN_API bool SavePicture(UI::INativeWindow* window, const std::string& pngFile);

// What is drawn at a place within the window, as 0xRRGGBB.
ZORVAN_API unsigned ColorAt(UI::INativeWindow* window, int x, int y);

} // namespace ZQ::Testing
