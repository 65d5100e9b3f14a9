#include "tests/viewkit-desktop/Desktop.h"
#include "tests/viewkit/Helpers.h"

#include <gtest/gtest.h>

using namespace ZQ::Testing;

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
        TheDesktop().Start({"sh", "-c",
                            "until xdotool search --sync --onlyvisible --name '^notice$'; do :; done;"
                            "sleep 0.3; xdotool type words; sleep 0.3;"
                            "xdotool mousemove 350 300 click 1"});
        EXPECT_TRUE(WaitFor([&] { return clicks == time; }, 20'000)) << "it is covered";
        EXPECT_EQ(letter["text"]->GetText(), typed += L"words");
    }
}
