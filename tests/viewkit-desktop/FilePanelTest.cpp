/*
 * Drags a file out of an open file dialog with the real mouse and closes the dialog's owner while
 * the button is still down. The shell script and the test meet through the file "dragged": the
 * script touches it after its last move, and a task that keeps posting itself looks for it. The
 * window has gone properly when its diary holds exactly one "destroying".
 */
#include "platform/viewkit/Dialogs.h"
#include "tests/viewkit-desktop/Desktop.h"
#include "tests/viewkit/Helpers.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

using namespace ZQ::Testing;
using namespace ZQ::UI;

struct NoAnswer : CBaseMiniComImplT<NoAnswer, INativeFileDialogCallback> {
    void OnFileSelected(bool, IDllList*) override {}
};

TEST(FilePanel, GoesWithItsWindowWhileTheMouseDragsAFile) {
    const auto folder = std::filesystem::absolute("files"), dragged = std::filesystem::absolute("dragged");
    // A marker left by an earlier run would close the window before the drag had begun.
    std::filesystem::remove(dragged);
    std::filesystem::create_directory(folder);
    for (int i = 10; i < 50; ++i)
        std::ofstream(folder / (std::to_string(i) + ".txt")) << "words";

    const TestWindow window(R"(<window width="300" height="200"/>)");
    TheDesktop().Activate(window.Get());
    Services().GetDialogService()->OpenFile(window.Get(), new NoAnswer, L"", L"", folder.wstring().c_str(),
                                            L"", L"", true);
    // The press must not come before the panel has taken the foreground from the window.
    ASSERT_TRUE(WaitFor([&] { return !window->IsForeground(); }));
    // In the middle of the panel's list, wherever it stands.
    TheDesktop().Start({"sh", "-c",
                        "xdotool mousemove 500 400 mousedown 1; for i in $(seq 50); do"
                        " xdotool mousemove_relative 1 1; sleep 0.02; done; touch '" +
                            dragged.string() + "'"});
    // A drag holds what waits for it.
    const std::function<void()> closeOnceDragged = [&] {
        if (!std::filesystem::exists(dragged)) {
            Tasks().DelayPost(new FunctionTask(closeOnceDragged), 20);
            return;
        }
        // The script never releases the button, so this close falls within the drag. The release
        // comes after it, so that later tests don't start with a pressed button.
        window->Close(1);
        TheDesktop().Start({"xdotool", "mouseup", "1"});
    };
    closeOnceDragged();
    EXPECT_TRUE(WaitFor([&] { return std::ranges::count(window.diary->events, "destroying") == 1; }));
}
