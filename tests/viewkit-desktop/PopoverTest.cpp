/*
 * Opens frameless windows as popovers beside a window that keeps the keyboard, and checks what
 * closes them and who gets the keys. Popup wraps a window in a new popover object, OnText lets an
 * edit field trigger that, and Press clicks at a place on the screen with xdotool. The outcome is
 * read from each window's diary, which lists its events and keys in the order they came.
 */
#include "platform/viewkit/Popover.h"
#include "platform/viewkit/Menu.h"
#include "tests/viewkit-desktop/Desktop.h"
#include "tests/viewkit/Helpers.h"

#include <gmock/gmock.h>

using namespace ZQ::Testing;
using namespace ZQ::UI;
using testing::ElementsAre;

namespace {

// Makes a new popover object at each call, even for a window that is already open as one.
void Popup(INativeWindow* window) {
    const CMiniComPointerT<IQueryObject> popover = GetApplication()->CreateObject("popover");
    static_cast<IPopoverAction*>(popover->GetAction("IPopoverAction"))->Popup(window, false);
}

// Passes text changes on to a function. Keys are ignored and the handled flag is left as it was,
// so the field goes on to treat them itself.
struct OnText : CBaseMiniComImplT<OnText, ITextChangedCallback> {
    explicit OnText(std::function<void()> function) : function(std::move(function)) {}
    void OnTextChanged(IUIObject*) override { function(); }
    void OnKeyDown(int, bool*) override {}
    void OnChar(wchar_t) override {}
    std::function<void()> function;
};

// Presses the mouse in the middle of the control.
void Press(const TestWindow& window, const char* control, int button) {
    // The control's rectangle counts from the window's corner, the window's from the screen's. For
    // a control at 0 that is 300 wide in a window at 100, the pointer goes to 100 + 0 + 150 = 250.
    const auto on = window->GetRect(), in = window[control]->GetRect();
    TheDesktop().Start({"xdotool", "mousemove", std::to_string(on.x + in.x + in.width / 2),
                        std::to_string(on.y + in.y + in.height / 2), "click", std::to_string(button)});
}

} // namespace

TEST(Popover, OfCompletionsLosesNoLetterAndStaysUntilAPressElsewhere) {
    const TestWindow window(
        R"(<window width="300" height="200"><edit name="field"/><panel name="rest" weight="1"/></window>)");
    window->MoveTo(100, 100);
    TheDesktop().Activate(window.Get());
    window["field"]->SetFocus();
    const TestWindow list(
        R"(<window frame="none" width="120" height="80"><panel name="entry" weight="1"/></window>)", false);
    // The window covers 100 to 400 across, so the list at 500 lies clear of it, and a press on
    // "rest" can't hit the list.
    list->MoveTo(500, 100);
    // Each letter typed asks for the popover again. The keyboard must stay in the field meanwhile,
    // and the diary may show "opened" just once.
    window.As<IEditViewAction>("field", "IEditViewAction")->SetCallback(new OnText([&] {
        Popup(list.Get());
    }));
    TheDesktop().Start({"xdotool", "type", "--delay", "5", "several letters"});
    // The result isn't checked here, as the comparison below also prints the text that did arrive.
    WaitFor([&] { return window["field"]->GetText() == std::wstring(L"several letters"); });
    EXPECT_STREQ(window["field"]->GetText(), L"several letters");
    EXPECT_THAT(list.diary->events, ElementsAre("opened"));

    const CMiniComPointerT<IQueryObject> menu = GetApplication()->CreateObject("popupmenu");
    auto* const items = static_cast<IPopupMenuAction*>(menu->GetAction("IPopupMenuAction"));
    items->AddItem(nullptr, L"Entry", 1, nullptr);
    list["entry"]->SetEvent(GuiEvent::RightClick, new FunctionEvent([&] { items->PopupAtClick(); }));
    // A menu that belongs to the popover is no press elsewhere: neither opening it nor closing it
    // by Escape may close the list.
    Press(list, "entry", 3);
    EXPECT_TRUE(WaitFor([] { return !MenuTitles().empty(); }));
    TheDesktop().Start({"xdotool", "key", "Escape"});
    EXPECT_TRUE(WaitFor([] { return MenuTitles().empty(); }));
    EXPECT_THAT(list.diary->events, ElementsAre("opened"));

    Press(window, "rest", 1);
    EXPECT_TRUE(WaitFor([&] { return list.diary->events.back() == "destroying"; }));
    EXPECT_THAT(list.diary->events, ElementsAre("opened", "other window", "closing", "closed", "destroying"));
}

TEST(Popover, WithoutTheKeyboardClosesByEscapeAlone) {
    const TestWindow window(R"(<window width="300" height="200"><edit name="field"/></window>)"),
        card(R"(<window frame="none" width="120" height="80"/>)", false);
    window->MoveTo(100, 100);
    TheDesktop().Activate(window.Get());
    window["field"]->SetFocus();
    Popup(card.Get());
    // Escape comes first, so if the window got it, it would stand before Tab in the diary. Tab
    // alone shows both that the popover took Escape and that the window kept the keyboard.
    TheDesktop().Start({"xdotool", "key", "Escape", "Tab"});
    EXPECT_TRUE(WaitFor([&] { return !window.diary->keys.empty(); }));
    EXPECT_THAT(window.diary->keys, ElementsAre(ZQ::Types::KeyTab));
    EXPECT_TRUE(WaitFor([&] { return card.diary->events.back() == "destroying"; }));
}
