/*
 * Presses keys and clicks in small windows built from XML, then checks which hot keys, menu items
 * and colours took effect. The tests reach the program through Services() and GetApplication(),
 * whose state outlasts a single test. So a hot key's results go into a shared pointer that its
 * handler copies, and a test that sets a main menu, main window or theme takes it back. Windows
 * live as long as their scope, and where a second one has to come to the front, a test waits for
 * GetKeyWindow() before it presses on, or the key could miss it.
 */
#include "platform/viewkit/Images.h"
#include "platform/viewkit/Menu.h"
#include "platform/viewkit/PlatformWindowFeature.h"
#include "platform/viewkit/Popover.h"
#include "platform/viewkit/Testing.h"
#include "platform/viewkit/Theme.h"
#include "tests/support/Files.h"
#include "tests/viewkit/Helpers.h"

#include <gmock/gmock.h>

#include <chrono>
#include <filesystem>
#include <thread>

using namespace ZQ::Services;
using namespace ZQ::Testing;
using testing::ElementsAre;

namespace {

// Gives back the bytes of the image file, so two looks can be compared as plain strings. Each call
// writes over the same file, which is why a caller keeps the earlier look in a string.
std::string Picture(const TestWindow& window) {
    EXPECT_TRUE(SavePicture(window.Get(), "theme.png"));
    return ReadFile("theme.png");
}

} // namespace

// One key combination is registered for the application, a window and a view at once, so the focus
// at the time of the press decides which handler runs. The expected list shows that a press runs
// one of them and not the wider ones as well.
TEST(HotKeys, OnlyTheNarrowestRunsAndNoneWhileTextIsTyped) {
    const TestWindow first(R"(<window id="first" width="300" height="100">
        <panel name="list"><edit name="search"/><button name="button" text="x"/></panel>
        <edit name="other"/></window>)");
    const auto ran = std::make_shared<std::vector<std::string>>(); // hot keys stay for the whole program
    // The outer lambda may borrow ran, as it is used only within this test. The handler that it
    // makes copies the shared pointer, because it stays registered after the test has returned.
    const auto note = [&](const char* name) {
        return new FunctionKey([ran, name](ZQ::UI::INativeWindow* window) {
            ran->push_back(name + std::string(" in ") + window->GetId());
        });
    };
    auto& keys = *Services().GetHotKeyService();
    keys.RegisterForApplication("Ctrl+Shift+J", note("application"));
    keys.RegisterForWindow("Ctrl+Shift+J", "first", note("window"));
    keys.RegisterForView("Ctrl+Shift+J", "list", note("view"));
    keys.RegisterForWindow("Del", "first", note("delete"));
    keys.RegisterForWindow("Shift+Del", "first", note("shift delete"));
    // A hot key without a key must not match any press: "empty" is missing from the expected list
    // below.
    keys.RegisterForApplication("", note("empty"));

    // The focus has to be set before the key goes out, since it selects both the window and the
    // view whose hot keys are looked at.
    const auto press = [](ZQ::UI::IUIObject* focus, int key, int modifiers = 0) {
        focus->SetFocus();
        PressKey(key, modifiers);
    };
    auto* search = first["search"];
    press(search, 'J', Ctrl | Shift);
    press(first["other"], 'J', Ctrl | Shift);
    // With text in the field, Del and Shift+Del belong to editing, so the next two presses must
    // add nothing to ran. The same two keys on the button afterwards do run their hot keys.
    search->SetText(L"ab");
    press(search, ZQ::Types::KeyDelete);
    press(search, ZQ::Types::KeyDelete, Shift);
    press(first["button"], ZQ::Types::KeyDelete);
    press(first["button"], ZQ::Types::KeyDelete, Shift);

    // This window has another id and no view named "list", so of the three handlers for
    // Ctrl+Shift+J only the one for the application is left.
    const TestWindow second(R"(<window id="second"><button name="button" text="x"/></window>)");
    press(second["button"], 'J', Ctrl | Shift);
    // The letter without its modifiers must not match Ctrl+Shift+J.
    press(second["button"], 'J');
    // Eight presses leave five entries: the two deletions in the text field and the bare J at the
    // end add none.
    EXPECT_THAT(*ran, ElementsAre("view in first", "window in first", "delete in first",
                                  "shift delete in first", "application in second"));
}

// The key that sends a mail, pressed again because nothing seems to happen, would send the one below as well.
TEST(HotKeys, OneIsNotMeantForTheNextWindowWhereItsOwnClosesLate) {
    using namespace std::chrono;
    const auto ran = std::make_shared<std::vector<std::string>>();
    Services().GetHotKeyService()->RegisterForApplication(
        "Ctrl+Shift+M",
        new FunctionKey([ran](ZQ::UI::INativeWindow* window) { ran->push_back(window->GetId()); }));
    // Counts from just before the first window is closed until the second press has been handled,
    // so a slow machine can only make it too long and never too short.
    steady_clock::duration late;
    do { // until the machine lets it be as quick as a person
        // A round that was too slow may rightly have added "below", so each round starts with an
        // empty list.
        ran->clear();
        // The mail is made last, so it is in front and gets the first press. It is also destroyed
        // first when the round ends.
        const TestWindow below(R"(<window id="below" width="300" height="100"/>)"),
            mail(R"(<window id="mail" width="300" height="100"/>)");
        PressKey('M', Ctrl | Shift);
        // At least 600 ms lie between the two presses, so if the second is ignored, it is because
        // the window has only just closed and not because the presses follow each other closely.
        std::this_thread::sleep_for(600ms);
        const auto closed = steady_clock::now();
        mail->Close(0);
        below->Show(); // as a window manager does
        // Without this wait the second press might reach no window at all, and the test would pass
        // without having shown anything.
        ASSERT_TRUE(WaitFor([&] { return ZQ::UI::GetApplication()->GetKeyWindow() == below.Get(); }));
        PressKey('M', Ctrl | Shift);
        late = steady_clock::now() - closed;
    } while (late > 400ms);
    // "mail" alone means that the first press ran and the second did not. Had it counted for the
    // next window, the list would be "mail", "below".
    EXPECT_THAT(*ran, ElementsAre("mail"));
}

// Return chooses a file to attach, and Ctrl+Return sends the mail at once.
TEST(HotKeys, OneRunsRightAfterItsKeyAloneHasClosedAnotherWindow) {
    // The window with the files is made last and so lies in front of the mail, which gets the
    // keyboard once the other has closed.
    const TestWindow mail(R"(<window id="hurried" width="300" height="100"/>)"),
        files(R"(<window width="300" height="100"><button name="open" text="x"/></window>)");
    const auto count = std::make_shared<int>(0);
    Services().GetHotKeyService()->RegisterForWindow(
        "Ctrl+Return", "hurried", new FunctionKey([count](ZQ::UI::INativeWindow*) { ++*count; }));
    files["open"]->SetFocus();
    PressKey(ZQ::Types::KeyReturn);
    files->Close(0);
    mail->Show(); // as a window manager does
    ASSERT_TRUE(WaitFor([&] { return ZQ::UI::GetApplication()->GetKeyWindow() == mail.Get(); }));
    // There is no pause here, unlike in the test before: the key is again Return, but now with
    // Ctrl. A check that compared the key without its modifiers would drop this press and leave
    // the count at 0.
    PressKey(ZQ::Types::KeyReturn, Ctrl);
    EXPECT_EQ(*count, 1);
}

// Somebody deletes one mail after another.
TEST(HotKeys, OneRunsEachTimeThatItIsPressedAtAQuickPersonsPace) {
    const TestWindow window(
        R"(<window id="pace" width="300" height="100"><button name="row" text="x"/></window>)");
    const auto count = std::make_shared<int>(0);
    Services().GetHotKeyService()->RegisterForWindow(
        "Del", "pace", new FunctionKey([count](ZQ::UI::INativeWindow*) { ++*count; }));
    window["row"]->SetFocus();
    // The window stays open throughout, so none of the three presses, 300 ms apart, may be taken
    // for a repeat of the one before.
    for (int i = 0; i < 3; ++i) {
        PressKey(ZQ::Types::KeyDelete);
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
    }
    EXPECT_EQ(*count, 3);
}

// A phone has filed the mail: the next one is not what the person wants to delete.
TEST(HotKeys, NoneIsMeantForTheNextWindowWhereTheFirstHasGoneUnasked) {
    using namespace std::chrono;
    // The hot key is registered by the window's id, which works before a window with that id
    // exists.
    const auto count = std::make_shared<int>(0);
    Services().GetHotKeyService()->RegisterForWindow(
        "Del", "list", new FunctionKey([count](ZQ::UI::INativeWindow*) { ++*count; }));
    const TestWindow below(
        R"(<window id="list" width="300" height="100"><button name="row" text="x"/></window>)");
    // Opens a window above the list, closes it for the given reason and presses Del as soon as the
    // list has the keyboard. The time is taken before mail is destroyed at the end of the lambda.
    const auto pressAfter = [&](int reason) { // and how long after
        const TestWindow mail(R"(<window width="300" height="100"/>)");
        const auto closed = steady_clock::now();
        mail->Close(reason);
        below->Show(); // as a window manager does
        EXPECT_TRUE(WaitFor([&] { return ZQ::UI::GetApplication()->GetKeyWindow() == below.Get(); }));
        PressKey(ZQ::Types::KeyDelete);
        return steady_clock::now() - closed;
    };
    // After a round of 950 ms, for example, the press may rightly have counted, so the count is
    // put back and the round repeated. The loop ends with the count of the one quick round.
    while (pressAfter(kGoneUnasked) > 900ms) // until the machine lets it be as quick as a person
        *count = 0;
    EXPECT_EQ(*count, 0);
    // Lets the time run out in which the earlier loss of a window still holds keys back, so that
    // the next press is judged by its own round alone.
    std::this_thread::sleep_for(1100ms);
    // Here the window closes for another reason and has seen no Del itself, so the key counts in
    // the list at once.
    pressAfter(1);
    EXPECT_EQ(*count, 1);
}

// Keys are held back to protect a window that was lying below. One that is opened afterwards was
// not there to be hit by mistake, so its hot key must run without any wait.
TEST(HotKeys, OneRunsInAWindowThatIsOpenedAfterTheOnlyOneHasGoneUnasked) {
    const auto count = std::make_shared<int>(0);
    Services().GetHotKeyService()->RegisterForWindow(
        "Shift+Del", "opened", new FunctionKey([count](ZQ::UI::INativeWindow*) { ++*count; }));
    // The temporary window is destroyed at the end of this statement, so this test has none open
    // when the next one is made.
    TestWindow(R"(<window width="300" height="100"/>)")->Close(kGoneUnasked);
    const TestWindow opened(
        R"(<window id="opened" width="300" height="100"><button name="row" text="x"/></window>)");
    opened["row"]->SetFocus();
    PressKey(ZQ::Types::KeyDelete, Shift);
    EXPECT_EQ(*count, 1);
}

// It would close the window below, and the card with it.
TEST(HotKeys, EscapeIsForTheCardThatLiesOnTheWindow) {
    const TestWindow window(
        R"(<window id="below" width="300" height="100"><button name="button" text="x"/></window>)");
    TestWindow card(R"(<window frame="none" width="120" height="80"/>)", false);
    const auto count = std::make_shared<int>(0);
    Services().GetHotKeyService()->RegisterForWindow(
        "Esc", "below", new FunctionKey([count](ZQ::UI::INativeWindow*) { ++*count; }));
    const CMiniComPointerT<ZQ::UI::IQueryObject> popover = ZQ::UI::GetApplication()->CreateObject("popover");
    // GetAction finds the interface by its name, so the string and the type of the cast have to
    // agree.
    static_cast<ZQ::UI::IPopoverAction*>(popover->GetAction("IPopoverAction"))->Popup(card.Get(), false);
    // The focus goes to the window below, so its hot key for Esc would run if the focus alone
    // decided. The card lying on it must come first.
    window["button"]->SetFocus();
    PressKey(ZQ::Types::KeyEscape);
    EXPECT_EQ(*count, 0);
    // With the card gone the same key counts, which shows that the hot key was in force and the 0
    // above was due to the card.
    card->Close(0);
    PressKey(ZQ::Types::KeyEscape);
    EXPECT_EQ(*count, 1);
}

TEST(HotKeys, EscapeIsForTheInputMethodWhileThatHoldsText) {
    const auto count = std::make_shared<int>(0);
    Services().GetHotKeyService()->RegisterForWindow(
        "Esc", "written", new FunctionKey([count](ZQ::UI::INativeWindow*) { ++*count; }));
    // The window is returned by pointer so that it outlives the lambda, and the caller's scope
    // decides when it is destroyed.
    const auto open = [] {
        auto window = std::make_unique<TestWindow>(
            R"(<window id="written" width="300" height="100"><edit name="text"/></window>)");
        (*window)["text"]->SetFocus();
        return window;
    };
    std::this_thread::sleep_for(std::chrono::milliseconds(300)); // or it would be a double press
    {
        // The inner block destroys this window while "ni" is still unfinished, which sets up the
        // second half of the test.
        const auto window = open();
        InputMethod(L"ni", L"");
        PressKey(ZQ::Types::KeyEscape);
        EXPECT_EQ(*count, 0);
    }
    const auto window = open(); // which knows nothing of that text
    PressKey(ZQ::Types::KeyEscape);
    // Were the unfinished text remembered beyond its window, Esc would be held back here too and
    // the count would stay 0.
    EXPECT_EQ(*count, 1);
}

// One menu is tried by hot key, by mouse and by arrow keys, and from a second window. Whatever is
// chosen arrives in Callback::picked in order, so a single comparison near the end covers all
// these ways.
TEST(MainMenu, StandsInTheMainWindowAndItsKeysWorkInAll) {
    struct Callback : CBaseMiniComImplT<Callback, ZQ::UI::IMenuCallback> {
        void OnItemClick(ZQ::UI::IUIObject*, int id) override { picked.push_back(id); }
        std::vector<int> picked;
    };
    struct Events : CBaseMiniComImplT<Events, ZQ::UI::IMenuEventCallback> {
        explicit Events(ZQ::UI::IPopupMenuAction* menu) : menu(menu) {}
        // Adds "Entry" under the item 1005 just before the menu is shown. It isn't in the XML, so
        // it can be picked later only if this call comes in time.
        void OnMenuWillOpen() override {
            ++opened;
            menu->AddItem(menu->GetHandleByMenuId(1005), L"Entry", 10000, nullptr);
        }
        void OnMenuDidClose() override { ++closed; }
        ZQ::UI::IPopupMenuAction* menu;
        int opened = 0, closed = 0;
    };
    struct States : CBaseMiniComImplT<States, ZQ::UI::IMenuItemStateCallback> {
        // Only item 307 depends on the window in front: it gets 0 in the main window and 1
        // elsewhere, while other ids get 2. The test for null keeps "no key window" from equalling
        // "no main window".
        int CheckItemEnabled(int id) override {
            const auto* key = ZQ::UI::GetApplication()->GetKeyWindow();
            return id != 307 ? 2 : key && key == ZQ::UI::GetApplication()->GetMainWindow() ? 0 : 1;
        }
    };
    AddLayout("main_menu.xml", R"(<menu><item text="File"><item id="101" text="New" key="Ctrl+N"/>
        <item id="307" text="Reply" key="Ctrl+E"/></item>
        <item text="Window"><item id="1005" text="Windows"/></item></menu>)");
    const CMiniComPointerT<ZQ::UI::IQueryObject> menu =
        Services().GetXmlUIService()->LoadMenu("main_menu.xml");
    auto* action = static_cast<ZQ::UI::IPopupMenuAction*>(menu->GetAction("IPopupMenuAction"));
    // The test reads picked, opened and closed later, so it keeps pointers of its own to these
    // two. States is handed over without one, as nothing is asked of it afterwards.
    const CMiniComPointerT<Callback> callback(new Callback);
    const CMiniComPointerT<Events> events(new Events(action));
    action->SetCallback(callback.Get());
    action->SetEventCallback(events.Get());
    action->SetStateCallback(new States);
    CMiniComPointerT<ZQ::UI::IPlatformWindowFeature> feature;
    ASSERT_TRUE(ZQ::UI::GetApplication()->QueryInterface("IPlatformWindowFeature", feature.ReceiveVoid()));

    const TestWindow window(R"(<window width="300" height="200"><edit name="top"/></window>)");
    feature->SetMainMenu(menu.Get());
    ZQ::UI::GetApplication()->SetMainWindow(window.Get());
    Settle();
    // The bar pushes the field down, so top.y tells how high the bar is. Half of it is used as the
    // height for clicks on the bar, and the whole is compared again after the menu has been
    // removed.
    const auto top = window["top"]->GetRect();
    EXPECT_GT(top.y, 10); // the bar has room of its own

    window["top"]->SetFocus();
    PressKey('E', Ctrl);
    ClickAt(window.Get(), 15, top.y / 2);
    EXPECT_THAT(MenuTitles(), ElementsAre(L"New", L"Reply"));
    // Right and Left move between the neighbouring menus while one is open, so "Reply" can still
    // be picked afterwards without another click.
    PressKey(ZQ::Types::KeyRight);
    EXPECT_THAT(MenuTitles(), ElementsAre(L"Windows"));
    PressKey(ZQ::Types::KeyLeft);
    EXPECT_TRUE(PickFromMenu(L"Reply"));
    ClickAt(window.Get(), 60, top.y / 2);
    EXPECT_TRUE(PickFromMenu(L"Windows"));
    EXPECT_TRUE(PickFromMenu(L"Entry"));
    // The bar has been clicked twice by now, and going to the next menu and back in the first
    // round must not raise this count further. The closing may be reported later, so it is waited
    // for.
    EXPECT_EQ(events->opened, 2);
    EXPECT_TRUE(WaitFor([&] { return events->closed == 2; }));

    ClickAt(window.Get(), 15, top.y / 2);
    PressKey(ZQ::Types::KeyEscape);
    EXPECT_TRUE(WaitFor([&] { return window["top"]->HasFocus(); })); // no click has to take it from the bar

    const TestWindow other(R"(<window><edit name="text"/></window>)");
    other["text"]->SetFocus();
    PressKey('E', Ctrl); // can't be chosen here
    PressKey('N', Ctrl);
    Settle();
    // The first 307 comes from Ctrl+E, the second from picking "Reply", 10000 from "Entry" and 101
    // from Ctrl+N in the other window. Ctrl+E in that window adds nothing, since 307 is refused
    // there.
    EXPECT_THAT(callback->picked, ElementsAre(307, 307, 10000, 101));
    feature->SetMainMenu(nullptr);
    Settle();
    EXPECT_LT(window["top"]->GetRect().y, top.y);
    ZQ::UI::GetApplication()->SetMainWindow(nullptr); // else its end is the program's
}

// Return would press a button that nobody has chosen.
TEST(MainMenu, GivesTheKeyboardBackToAWindowThatItHasHidden) {
    // Holds the window by a plain pointer. That is enough because the window is declared before
    // the menu and so is destroyed after it.
    struct Hide : CBaseMiniComImplT<Hide, ZQ::UI::IMenuCallback> {
        explicit Hide(ZQ::UI::INativeWindow* window) : window(window) {}
        void OnItemClick(ZQ::UI::IUIObject*, int) override { window->Hide(); }
        ZQ::UI::INativeWindow* window;
    };
    // The field that should get the keyboard back stands in the middle, so focus that falls on the
    // first or last control is noticed.
    const TestWindow window(R"(<window width="300" height="200"><edit name="search"/>
        <edit name="list"/><button name="reply" text="Reply"/></window>)");
    AddLayout("hide_menu.xml", R"(<menu><item text="Window"><item id="3" text="Hide"/></item></menu>)");
    const CMiniComPointerT<ZQ::UI::IQueryObject> menu =
        Services().GetXmlUIService()->LoadMenu("hide_menu.xml");
    static_cast<ZQ::UI::IPopupMenuAction*>(menu->GetAction("IPopupMenuAction"))
        ->SetCallback(new Hide(window.Get()));
    CMiniComPointerT<ZQ::UI::IPlatformWindowFeature> feature;
    ASSERT_TRUE(ZQ::UI::GetApplication()->QueryInterface("IPlatformWindowFeature", feature.ReceiveVoid()));
    feature->SetMainMenu(menu.Get());
    // The bar is put into the window while it is the main one, and Settle gives it time to appear.
    // It is still there for the loop after the main window has been taken back.
    ZQ::UI::GetApplication()->SetMainWindow(window.Get());
    Settle();
    ZQ::UI::GetApplication()->SetMainWindow(nullptr); // which minimizes without a status bar
    window["list"]->SetFocus();
    // The first round opens the menu by mouse and the second by F10, since the bar may take the
    // keyboard in a different way each time.
    for (const bool byKeys : {false, true}) {
        if (byKeys)
            PressKey(0x01000039); // F10
        else
            ClickAt(window.Get(), 15, window["search"]->GetRect().y / 2);
        // The menu has one item, so Down and Return choose it either way and OnItemClick hides the
        // window.
        PressKey(ZQ::Types::KeyDown);
        PressKey(ZQ::Types::KeyReturn);
        EXPECT_EQ(window->GetShowState(), ZQ::UI::ShowHidden);
        window->Show();
        EXPECT_TRUE(WaitFor([&] { return window->IsForeground(); }));
        EXPECT_TRUE(window["list"]->HasFocus()) << byKeys;
    }
    feature->SetMainMenu(nullptr);
}

// Compares pictures taken before, during and after a theme, and asks one colour object for its
// value twice, as both have to follow the change.
TEST(Themes, ChangeOpenWindowsAndGiveTheOldLookBack) {
    const TestWindow window(R"(<window width="200" height="100"><text text="Text"/></window>)");
    const std::string before = Picture(window);
    auto& themes = *Services().GetThemeService();
    CMiniComPointerT<INativeOneTheme> theme;
    ASSERT_TRUE(themes.CreateTheme(theme.Receive()));
    theme->SetColor("window", {255, 0, 0});
    themes.ApplyTheme(theme.Get());
    CMiniComPointerT<ZQ::UI::INativeColor> color;
    // The colour is loaded by name while the theme is on, and the same object is asked again after
    // the theme has gone. It must then no longer be red.
    ASSERT_TRUE(Services().GetResourceService()->LoadColor("window", color.Receive()));
    EXPECT_EQ(color->GetColor(), (ZQ::Types::ZQColor{255, 0, 0}));
    EXPECT_NE(Picture(window), before);
    themes.ApplyTheme(nullptr);
    EXPECT_NE(color->GetColor(), (ZQ::Types::ZQColor{255, 0, 0})); // names stay live
    EXPECT_EQ(Picture(window), before);
}

TEST(Opener, TellsThatNothingOpensAFile) { // as here, where there is no desktop
    CMiniComPointerT<ZQ::Services::INativePlatformService> desktop;
    ZQ::UI::GetApplication()->QueryInterface("INativePlatformService", desktop.ReceiveVoid());
    // Throws away what earlier tests have left, so that the single message counted below comes
    // from this call.
    TakeMessages();
    EXPECT_FALSE(desktop->OpenFile(L"/tmp/drawing.bin"));
    EXPECT_EQ(TakeMessages().size(), 1u);
}
