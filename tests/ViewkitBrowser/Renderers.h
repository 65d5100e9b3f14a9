/*
 * Finds the engine's page processes below the running test by reading /proc, as Linux has it.
 * OwnProcesses() maps every parent to its children and walks down from this process, and
 * OwnRenderers() sifts the result by command line and thread count.
 */
#pragma once

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>
#include <string>
#include <vector>

// Gives an empty string if the file cannot be opened, as when the process has just ended.
inline std::string ProcessFile(pid_t process, const std::string& name) {
    std::ostringstream text;
    text << std::ifstream("/proc/" + std::to_string(process) + "/" + name).rdbuf();
    return text.str();
}

// This process and all that descend from it.
inline std::vector<pid_t> OwnProcesses() {
    std::multimap<pid_t, pid_t> children;
    for (const auto& entry : std::filesystem::directory_iterator("/proc")) {
        // Names that are no numbers become 0, for which there is no status file, so they drop out
        // below.
        const pid_t process = std::atoi(entry.path().filename().c_str());
        const std::string status = ProcessFile(process, "status");
        if (const auto parent = status.find("\nPPid:"); parent != std::string::npos)
            children.emplace(std::atoi(status.c_str() + parent + 6), process);
    }
    std::vector<pid_t> found{getpid()};
    // Goes by index because the list grows, and may move in memory, during the loop.
    for (std::size_t i = 0; i < found.size(); ++i)
        for (auto [child, end] = children.equal_range(found[i]); child != end; ++child)
            found.push_back(child->second);
    return found;
}

// Those of them in which the browser engine runs pages. Its other processes have one thread.
inline std::vector<pid_t> OwnRenderers() {
    std::vector<pid_t> found = OwnProcesses();
    // The line break after the 1 keeps a process with 12 threads from counting as one with a
    // single thread.
    std::erase_if(found, [](pid_t process) {
        return ProcessFile(process, "cmdline").find("QtWebEngineProcess") == std::string::npos ||
               ProcessFile(process, "status").find("\nThreads:\t1\n") != std::string::npos;
    });
    return found;
}
