#include "platform/viewkit/Window.h"
#include "tests/viewkit-desktop/Desktop.h"
#include "tests/viewkit/Helpers.h"

#include <gtest/gtest.h>

using namespace ZQ::Testing;
using namespace ZQ::UI;

// Behind it, nobody would know why the owner takes no click.
TEST(ModalWindow, IsNotCoveredByItsOwner) {
    const TestWindow owner(R"(<window width="600" height="400"/>)"),
        dialog(R"(<window width="300" height="200"><button name="ok" weight="1"/></window>)", false);
    owner->MoveTo(100, 100);
    TheDesktop().Activate(owner.Get());
    bool isPressed = false;
    dialog["ok"]->SetEvent(GuiEvent::Click, new FunctionEvent([&] { isPressed = true; }));
    dialog->ShowModal(owner.Get());
    ASSERT_TRUE(WaitFor([&] { return dialog->IsForeground(); }));
    // The mouse presses the owner's corner, and when the windows have settled the middle of both.
    const int mouse = TheDesktop().Start({"sh", "-c",
                                          "xdotool mousemove 120 480 click 1; sleep 1;"
                                          "while xdotool mousemove 400 300 click 1; do sleep 0.2; done"});
    EXPECT_TRUE(WaitFor([&] { return isPressed; }));
    TheDesktop().Stop(mouse);
}
