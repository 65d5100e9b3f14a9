#include "platform/viewkit/Dialogs.h"
#include "tests/viewkit-desktop/Desktop.h"
#include "tests/viewkit/Helpers.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

using namespace ZQ::Testing;
using namespace ZQ::UI;

namespace {

// Windows that close while the mouse is pressed. Another one lies below them.
class ClosingTest : public testing::Test {
protected:
    ClosingTest() {
        std::filesystem::remove(done);
        below->MoveTo(100, 100);
        TheDesktop().Activate(below.Get());
    }
    // Tells by a file when all that is on its way.
    void Mouse(const std::string& actions) {
        TheDesktop().Start({"sh", "-c", actions + " && touch '" + done.string() + "'"});
    }
    static bool IsGone(const TestWindow& window) {
        return std::ranges::count(window.diary->events, "destroying") == 1;
    }
    void ExpectToGoOn() {
        bool isPressed = false;
        below["corner"]->SetEvent(GuiEvent::Click, new FunctionEvent([&] { isPressed = true; }));
        // The window manager may still show the frame of a window that is gone, which would take the click.
        below["corner"]->SetEvent(GuiEvent::MouseEntered, new FunctionEvent([] {
                                      TheDesktop().Start({"xdotool", "click", "1"});
                                  }));
        TheDesktop().Start({"xdotool", "mouseup", "1", "mousemove", "650", "550"});
        EXPECT_TRUE(WaitFor([&] { return isPressed; }));
        below->Close(1);
    }

    const std::filesystem::path done = std::filesystem::absolute("done");
    const TestWindow below{R"(<window width="600" height="500"><panel weight="1"/>
        <panel dir="row"><panel weight="1"/><button name="corner" width="100" height="100"/></panel></window>)"};
};

struct NoAnswer : CBaseMiniComImplT<NoAnswer, INativeFileDialogCallback> {
    void OnFileSelected(bool, IDllList*) override {}
};

} // namespace

TEST_F(ClosingTest, ADoubleClickClosesAWindowOnce) {
    const TestWindow window(R"(<window width="300" height="200"><button name="ok" weight="1"/></window>)");
    window->MoveTo(100, 100);
    TheDesktop().Activate(window.Get());
    window["ok"]->SetEvent(GuiEvent::Click, new FunctionEvent([&] {
                               while (!std::filesystem::exists(done))
                                   std::this_thread::sleep_for(std::chrono::milliseconds(10));
                               window->Close(1);
                               WaitFor([] { return false; }, 300); // as when a question follows
                           }));
    Mouse("xdotool mousemove 250 200 click 1 mousedown 1");
    EXPECT_TRUE(WaitFor([&] { return IsGone(window); }));
    TestWindow(R"(<window width="300" height="200"/>)")->Close(1); // which would look for what was pressed
    ExpectToGoOn();
}

TEST_F(ClosingTest, AFilePanelGoesWithItsWindowWhileTheMouseDragsAFile) {
    const auto folder = std::filesystem::absolute("files");
    std::filesystem::create_directory(folder);
    for (int i = 10; i < 50; ++i)
        std::ofstream(folder / (std::to_string(i) + ".txt")) << "words";
    const TestWindow window(R"(<window width="300" height="200"/>)");
    TheDesktop().Activate(window.Get());
    Services().GetDialogService()->OpenFile(window.Get(), new NoAnswer, L"", L"", folder.wstring().c_str(),
                                            L"", L"", true);
    ASSERT_TRUE(WaitFor([&] { return !window->IsForeground(); }));
    // In the middle of the panel's list, wherever it stands.
    Mouse("xdotool mousemove 500 400 mousedown 1;"
          "for i in $(seq 50); do xdotool mousemove_relative 1 1; sleep 0.02; done");
    // A drag holds what waits for it.
    const std::function<void()> closeOnceDragged = [&] {
        if (!std::filesystem::exists(done)) {
            Tasks().DelayPost(new FunctionTask(closeOnceDragged), 20);
            return;
        }
        window->Close(1);
        TheDesktop().Start({"xdotool", "mouseup", "1"});
    };
    closeOnceDragged();
    EXPECT_TRUE(WaitFor([&] { return IsGone(window); }));
    ExpectToGoOn();
}
