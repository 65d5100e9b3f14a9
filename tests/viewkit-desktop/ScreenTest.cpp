/*
 * Checks that windows too large for the screen, or grown while open, stay within the main screen's
 * work area. The fixture reads that area once for each test, and ExpectInSight compares a window's
 * rectangle with it, leaving room for the frame.
 */
#include "tests/viewkit-desktop/Desktop.h"
#include "tests/viewkit/Helpers.h"

#include <gtest/gtest.h>

namespace {

class Screen : public testing::Test {
protected:
    Screen() {
        CMiniComPointerT<ZQ::Services::INativeScreen> screen;
        Services().GetScreenService()->GetMainScreen(screen.Receive());
        room = screen->GetWorkArea();
    }

    // With its frame.
    void ExpectInSight(const ZQ::Types::ZQRect& rect) const {
        // The rectangle is taken without the frame, so the frame's share is added. In an area from
        // 0 to 700, the window must start at 20 or below and end by 695.
        constexpr int kTitleBar = 20, kBorder = 5;
        EXPECT_GE(rect.x, room.x);
        EXPECT_GE(rect.y, room.y + kTitleBar);
        EXPECT_LE(rect.x + rect.width, room.x + room.width);
        EXPECT_LE(rect.y + rect.height, room.y + room.height - kBorder);
    }

    ZQ::Types::ZQRect room;
};

TEST_F(Screen, AWindowThatIsTooLargeOpensWithItsTitleBarInSight) {
    const TestWindow window(R"(<window width="5000" height="4000" min="4500,3500"/>)", false);
    TheDesktop().Activate(window.Get());
    ExpectInSight(window->GetRect());
    // Fitting in alone would also be met by a tiny window, so it must still use over eight tenths
    // of the height.
    EXPECT_GT(window->GetRect().height, room.height * 8 / 10);
}

TEST_F(Screen, AWindowThatGrowsStaysInSight) {
    const TestWindow window(R"(<window width="300" height="200"/>)", false);
    TheDesktop().Activate(window.Get());
    auto rect = window->GetRect();
    rect.height = room.height - 100;
    window->SetRect(rect);
    ExpectInSight(window->GetRect());
    EXPECT_EQ(window->GetRect().height, rect.height);
}

} // namespace
