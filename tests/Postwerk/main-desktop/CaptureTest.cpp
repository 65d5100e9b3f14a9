/*
 * Drives the screen capture component on a real desktop, first with a scripted portal that answers
 * and then with one that refuses, so that a rectangle has to be dragged. The fixture keeps what
 * the component's callback hears, in order, in one list. Start clears that list and tells the
 * portal what to do with the next request, and ExpectEnd then waits for the outcome, so the two go
 * in pairs. The last test uses the action that writes a temporary file and never touches the list.
 */
#include "DllUIWrapper/wrapper/ImageProcessor.h"
#include "Postwerk/desktop/capture/ScreenCaptureAction.h"
#include "kernel/Extcore.h"
#include "tests/Postwerk/main-desktop/Hand.h"
#include "tests/viewkit-desktop/Desktop.h"
#include "tests/viewkit/Helpers.h"
#include "tests/viewkit/SessionBus.h"

#include <gmock/gmock.h>

#include <filesystem>

using namespace Varnu;
using namespace ZQ::Testing;
using ZQ::Services::INativeImage;

namespace {

// Before the toolkit starts, which meets the bus only once.
SessionBus s_portal("Postwerk/main-desktop/portal.py");

// Lets go of the component at once, as its callers may.
class Capture : public testing::Test {
protected:
    void Start(const std::string& portalDoes) {
        struct Callback : CBaseMiniComImplT<Callback, IScreenCaptureCallback> {
            explicit Callback(Capture& test) : test(test) {}
            ~Callback() override { test.told.push_back("released"); }
            void OnGetImage(INativeImage* given) override {
                test.image = given, test.told.push_back("image");
            }
            void OnCancel() override { test.told.push_back("cancel"); }
            Capture& test;
        };
        told.clear();
        s_portal.Tell(portalDoes);
        const auto component = ExtcoreNS::CreateComponent<IScreenCaptureLib>(kScreenCaptureId);
        component->SetCallback(new Callback(*this));
        component->StartCapture();
        // StartCapture has to return before anything is reported: neither an outcome nor the
        // callback's release may come from inside the call.
        EXPECT_THAT(told, testing::IsEmpty());
    }

    void ExpectEnd(const std::string& outcome) {
        // The second entry is written by the callback's destructor, so a callback that is never
        // released fails here just like one that is never called.
        WaitFor([this] { return told.size() >= 2; });
        EXPECT_THAT(told, testing::ElementsAre(outcome, "released"));
    }

    // Until the still picture covers the pointer's window.
    static void WaitForPicker(const std::string& before) {
        ASSERT_TRUE(WaitFor([&] { return UnderPointer() != before; }));
    }
    // The tool prints the window under the pointer next to the position, so while the mouse rests
    // the text changes only when another window comes beneath it.
    static std::string UnderPointer() { return RunCommand({"xdotool", "getmouselocation"}); }

    static std::string SavedPicture() {
        const TestWindow window(R"(<window width="120" height="70"/>)");
        const std::string file = std::filesystem::absolute("a shot.png");
        EXPECT_TRUE(SavePicture(window.Get(), file));
        return file;
    }

    std::vector<std::string> told;
    CImageProcessor::Image image;
};

TEST_F(Capture, ThePortalIsAnsweredOnceWhateverBecomesOfIt) {
    Start("picture " + SavedPicture());
    ExpectEnd("image");
    EXPECT_EQ(std::pair(image->GetWidth(), image->GetHeight()), std::pair(120, 70));
    // Whatever goes wrong after the request, the caller hears one cancel and is then let go.
    for (const char* failure : {"cancel", "picture /nowhere.png", "vanish"}) {
        Start(failure);
        ExpectEnd("cancel");
    }
    s_portal.Hear(1); // or the next test would ask nobody
}

TEST_F(Capture, WithoutAPortalARectangleIsDragged) {
    const TestWindow window(R"(<window width="200" height="100" dir="row" style="paper">
        <panel weight="1"/><panel weight="1" style="toast"/></window>)");
    window->MoveTo(100, 100);
    TheDesktop().Activate(window.Get());
    const auto on = window->GetRect();
    const auto at = [&](int x, int y) {
        return std::vector{std::to_string(on.x + x), std::to_string(on.y + y)};
    };
    // Dragged up and to the left, from (130, 70) to (90, 50), this gives 40 by 20 pixels whose top
    // left corner is where the drag ends. The panels meet at x = 100, so each row has 10 pixels of
    // the left one and 30 of the right.
    const auto from = at(130, 70), to = at(90, 50);
    Hand({"mousemove", from[0], from[1]});
    const std::string before = UnderPointer();

    Start("refuse");
    WaitForPicker(before);
    Hand({"key", "Escape"});
    ExpectEnd("cancel");

    // The screen shows the window again only when that has been drawn anew.
    const auto onScreen = [&] {
        return RunCommand(
            {"import", "-window", "root", "-crop", "40x20+" + to[0] + "+" + to[1], "-depth", "8", "rgb:-"});
    };
    // Three bytes a pixel: the left panel's 10 pixels at the start of the first row.
    const std::string white(10 * 3, '\xff');
    ASSERT_TRUE(WaitFor([&] { return onScreen().starts_with(white) && UnderPointer() == before; }));
    const std::string expected = onScreen();
    Start("refuse");
    WaitForPicker(before);
    // The plain click before the drag must not end the capture, or the picture would not be the
    // dragged rectangle.
    Hand({"click", "1", "mousedown", "1", "mousemove", to[0], to[1], "mouseup", "1"});
    ExpectEnd("image");
    std::vector<unsigned char> png;
    ASSERT_TRUE(CImageProcessor::ConvertToPng(image.Get(), png));
    EXPECT_EQ(RunCommand({"convert", "png:-", "-depth", "8", "rgb:-"}, {png.begin(), png.end()}), expected);
    // Bytes 30 to 59 are pixels 10 to 19 of the first row, in the right panel. Were they white
    // too, a rectangle that is some pixels off could pass for the right one.
    EXPECT_NE(expected.substr(30, 30), white);
}

TEST_F(Capture, AsAFileIsNamedAfterItsContent) {
    s_portal.Tell("picture " + SavedPicture());
    setenv("TMPDIR", std::filesystem::current_path().c_str(), 1); // another run makes a file of that name
    std::filesystem::path file;
    ThirdP::IScreenCaptureAction::StartCaptureAsTmpFile(nullptr,
                                                        [&](const std::wstring& path) { file = path; });
    ASSERT_TRUE(WaitFor([&] { return !file.empty(); }));
    // The first 32 characters that md5sum prints are the digest.
    EXPECT_EQ(file.filename(), RunCommand({"md5sum", file}).substr(0, 32) + ".png");
    EXPECT_EQ(RunCommand({"identify", "-format", "%m %w", file}), "PNG 120");
    unsetenv("TMPDIR");
}

} // namespace
