/*
 * Starts the program under test on a virtual X server and drives it from outside, with input sent
 * by xdotool and pixels, window messages and /proc read back. The first use of the display brings
 * up the server and then the window manager, and puts the display's name into the environment that
 * later processes inherit. FindWindow must run before clicks, colours or waits are asked for,
 * since it sets the window and corner that all runs share. Clicks and colours add that corner to
 * places given within the window.
 */
#include "bench/main/RunningProgram.h"

#include "bench/support/Stopwatch.h"
#include "tests/sample/SampleHome.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <algorithm>
#include <chrono>
#include <fcntl.h>
#include <fstream>
#include <future>
#include <optional>
#include <sstream>
#include <stdexcept>
#include <thread>
#include <unistd.h>

namespace {

Window s_window = 0;
int s_left = 0, s_top = 0; // of the window

// An X server with a window manager, for this process and those that it starts.
class OwnScreen {
public:
    OwnScreen() {
        int ends[2];
        // The server's output goes into this pipe, through which it tells the display number that
        // it has chosen.
        if (pipe(ends) != 0)
            throw std::runtime_error("no pipe");
        // It complains of each display that is taken, which must not pass for its number.
        m_server.emplace(
            std::vector<std::string>{"sh", "-c", "exec Xvfb -displayfd 1 -screen 0 1400x900x24 2>/dev/null"},
            -1, ends[1]);
        // With this end still open here, the read below would never see the end of the pipe if the
        // server died, and would hang.
        close(ends[1]);
        std::string name = ":"; // the server writes its number once it is ready
        for (char c; read(ends[0], &c, 1) == 1 && c != '\n';)
            name += c;
        close(ends[0]);
        // XOpenDisplay(nullptr) takes the name from DISPLAY, so this must come first. With no
        // number read, the name is a bare ":" and opening fails.
        setenv("DISPLAY", name.c_str(), 1);
        setenv("QT_QPA_PLATFORM", "xcb", 1);
        display = XOpenDisplay(nullptr);
        if (!display)
            throw std::runtime_error("Xvfb does not start");
        m_manager.emplace(std::vector<std::string>{"openbox"});
        // A window manager owns the selection WM_S0 once it manages screen 0. Windows opened
        // earlier might not be placed by it.
        WaitUntil(
            [this] { return XGetSelectionOwner(display, XInternAtom(display, "WM_S0", False)) != None; },
            "the window manager");
    }

    Display* display = nullptr;

private:
    std::optional<Process> m_server, m_manager;
};

Display* TheDisplay() {
    // Made at the first call and kept until the process ends. If the constructor throws, the next
    // call tries again.
    static const OwnScreen screen;
    return screen.display;
}

} // namespace

void WaitUntil(const std::function<bool()>& condition, const char* what, int seconds) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
    // The condition is tested at least once, and the time is looked at only after it has failed,
    // so a slow condition can overrun the limit.
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end)
            throw std::runtime_error(std::string("waited in vain for ") + what);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

RunningProgram::RunningProgram(const SampleHome& home) {
    static const int nowhere = open("/dev/null", O_WRONLY);
    // Called for its effect: DISPLAY must be set before the process starts and inherits it.
    TheDisplay();
    home.Enter();
    m_process = std::make_unique<Process>(std::vector{home.GetProgram()}, -1, nowhere);
}

RunningProgram::~RunningProgram() = default;

void RunningProgram::FindWindow() {
    // The command blocks until a visible window of exactly this name exists. It prints the id in
    // decimal, and stoul stops at the line's end.
    s_window = std::stoul(RunCommand({"xdotool", "search", "--sync", "--onlyvisible", "--name", "^Zorvan$"}));
    std::this_thread::sleep_for(std::chrono::seconds(1)); // until the window manager has placed it
    Window child = 0;
    XTranslateCoordinates(TheDisplay(), s_window, DefaultRootWindow(TheDisplay()), 0, 0, &s_left, &s_top,
                          &child);
}

unsigned RunningProgram::ColorAt(int x, int y) {
    // Read from the root window, so it gives what the screen shows there, even if another window
    // lies on top.
    XImage* const image = XGetImage(TheDisplay(), DefaultRootWindow(TheDisplay()), s_left + x, s_top + y, 1,
                                    1, AllPlanes, ZPixmap);
    const unsigned color = XGetPixel(image, 0, 0) & 0xFFFFFF;
    XDestroyImage(image);
    return color;
}

void RunningProgram::Click(int x, int y, int button) {
    RunCommand({"xdotool", "mousemove", std::to_string(s_left + x), std::to_string(s_top + y), "mousedown",
                std::to_string(button), "mouseup", std::to_string(button)});
}

void RunningProgram::Press(const std::vector<std::string>& keys) {
    std::vector<std::string> command{"xdotool", "key"};
    command.insert(command.end(), keys.begin(), keys.end());
    RunCommand(command);
}

void RunningProgram::Type(const std::string& text) {
    RunCommand({"xdotool", "type", text});
}

std::string RunningProgram::Read(const char* procFile) const {
    std::ostringstream content;
    content << std::ifstream("/proc/" + std::to_string(m_process->GetId()) + "/" + procFile).rdbuf();
    return content.str();
}

// As a window manager asks whether a program still lives. The window's own thread answers.
double RunningProgram::LongestWait(const std::function<void()>& action, int seconds) {
    Display* const display = TheDisplay();
    const Window root = DefaultRootWindow(display);
    const auto ping = long(XInternAtom(display, "_NET_WM_PING", False));
    // A client answers a ping by sending the same message to the root window, where only those who
    // selected these events get it.
    XSelectInput(display, root, StructureNotifyMask | SubstructureNotifyMask);
    // The action needs a thread of its own, as this one goes on asking meanwhile.
    auto acting = std::async(std::launch::async, action);
    const auto isActing = [&] {
        return acting.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
    };

    double longest = 0;
    auto end = Clock::now();
    for (long number = 1; isActing() || Clock::now() < end; ++number) {
        // The end moves along while the action runs: with an action of 2 s and 4 seconds after it,
        // the asking goes on for about 6 s.
        if (isActing())
            end = Clock::now() + std::chrono::seconds(seconds);
        XEvent question{};
        question.xclient.type = ClientMessage;
        question.xclient.window = s_window;
        question.xclient.message_type = XInternAtom(display, "WM_PROTOCOLS", False);
        question.xclient.format = 32;
        question.xclient.data.l[0] = ping;
        // Goes where a timestamp is expected and comes back unchanged, so that an answer is
        // matched to its own question.
        question.xclient.data.l[1] = number;
        question.xclient.data.l[2] = long(s_window);
        const auto start = Clock::now();
        // With no event mask, the message goes to the client that created the window.
        XSendEvent(display, s_window, False, NoEventMask, &question);
        XFlush(display);
        WaitUntil(
            [&] {
                XEvent answer;
                return XCheckTypedWindowEvent(display, root, ClientMessage, &answer) &&
                       answer.xclient.data.l[0] == ping && answer.xclient.data.l[1] == number;
            },
            "the window's answer", 60);
        longest = std::max(longest, MillisecondsSince(start));
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    // Throws here what the action threw.
    acting.get();
    return longest;
}

double RunningProgram::GetMegabytes() const {
    const std::string status = Read("status");
    // The line gives kilobytes: "VmRSS: 204800 kB" becomes 200.
    return std::stod(status.substr(status.find("VmRSS:") + 6)) / 1024;
}

bool RunningProgram::HasBrowserEngine() const {
    // The maps name each library file loaded into this one process; its children are not looked
    // at.
    return Read("maps").find("WebEngine") != std::string::npos;
}
