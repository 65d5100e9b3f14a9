#include "tests/viewkit-desktop/Desktop.h"
#include "tests/viewkit/Helpers.h"

#include <gtest/gtest.h>

TEST(Screen, AWindowThatIsTooLargeOpensWithItsTitleBarInSight) {
    constexpr int kTitleBar = 20;
    const TestWindow window(R"(<window width="5000" height="4000" min="4500,3500"/>)", false);
    TheDesktop().Activate(window.Get());
    CMiniComPointerT<ZQ::Services::INativeScreen> screen;
    ASSERT_TRUE(Services().GetScreenService()->GetMainScreen(screen.Receive()));
    const auto room = screen->GetWorkArea(), rect = window->GetRect();
    EXPECT_GE(rect.x, room.x);
    EXPECT_GE(rect.y, room.y + kTitleBar);
    EXPECT_LE(rect.x + rect.width, room.x + room.width);
    EXPECT_LE(rect.y + rect.height, room.y + room.height);
    EXPECT_GT(rect.height, room.height * 8 / 10);
}
