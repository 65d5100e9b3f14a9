#pragma once

#include "platform/viewkit/Window.h"

#include <string>
#include <vector>

// An X server with a window manager, for this program alone. Programs that are started later show there too.
class Desktop {
public:
    Desktop();
    ~Desktop();

    // Starts a program and gives its process id.
    int Start(const std::vector<std::string>& command);
    void Stop(int process);
    // Shows the window in front, as when a person picks it: a window manager may refuse that to a program.
    void Activate(ZQ::UI::INativeWindow* window);
    // Until it goes on, the window manager is as slow as on a busy machine.
    void HoldManager(bool hold) const;
    // Whether a key that is held down repeats itself.
    void RepeatKeys(bool on);

private:
    std::vector<int> m_processes;
    int m_manager = 0;
};

Desktop& TheDesktop();
