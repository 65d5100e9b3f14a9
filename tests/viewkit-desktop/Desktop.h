#pragma once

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

private:
    std::vector<int> m_processes;
};

Desktop& TheDesktop();
