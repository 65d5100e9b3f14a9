/*
 * Checks which window has the keyboard and which lies in front when notices appear beside ordinary
 * windows and others close. Most tests activate a letter or form, show a notice without activating
 * it, and then let xdotool type or click at fixed screen points, so the positions given to MoveTo
 * matter. Clicks are counted by handlers and the keyboard's owner is read from the application.
 * Pauses between the steps give the window manager time to interfere, since a wrong change of
 * focus may come late.
 */
#include "platform/viewkit/Dialogs.h"
#include "tests/viewkit-desktop/Desktop.h"
#include "tests/viewkit/Helpers.h"

#include <gtest/gtest.h>

using namespace ZQ::Testing;

namespace {

// Counts each answer whether or not a file was chosen, so cancelling with Escape counts too. The
// counter is held by reference and must outlive the callback.
struct OnAnswer : CBaseMiniComImplT<OnAnswer, ZQ::UI::INativeFileDialogCallback> {
    explicit OnAnswer(int& count) : count(count) {}
    void OnFileSelected(bool, IDllList*) override { ++count; }
    int& count;
};

bool HasKeyboard(const TestWindow& window) {
    return ZQ::UI::GetApplication()->GetKeyWindow() == window.Get();
}

} // namespace

TEST(Notice, LiesInFrontAndLeavesTheKeyboardWhereItIs) {
    const TestWindow letter(R"(<window width="500" height="400"><edit name="text"/></window>)");
    letter->MoveTo(100, 100);
    const TestWindow notice(
        R"(<window width="200" height="100"><button name="ok" text="OK" weight="1"/></window>)", false);
    notice->SetTitle(L"notice");
    notice->MoveTo(250, 250);
    int clicks = 0;
    notice["ok"]->SetEvent(ZQ::UI::GuiEvent::Click, new FunctionEvent([&] { ++clicks; }));
    std::wstring typed;
    for (const int time : {1, 2}) { // the second time the letter has covered it
        TheDesktop().Activate(letter.Get());
        letter["text"]->SetFocus();
        notice->ShowNoActivate();
        // The script types before it clicks, so the click on the notice can't be what moved the
        // keyboard. The point 350,300 is the middle of the notice, which spans 250 to 450 across
        // and 250 to 350 down.
        TheDesktop().Start({"sh", "-c",
                            "until xdotool search --sync --onlyvisible --name '^notice$'; do :; done;"
                            "sleep 0.3; xdotool type words; sleep 0.3;"
                            "xdotool mousemove 350 300 click 1"});
        EXPECT_TRUE(WaitFor([&] { return clicks == time; })) << "it is covered";
        // The letter is never emptied, so the expected text grows with each round: "words", then
        // "wordswords".
        EXPECT_EQ(letter["text"]->GetText(), typed += L"words");
    }
}

// The window manager would give it the keyboard: it came last.
// It lies on the button that one presses after having read it.
TEST(Notice, OfOneLineLetsClicksThrough) {
    const TestWindow form(
        R"(<window width="300" height="200"><button name="go" text="Go" weight="1"/></window>)");
    form->MoveTo(100, 100);
    int clicks = 0;
    form["go"]->SetEvent(ZQ::UI::GuiEvent::Click, new FunctionEvent([&] { ++clicks; }));
    TheDesktop().Activate(form.Get());
    Services().GetDialogService()->Toast(L"Type your password.");
    // The form spans 100 to 400 across and 100 to 300 down, so the click falls on its button, a
    // little below the middle where the toast is expected.
    TheDesktop().Start({"sh", "-c", "sleep 0.3; xdotool mousemove 250 235 click 1"});
    EXPECT_TRUE(WaitFor([&] { return clicks == 1; }));
}

TEST(Notice, NeverInheritsTheKeyboardOfAWindowThatCloses) {
    const TestWindow letter(R"(<window width="500" height="400"><edit name="text"/></window>)");
    const TestWindow notice(R"(<window width="200" height="100"><button text="OK"/></window>)", false);
    letter->MoveTo(100, 100);
    notice->SetTopMost(true);
    int answers = 0;
    // The keyboard is lost to a plain window, then to a file panel, then to a plain window again.
    // With one panel round, answers must end at 1.
    for (const bool isPanel : {false, true, false}) {
        TheDesktop().Activate(letter.Get());
        const TestWindow other(R"(<window width="200" height="100"><edit/></window>)", false);
        if (isPanel)
            Services().GetDialogService()->SaveFile(letter.Get(), new OnAnswer(answers), L"", L"", L"", L"",
                                                    L"");
        else
            TheDesktop().Activate(other.Get());
        // Without this wait, the later check could pass simply because the letter had not yet lost
        // the keyboard.
        ASSERT_TRUE(WaitFor([&] { return !HasKeyboard(letter); }));
        notice->ShowNoActivate();
        WaitFor([] { return false; }, 300); // the window manager has seen it
        if (isPanel)
            EXPECT_TRUE(WaitFor([&] { // it may get the keyboard late
                // Escape is sent anew on each try, as one pressed before the panel has the
                // keyboard doesn't reach it.
                TheDesktop().Start({"xdotool", "key", "Escape"});
                return WaitFor([&] { return answers > 0; }, 1000);
            }));
        else
            other->Close(1);
        EXPECT_TRUE(WaitFor([&] { return HasKeyboard(letter); })) << (isPanel ? "panel" : "window");
        // Having the keyboard once is not enough: the letter must still have it after the pause.
        WaitFor([] { return false; }, 300);
        EXPECT_TRUE(HasKeyboard(letter));
    }
    EXPECT_EQ(answers, 1);
}

// As a reminder does that leads to its meeting's open window, while another one waits.
TEST(Notice, LeavesTheKeyboardToTheWindowThatItHasRaised) {
    const TestWindow meeting(R"(<window width="300" height="200"><edit/></window>)");
    const TestWindow letter(R"(<window width="500" height="400"><edit/></window>)");
    // The letter is activated last, so it is the more recent of the two. If the keyboard simply
    // went back to the previous window, the letter would get it and not the meeting.
    for (const auto* window : {&meeting, &letter})
        TheDesktop().Activate(window->Get());
    const TestWindow first(R"(<window width="200" height="100"><button text="OK"/></window>)", false);
    const TestWindow second(R"(<window width="200" height="100"><button text="OK"/></window>)", false);
    second->ShowNoActivate();
    TheDesktop().Activate(first.Get());
    meeting->Show();
    first->Close(1);
    WaitFor([] { return false; }, 500); // the window manager has seen it all
    EXPECT_TRUE(WaitFor([&] { return HasKeyboard(meeting); }));
}

// As one of two reminders, or of two accounts' questions for a password.
TEST(Notice, StaysInSightWhenAnotherOneIsAnswered) {
    const TestWindow letter(R"(<window width="600" height="500"><edit/></window>)");
    letter->MoveTo(100, 100);
    TheDesktop().Activate(letter.Get());
    const TestWindow other(R"(<window width="200" height="100"><button text="OK"/></window>)", false);
    const TestWindow notice(
        R"(<window width="200" height="100"><button name="ok" text="OK" weight="1"/></window>)", false);
    // The notice lies wholly within the letter, which spans 100 to 700 across and 100 to 600 down.
    // If the letter came to the front on getting the keyboard back, it would hide the notice and
    // take the click.
    notice->MoveTo(250, 250);
    bool isClicked = false;
    notice["ok"]->SetEvent(ZQ::UI::GuiEvent::Click, new FunctionEvent([&] { isClicked = true; }));
    notice->ShowNoActivate();
    TheDesktop().Activate(other.Get());
    other->Close(1);
    ASSERT_TRUE(WaitFor([&] { return HasKeyboard(letter); }));
    WaitFor([] { return false; }, 300); // the window manager has seen it all
    TheDesktop().Start({"xdotool", "mousemove", "350", "300", "click", "1"});
    EXPECT_TRUE(WaitFor([&] { return isClicked; })) << "it is covered";
}

TEST(Keyboard, LosesNoKeyWhileAWindowCloses) {
    const TestWindow letter(R"(<window width="500" height="400"><edit name="text"/></window>)");
    TheDesktop().Activate(letter.Get());
    letter["text"]->SetFocus();
    const TestWindow other(R"(<window width="200" height="100"><edit name="text"/></window>)", false);
    TheDesktop().Activate(other.Get());
    other["text"]->SetFocus();
    TheDesktop().Start({"xdotool", "key", "a"});
    // Proves that the other window really has the keyboard before it closes.
    ASSERT_TRUE(WaitFor([&] { return other["text"]->GetText() == std::wstring(L"a"); }));
    TheDesktop().HoldManager(true);
    other->Close(1);
    Settle();
    TheDesktop().Start({"xdotool", "key", "b"});
    // The text must be exactly "b", so the first key may not turn up here either. The result is
    // stored so that the manager is let go before anything is judged.
    const bool isTyped = WaitFor([&] { return letter["text"]->GetText() == std::wstring(L"b"); }, 5'000);
    TheDesktop().HoldManager(false);
    EXPECT_TRUE(isTyped);
    EXPECT_TRUE(WaitFor([&] { return HasKeyboard(letter); }));
}
