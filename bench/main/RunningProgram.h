#pragma once

#include "tests/mailwire/servers/Command.h"

#include <functional>
#include <memory>

class SampleHome;

// Throws when the condition doesn't come true.
void WaitUntil(const std::function<bool()>& condition, const char* what, int seconds = 30);

// The whole program on a screen of this process's own, used with real keys and a real mouse, and watched by
// its pixels. Places are those within the main window.
class RunningProgram {
public:
    explicit RunningProgram(const SampleHome& home);
    ~RunningProgram(); // quits it

    // Once for all runs, as the window comes to the same place in each, but anew for LongestWait.
    void FindWindow();
    static unsigned ColorAt(int x, int y); // 0xRRGGBB

    static void Click(int x, int y, int button = 1);
    static void Press(const std::vector<std::string>& keys);
    static void Type(const std::string& text);

    // The longest time, in milliseconds, in which the window answered nothing: during the action and these
    // seconds after it.
    static double LongestWait(const std::function<void()>& action, int seconds = 4);

    double GetMegabytes() const; // resident
    bool HasBrowserEngine() const;

private:
    std::string Read(const char* procFile) const;

    std::unique_ptr<Process> m_process;
};
