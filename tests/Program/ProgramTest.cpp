/*
 * Drives the started program from outside, as a desktop does: the fixture launches it, a status
 * bar script sends it clicks, and shell tools tell which windows show and what colour a pixel has.
 * Settings have to be written before Start(), as they are read from there on.
 */
#include "kernel/Extcore.h"
#include "tests/Postwerk/Packages.h"
#include "tests/Postwerk/TestAccounts.h"
#include "tests/viewkit-desktop/Desktop.h"
#include "tests/viewkit/SessionBus.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <csignal>

using TestAccounts::Folder;
using TestAccounts::WriteFile;
using ZQ::Testing::WaitFor;

namespace {

constexpr char kVisibleWindows[] = "xdotool search --onlyvisible --class Zorvan";

std::string Shell(const std::string& command) {
    std::string output;
    FILE* const pipe = popen(command.c_str(), "r");
    char part[4096];
    while (const std::size_t count = std::fread(part, 1, sizeof part, pipe))
        output.append(part, count);
    pclose(pipe);
    return output;
}

// The started program, with the status bar that its icon goes to.
class ProgramTest : public testing::Test {
protected:
    // Ends the program for a test that has not seen it end; SIGTERM has to suffice.
    ~ProgramTest() override {
        if (m_program) {
            kill(m_program, SIGTERM);
            EXPECT_TRUE(Ended());
        }
    }

    void Start() {
        m_program = TheDesktop().Start({ExtcoreNS::BundleResourceFolder() + "/../zorvan"});
        ASSERT_TRUE(WaitFor([this] { return IsShown(); }, 20000));
        m_statusBar.Hear(1);
    }
    // wmctrl lists one window a line with its title last, so a title that goes on after the name
    // doesn't match.
    bool IsShown() { return Shell("wmctrl -l").find(" Zorvan\n") != std::string::npos; }
    bool WaitUntilShown(bool shown) {
        return WaitFor([&] { return IsShown() == shown; });
    }
    // Clears m_program while reading it, so the destructor neither signals nor awaits a program
    // that a test has already seen end.
    bool Ended() { return TheDesktop().Ended(std::exchange(m_program, 0)); }

    SessionBus m_statusBar{"Program/status_bar.py"};

private:
    int m_program = 0;
};

TEST_F(ProgramTest, TheStatusBarHidesShowsAndEndsIt) {
    Start();
    m_statusBar.Tell("click");
    EXPECT_TRUE(WaitUntilShown(false));
    m_statusBar.Tell("click");
    EXPECT_TRUE(WaitUntilShown(true));
    Shell("xdotool mousemove 300 300");
    m_statusBar.Tell("menu"); // opens the panel at the pointer
    // xdotool prints one window id per line, so the main window and the panel make two.
    EXPECT_TRUE(WaitFor([] { return std::ranges::count(Shell(kVisibleWindows), '\n') == 2; }));
    Shell("xdotool mousemove 400 432 click 1"); // "Quit"
    EXPECT_TRUE(Ended());
}

TEST_F(ProgramTest, StartsWithTheLastSettings) {
    WriteFile(Folder("setting"), R"({"bHideWhenMin": false})");
    WriteFile(Folder("theme_user.json"), R"({"theme": "red"})");
    WritePackage(Folder("theme/red.fs"),
                 {{"theme.json", R"({"colors": [{"colorid": "panel", "color": "200,10,20"}]})"}});
    Start();
    EXPECT_TRUE(WaitFor([] {
        return Shell("import -window root -crop 1x1+500+700 txt:-").find("srgb(200,10,20)") !=
               std::string::npos;
    }));
    Shell(std::string(kVisibleWindows) + " windowminimize");
    EXPECT_TRUE(WaitUntilShown(false));
}

} // namespace
