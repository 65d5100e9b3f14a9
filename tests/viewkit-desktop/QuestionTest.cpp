#include "platform/viewkit/Dialogs.h"
#include "platform/viewkit/Window.h"
#include "tests/viewkit-desktop/Desktop.h"
#include "tests/viewkit/Helpers.h"

#include <gtest/gtest.h>

using namespace ZQ::UI;

namespace {

// A window that fills the screen and stays on top, as a reminder may lie anywhere.
constexpr const char* kReminder = R"(<window width="900" height="700"/>)";

void ShowOnTop(INativeWindow* window) {
    window->SetTitle(L"reminder");
    window->SetTopMost(true);
    window->Show();
}

// Asks, and presses the mouse on the button in the box's corner once both windows are there. False when the
// question doesn't hear of it. The owner is in front.
bool IsAnsweredByMouse(INativeWindow* owner) {
    const int mouse = TheDesktop().Start(
        {"sh", "-c",
         "find() { until xdotool search --sync --onlyvisible --name \"^$1$\"; do :; done; };"
         "find reminder; box=$(find question | tail -1);"
         "eval $(xdotool getwindowgeometry --shell $box);"
         "while xdotool mousemove --window $box $((WIDTH - 45)) $((HEIGHT - 35)) click 1; "
         "do sleep 0.1; done"});
    bool isAnswered = true;
    void* const limit = Tasks().DelayPost(new FunctionTask([&] {
                                              isAnswered = false;
                                              owner->Close(1);
                                          }),
                                          60'000);
    Services().GetDialogService()->MessageBox(owner, L"Delete it?", L"question", ButtonsOKCancel, 0, 2, 0);
    Tasks().Cancel(limit);
    TheDesktop().Stop(mouse);
    return isAnswered;
}

} // namespace

TEST(Question, IsNotCoveredByAWindowThatStaysOnTop) {
    const TestWindow owner(R"(<window width="300" height="200"/>)"), reminder(kReminder, false);
    ShowOnTop(reminder.Get());
    TheDesktop().Activate(owner.Get());
    EXPECT_TRUE(IsAnsweredByMouse(owner.Get()));
}

TEST(Question, IsNotCoveredByAWindowThatComesLater) {
    const TestWindow owner(R"(<window width="300" height="200"/>)"), reminder(kReminder, false);
    TheDesktop().Activate(owner.Get());
    Tasks().DelayPost(new FunctionTask([&] { ShowOnTop(reminder.Get()); }), 500);
    EXPECT_TRUE(IsAnsweredByMouse(owner.Get()));
}

// As at quitting, where one window after another asks whether its text shall be saved.
TEST(Question, LiesOnTheWindowThatWasJustRaised) {
    const char* const layout = R"(<window width="300" height="200"/>)";
    const std::pair<int, std::function<void(INativeWindow&)>> ways[] = {
        {ShowNormal, &INativeWindow::Show},
        {ShowMinimized, [](INativeWindow& window) { window.SetShowState(ShowNormal); }},
    };
    for (const auto& [before, raise] : ways) {
        const TestWindow raised(layout), other(layout);
        TheDesktop().Activate(raised.Get()); // or the window manager's news of it may come later than this
        raised->SetShowState(before);
        TheDesktop().Activate(other.Get());
        ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return raised->GetShowState() == before; }));
        bool isOnRaised = true;
        Tasks().DelayPost(new FunctionTask([&] { raised->Close(1); }), 500); // and its question with it
        void* const limit = Tasks().DelayPost(new FunctionTask([&] {
                                                  isOnRaised = false;
                                                  other->Close(1);
                                              }),
                                              10'000);
        raise(*raised.Get());
        Services().GetDialogService()->MessageBox(nullptr, L"Save it?", L"question", ButtonsYesNoCancel, 0, 2,
                                                  0);
        Tasks().Cancel(limit);
        EXPECT_TRUE(isOnRaised) << before;
    }
}
