#include "platform/viewkit/Dialogs.h"
#include "platform/viewkit/PlatformWindowFeature.h"
#include "tests/viewkit-desktop/Desktop.h"
#include "tests/viewkit/Helpers.h"

#include <gmock/gmock.h>

#include <optional>

using namespace ZQ::UI;
using testing::Contains;
using testing::Not;

// The key that sends a mail would send the half-written one below as well.
TEST(HotKeys, OneThatHasClosedItsWindowIsNotMeantForTheNext) {
    const TestWindow below(R"(<window id="below" width="400" height="300"><edit name="text"/></window>)"),
        mail(R"(<window id="mail" width="300" height="200"><edit name="text"/></window>)");
    const auto isNextHeard = std::make_shared<bool>(false); // hot keys stay for the whole program
    auto& keys = *Services().GetHotKeyService();
    keys.RegisterForWindow("Ctrl+K", "mail",
                           new FunctionKey([](INativeWindow* window) { window->Close(0); }));
    keys.RegisterForWindow("Ctrl+L", "below", new FunctionKey([=](INativeWindow*) { *isNextHeard = true; }));
    TheDesktop().Activate(below.Get());
    TheDesktop().Activate(mail.Get());
    // What is pressed while the window closes may be lost. At the end, no key may stay down.
    const int person = TheDesktop().Start(
        {"sh", "-c",
         "trap 'xdotool keyup l keyup ctrl; exit' TERM;"
         "xdotool key --delay 50 ctrl+k ctrl+k; while sleep 1; do xdotool key ctrl+l; done"});
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return *isNextHeard; }));
    TheDesktop().Stop(person);
    EXPECT_THAT(below.diary->keys, Not(Contains('K')));
}

// Nobody would see the question.
TEST(HotKeys, EscapeThatIsHeldDownAnswersNoQuestion) {
    const TestWindow mail(R"(<window id="closing" width="300" height="200"><edit name="text"/></window>)");
    const auto answer = std::make_shared<std::optional<int>>();
    Services().GetHotKeyService()->RegisterForWindow(
        "Esc", "closing", new FunctionKey([=](INativeWindow* window) {
            *answer = Services().GetDialogService()->MessageBox(window, L"Save it?", L"question",
                                                                ButtonsYesNoCancel, 0, 1, 0);
        }));
    TheDesktop().Activate(mail.Get());
    TheDesktop().RepeatKeys(true);
    // An earlier test may have left the key down.
    TheDesktop().Start({"sh", "-c",
                        "find='search --onlyvisible --name ^question$'; xdotool keyup Escape keydown Escape;"
                        "until xdotool $find; do sleep 0.1; done; xdotool sleep 2 keyup Escape;"
                        "while xdotool $find; do xdotool key Return sleep 1; done"});
    ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return answer->has_value(); }));
    TheDesktop().RepeatKeys(false);
    EXPECT_EQ(**answer, AnswerYes);
}

// It sends the mail in other programs. The letter took the place of the marked words.
TEST(Keys, ALetterWithAltIsNotTyped) {
    const TestWindow window(R"(<window width="300" height="200"><edit name="text"/></window>)");
    window["text"]->SetText(L"words");
    TheDesktop().Activate(window.Get());
    window["text"]->SetFocus();
    TheDesktop().Start({"xdotool", "key", "ctrl+a", "alt+s", "End", "1"});
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return window["text"]->GetText() == std::wstring(L"words1"); }));
}

// A reminder that keeps out of the mouse's way would come under it.
TEST(Pointer, IsWhereItWentOverOtherProgramsAfterAKeyHasActedForIt) {
    CMiniComPointerT<IPlatformWindowFeature> windows;
    ASSERT_TRUE(GetApplication()->QueryInterface("IPlatformWindowFeature", windows.ReceiveVoid()));
    const auto getX = [&] { return windows->GetPointerPosition().x; };
    const TestWindow window(
        R"(<window width="200" height="100"><button name="button" weight="1"/></window>)");
    window->MoveTo(100, 100);
    TheDesktop().Activate(window.Get());
    window["button"]->SetFocus();
    TheDesktop().Start({"xdotool", "mousemove", "700", "600"});
    ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return getX() == 700; })) << getX();
    TheDesktop().Start({"xdotool", "key", "Return"});
    ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return getX() < 300; })) << getX();
    TheDesktop().Start({"xdotool", "mousemove", "800", "600"});
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return getX() == 800; })) << getX();
}
