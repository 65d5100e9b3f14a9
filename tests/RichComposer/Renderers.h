#pragma once

#include <csignal>
#include <filesystem>
#include <fstream>
#include <unistd.h>

// Ends the processes in which this program's pages live, as a crash would. Answers how many there were.
inline int EndRenderers(int parent = getpid()) {
    namespace fs = std::filesystem;
    int ended = 0;
    std::error_code gone;
    for (const auto& process : fs::directory_iterator("/proc", gone)) {
        std::string status, command;
        std::getline(std::ifstream(process.path() / "stat"), status);
        const auto behindName = status.rfind(") ");
        if (behindName == status.npos || std::atoi(status.c_str() + behindName + 4) != parent)
            continue;
        const int id = std::atoi(status.c_str());
        std::getline(std::ifstream(process.path() / "cmdline"), command);
        ended += command.find("--type=renderer") != command.npos ? kill(id, SIGKILL) == 0 : EndRenderers(id);
    }
    return ended;
}
