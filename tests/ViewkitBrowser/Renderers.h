#pragma once

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

// This process and all that descend from it.
inline std::vector<pid_t> OwnProcesses() {
    std::vector<pid_t> found{getpid()};
    for (std::size_t i = 0; i < found.size(); ++i) {
        std::error_code gone;
        for (const auto& thread :
             std::filesystem::directory_iterator("/proc/" + std::to_string(found[i]) + "/task", gone)) {
            std::ifstream children(thread.path() / "children");
            found.insert(found.end(), std::istream_iterator<pid_t>(children), {});
        }
    }
    return found;
}

// Those of them in which the browser engine runs pages.
inline std::vector<pid_t> OwnRenderers() {
    std::vector<pid_t> found = OwnProcesses();
    std::erase_if(found, [](pid_t process) {
        std::ifstream file("/proc/" + std::to_string(process) + "/cmdline");
        return std::string(std::istreambuf_iterator<char>(file), {}).find("--type=renderer") ==
               std::string::npos;
    });
    return found;
}
