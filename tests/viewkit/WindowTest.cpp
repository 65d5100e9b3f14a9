/*
 * Opens windows and popovers from layouts written here, presses their controls and compares the
 * diary of each window with the expected events. A full life reads opened, closing, closed and
 * destroying. The last of these waits until no click handler of the window or its child is
 * running, so tests turn the event loop with Settle or WaitFor before they look for it. The diary
 * can still be read after its window has gone.
 */
#include "platform/viewkit/Popover.h"
#include "tests/viewkit/Helpers.h"

#include <gmock/gmock.h>

using namespace ZQ::Testing;
using testing::ElementsAre;
using testing::IsEmpty;
using ZQ::UI::GuiEvent;

namespace {

constexpr const char* kButtonWindow = R"(
    <window id="test" text="Test" width="300" height="200"><button name="ok" text="OK"/></window>)";

} // namespace

TEST(Window, ADoubleClickThatOpensItPressesNothingInIt) {
    constexpr char kLayout[] =
        R"(<window width="200" height="100"><button name="button" text="Send"/></window>)";
    const TestWindow below(kLayout);
    Click(below["button"]);
    const TestWindow opened(kLayout);
    // Both windows have one layout, so in the same rectangle the second press of the double click
    // falls on the new window's button.
    opened->SetRect(below->GetRect()); // under the mouse
    int clicks = 0;
    opened["button"]->SetEvent(GuiEvent::Click, new FunctionEvent([&] { ++clicks; }));
    ClickAgain(opened["button"]);
    EXPECT_EQ(clicks, 0);
    Click(opened["button"]);
    EXPECT_EQ(clicks, 1);
}

TEST(Window, ClosedByItsOwnButtonLivesUntilThatClickReturns) {
    TestWindow window(kButtonWindow);
    const auto witness = std::make_shared<int>();
    std::vector<std::string> during;
    window["ok"]->SetEvent(GuiEvent::Click, new FunctionEvent([&, witness] {
                               window->Close(1);
                               // An empty task gives RunOnce something to do, so destruction gets
                               // five chances while the handler still runs.
                               for (int i = 0; i < 5; ++i) {
                                   Tasks().Post(new FunctionTask([] {}));
                                   ZQ::UI::GetApplication()->RunOnce();
                               }
                               during = window.diary->events;
                           }));
    Click(window["ok"]);
    EXPECT_THAT(during, ElementsAre("opened", "closing", "closed"));
    // The handler has captured witness by value: two owners while it exists, one after.
    EXPECT_TRUE(WaitFor([&] { return witness.use_count() == 1; })); // the button has let go of its handler
    EXPECT_THAT(window.diary->events, ElementsAre("opened", "closing", "closed", "destroying"));
    EXPECT_EQ(window["ok"], nullptr);
    window->Show();
    EXPECT_EQ(window->GetShowState(), ZQ::UI::ShowHidden);
}

TEST(Window, ClosedBelowARunningClickWaitsForItsEnd) {
    TestWindow window(kButtonWindow);
    bool destroyedDuring = false;
    window["ok"]->SetEvent(GuiEvent::Click, new FunctionEvent([&] {
                               bool closed = false;
                               // The task closes the window from inside the handler's own loop, so
                               // Close comes while the click is on the stack. The flag closed
                               // lives on that stack too, and the loop waits until the task has
                               // used it.
                               Tasks().Post(new FunctionTask([&] {
                                   window->Close(1);
                                   closed = true;
                               }));
                               while (!closed)
                                   ZQ::UI::GetApplication()->RunOnce();
                               Settle(); // harsher than any loop of the program
                               destroyedDuring = window.diary->events.back() == "destroying";
                           }));
    Click(window["ok"]);
    EXPECT_FALSE(destroyedDuring);
    EXPECT_TRUE(WaitFor([&] { return window.diary->events.back() == "destroying"; }));
}

TEST(Window, HidesNoneThatLiesInTheSamePlace) {
    const TestWindow windows[] = {TestWindow(kButtonWindow), TestWindow(kButtonWindow),
                                  TestWindow(kButtonWindow)};
    for (const auto& [one, other] : {std::pair(0, 1), {0, 2}, {1, 2}}) {
        const auto here = windows[one]->GetRect(), there = windows[other]->GetRect();
        EXPECT_GE(std::abs(here.x - there.x), 20) << one << other;
        EXPECT_GE(std::abs(here.y - there.y), 20) << one << other;
    }
    const auto place = windows[1]->GetRect();
    windows[1]->SetForeground(); // as before a question
    EXPECT_EQ(windows[1]->GetRect(), place);
}

// As the main window does that was minimised, or closed on a desktop without a status bar.
TEST(Window, ComesBackMaximised) {
    // From minimised, both ways lead back to maximised, even a request for ShowNormal; only a
    // second request gives the normal size. std::function calls the member function pointer with
    // the window as its object.
    const std::function<void(ZQ::UI::INativeWindow&)> ways[] = {
        [](auto& window) { window.SetShowState(ZQ::UI::ShowNormal); },
        &ZQ::UI::INativeWindow::SetForeground,
    };
    for (const auto& bringBack : ways) {
        const TestWindow window(kButtonWindow);
        window->SetShowState(ZQ::UI::ShowMaximized);
        window->SetShowState(ZQ::UI::ShowMinimized);
        EXPECT_EQ(window->GetShowState(), ZQ::UI::ShowMinimized);
        bringBack(*window.Get());
        EXPECT_EQ(window->GetShowState(), ZQ::UI::ShowMaximized);
        window->SetShowState(ZQ::UI::ShowNormal);
        EXPECT_EQ(window->GetShowState(), ZQ::UI::ShowNormal);
    }
}

TEST(Window, StaysWhenItsFormRefusesToClose) {
    TestWindow window(kButtonWindow);
    // The form may say no at closing, so neither closed nor destroying follows and the window
    // stays shown.
    window.diary->refuse = true;
    window->Close(1);
    Settle();
    EXPECT_THAT(window.diary->events, ElementsAre("opened", "closing"));
    EXPECT_EQ(window->GetShowState(), ZQ::UI::ShowNormal);
}

TEST(Window, TakesItsChildrenAlong) {
    TestWindow window(kButtonWindow), child(kButtonWindow);
    child->SetParent(window.Get());
    window->Close(1);
    Settle();
    EXPECT_EQ(child.diary->events.back(), "destroying");
}

TEST(Window, WaitsForAClickThatRunsInItsChild) {
    TestWindow window(kButtonWindow), child(kButtonWindow);
    child->SetParent(window.Get());
    child->Show();
    bool destroyedDuring = false;
    // The click runs in the child while a task closes the parent. The parent has to wait as well,
    // since destroying it takes the child and its running handler along.
    child["ok"]->SetEvent(GuiEvent::Click, new FunctionEvent([&] {
                              bool closed = false;
                              Tasks().Post(new FunctionTask([&] {
                                  window->Close(1);
                                  closed = true;
                              }));
                              while (!closed)
                                  ZQ::UI::GetApplication()->RunOnce();
                              Settle();
                              destroyedDuring = child.diary->events.back() == "destroying";
                          }));
    Click(child["ok"]);
    EXPECT_FALSE(destroyedDuring);
    EXPECT_TRUE(WaitFor([&] { return window.diary->events.back() == "destroying"; }));
    EXPECT_EQ(child.diary->events.back(), "destroying");
}

TEST(Window, KeepsTheRectangleThatItReports) {
    TestWindow window(kButtonWindow);
    const auto screen = [] {
        CMiniComPointerT<ZQ::Services::INativeScreen> main;
        Services().GetScreenService()->GetMainScreen(main.Receive());
        return main->GetWorkArea();
    }();
    const auto rect = window->GetRect();
    EXPECT_EQ(rect.x + rect.width / 2, screen.x + screen.width / 2);
    EXPECT_EQ(rect.y + rect.height / 2, screen.y + screen.height / 2);
    window->SetRect({40, 50, 320, 240});
    // Moves the window to where it says it is. If GetRect and MoveTo counted the frame
    // differently, it would creep a little each round.
    for (int i = 0; i < 3; ++i) {
        const auto now = window->GetRect();
        window->MoveTo(now.x, now.y);
        Settle();
    }
    EXPECT_EQ(window->GetRect(), (ZQ::Types::ZQRect{40, 50, 320, 240}));
}

TEST(Window, ListLeavesOutClosedOnesAndThoseWithoutTaskBarEntry) {
    auto& application = *ZQ::UI::GetApplication();
    // The count is for the whole application, so a window left open by another test would upset
    // it. The index starts at 0 and runs over listed windows only: last is at 1, and nothing is
    // there once first is closed.
    TestWindow first(kButtonWindow), panel(kButtonWindow), last(kButtonWindow);
    panel->SetNoTaskBar(true);
    EXPECT_EQ(application.GetWindowCount(), 2);
    EXPECT_EQ(application.GetWindow(1), last.Get());
    first->Close(1);
    EXPECT_EQ(application.GetWindowCount(), 1);
    EXPECT_EQ(application.GetWindow(1), nullptr);
}

TEST(Window, KeysReachItBeforeTheFieldActsOnThem) {
    TestWindow window(
        R"(<window width="300" height="200"><edit name="field"/><richedit name="note"/></window>)");
    window["field"]->SetFocus();
    // The characters . % ( have the codes 46, 37 and 40, which as key codes mean Delete, Left and
    // Down. They must come as text, with 0 for the key.
    Type(L"a.%(");
    EXPECT_THAT(window.diary->keys, ElementsAre('A', 0, 0, 0)); // no Delete, Left or Down
    EXPECT_STREQ(window["field"]->GetText(), L"a.%(");
    window.diary->keys.clear();
    PressKey(ZQ::Types::KeyEscape);
    PressKey(ZQ::Types::KeyReturn);
    // While the form takes the key, Tab is noted but does not move the focus; the next Tab does.
    // That is why 9 comes twice below.
    window.diary->takeKeys = true;
    PressKey(ZQ::Types::KeyTab);
    EXPECT_TRUE(window["field"]->HasFocus());
    window.diary->takeKeys = false;
    PressKey(ZQ::Types::KeyTab);
    EXPECT_TRUE(window["note"]->HasFocus());
    PressKey(ZQ::Types::KeyReturn); // the editor's own
    EXPECT_THAT(window.diary->keys, ElementsAre(27, 13, 9, 9));
    EXPECT_STREQ(window["note"]->GetText(), L"\n");
}

namespace {

constexpr const char* kPopover = R"(
    <window frame="none" shift="0,23" width="120" height="80"><text name="entry" text="entry"/></window>)";

// Settle lets the popover come up before the caller looks. The popover object is released on
// return, and the window stays up without it.
void Popup(const TestWindow& window, bool activate) {
    const CMiniComPointerT<ZQ::UI::IQueryObject> popover = ZQ::UI::GetApplication()->CreateObject("popover");
    static_cast<ZQ::UI::IPopoverAction*>(popover->GetAction("IPopoverAction"))->Popup(window.Get(), activate);
    Settle();
}

} // namespace

TEST(Popover, LeavesTheKeyboardAloneAndGoesWithAPressElsewhere) {
    TestWindow window(
        R"(<window width="300" height="200"><edit name="field"/><button name="ok" text="OK"/></window>)");
    window["field"]->SetFocus();
    TestWindow list(kPopover, false);
    Popup(list, false);
    Type(L"typed");
    EXPECT_STREQ(window["field"]->GetText(), L"typed");
    // A press inside does not close the list. The press outside further down does, and still works
    // the button under it.
    Click(list["entry"]);
    EXPECT_THAT(list.diary->events, ElementsAre("opened"));
    bool clicked = false;
    window["ok"]->SetEvent(GuiEvent::Click, new FunctionEvent([&] { clicked = true; }));
    Click(window["ok"]);
    EXPECT_TRUE(clicked);
    EXPECT_THAT(list.diary->events, ElementsAre("opened", "other window", "closing", "closed", "destroying"));
}

TEST(Popover, GoesWithTheWindowThatHasOpenedIt) {
    TestWindow window(kButtonWindow), list(kPopover, false);
    Popup(list, false);
    // Popup was not told of this window, yet closing it must take the list along.
    window->Close(0);
    // The diary may still be empty, and back must not be called on an empty vector, so that is
    // checked first.
    EXPECT_TRUE(
        WaitFor([&] { return !list.diary->events.empty() && list.diary->events.back() == "destroying"; }));
}

TEST(Popover, GoesWhenAnotherWindowOpens) {
    TestWindow window(kButtonWindow), list(kPopover, false);
    Popup(list, false);
    TestWindow another(kButtonWindow);
    EXPECT_TRUE(
        WaitFor([&] { return !list.diary->events.empty() && list.diary->events.back() == "destroying"; }));
}

TEST(Popover, ThatHasGoneIsNotClosedWithTheWindowThatHadOpenedIt) {
    CMiniComPointerT<ZQ::UI::IUIObject> rest; // keeps the controls
    TestWindow window(kButtonWindow);
    {
        TestWindow list(kPopover, false);
        Popup(list, false);
        // The list is destroyed at the end of this block, though its controls live on in rest.
        // Closing window must then leave it alone.
        rest = list["entry"]->GetParent();
    }
    window->Close(0);
    Settle();
}

TEST(Popover, StandsBelowThePointThatItWasMovedTo) {
    TestWindow window(kButtonWindow), list(kPopover, false);
    // The place is set before Popup, which keeps it. The shift of 23 in the layout moves the
    // content down, not the window, so entry is at 23 inside it.
    list->MoveTo(100, 100);
    Popup(list, false);
    EXPECT_EQ(list->GetRect(), (ZQ::Types::ZQRect{100, 100, 120, 80}));
    EXPECT_EQ(list["entry"]->GetRect().y, 23);
}
