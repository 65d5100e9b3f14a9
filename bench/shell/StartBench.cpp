/*
 * Measures how long a program takes to show its window and how long it takes to end, for the
 * bundled program and for an empty browser view as the yardstick. Each iteration does the whole
 * round of start, rest, quit and wait for the bare screen, and reports just one of the two times.
 * The only sign of a window is one pixel of the root window, so the screen must be black in the
 * middle before a round begins.
 */
#include "bench/support/Stopwatch.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <stdexcept>
#include <string>
#include <thread>

// From the start of a program to its drawn window, and from Ctrl+Q to its end. Run it on a screen of its own
// with a window manager: xvfb-run -s "-screen 0 1400x900x24" sh -c "openbox &
// build/release/bundle/bench/shell_bench"
namespace {

// The vector is taken by value because argv wants pointers to writable characters, which here
// point into this copy.
pid_t Start(std::vector<std::string> command) {
    std::vector<char*> arguments;
    for (std::string& part : command)
        arguments.push_back(part.data());
    // The list of arguments has to end with a null pointer.
    arguments.push_back(nullptr);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    for (const int stream : {STDOUT_FILENO, STDERR_FILENO})
        posix_spawn_file_actions_addopen(&actions, stream, "/dev/null", O_WRONLY, 0);
    pid_t process = 0;
    // The result is an error number, not -1, and the program is looked up in PATH unless its name
    // has a slash.
    if (posix_spawnp(&process, arguments[0], &actions, nullptr, arguments.data(), environ) != 0)
        throw std::runtime_error("can't start " + command[0]);
    posix_spawn_file_actions_destroy(&actions);
    return process;
}

// A window covers the middle of the screen, which is black without one.
bool IsDrawn(Display* display) {
    const int screen = DefaultScreen(display);
    XImage* const image = XGetImage(display, DefaultRootWindow(display), DisplayWidth(display, screen) / 2,
                                    DisplayHeight(display, screen) / 2, 1, 1, AllPlanes, ZPixmap);
    // The mask keeps the three colour bytes and drops the one above them, so whatever colour isn't
    // black counts as drawn.
    const bool drawn = XGetPixel(image, 0, 0) & 0xFFFFFF;
    XDestroyImage(image);
    return drawn;
}

void WaitUntilDrawn(Display* display, bool drawn) {
    const auto end = Clock::now() + std::chrono::seconds(20);
    while (IsDrawn(display) != drawn) {
        if (Clock::now() > end)
            throw std::runtime_error("the window doesn't come or go");
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

// The key goes to whichever window has the focus. Both processes are waited for, so none stays
// behind as a zombie, and the run of xdotool is part of the measured time.
void Quit(pid_t process) {
    waitpid(Start({"xdotool", "key", "ctrl+q"}), nullptr, 0);
    waitpid(process, nullptr, 0);
}

std::string Bundle() {
    // From bundle/bench/shell_bench the first parent is bundle/bench and the second is bundle.
    return std::filesystem::canonical("/proc/self/exe").parent_path().parent_path();
}

void StartAndQuit(benchmark::State& state, const char* program, bool measureStart) {
    Display* const display = XOpenDisplay(nullptr);
    if (!display)
        return state.SkipWithError("there is no display");
    for (auto _ : state) {
        pid_t process = 0;
        const double start = Seconds([&] {
            process = Start({Bundle() + program});
            WaitUntilDrawn(display, true);
        });
        std::this_thread::sleep_for(std::chrono::seconds(1)); // until it has become quiet
        const double quit = Seconds([&] { Quit(process); });
        state.SetIterationTime(measureStart ? start : quit);
        // Without this wait the next round could take the old window for its own and measure a
        // start of almost nothing.
        WaitUntilDrawn(display, false);
    }
    XCloseDisplay(display);
}

#define MEASURE(name, ...)                                                                                   \
    BENCHMARK_CAPTURE(StartAndQuit, name, __VA_ARGS__)                                                       \
        ->UseManualTime()                                                                                    \
        ->Iterations(10)                                                                                     \
        ->Unit(benchmark::kMillisecond)
MEASURE(Start, "/zorvan", true);
MEASURE(StartOfEmptyBrowser, "/bench/empty_browser_program", true);
MEASURE(Quit, "/zorvan", false);
MEASURE(QuitOfEmptyBrowser, "/bench/empty_browser_program", false);

} // namespace
