#pragma once

#include "platform/viewkit/Testing.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <stdexcept>
#include <string>
#include <vector>

// A session bus of this program's own, with a part of the desktop on it that a Python script plays. The
// script writes the address of the bus first.
class SessionBus {
public:
    // The script's path below "tests".
    explicit SessionBus(const std::string& script) {
        std::remove(kHeard);
        const std::string path = std::string(std::getenv("TEST_DATA")) + "/../" + script;
        m_script = popen(("dbus-run-session -- /usr/bin/python3 " + path + " > " + kHeard).c_str(), "w");
        if (!ZQ::Testing::WaitFor([] { return !Lines().empty(); }))
            throw std::runtime_error("no session bus");
        setenv("DBUS_SESSION_BUS_ADDRESS", Lines().front().c_str(), 1);
    }
    ~SessionBus() { pclose(m_script); }

    void Tell(const std::string& line) {
        std::fprintf(m_script, "%s\n", line.c_str());
        std::fflush(m_script);
    }
    // What the script has written, once there are as many lines.
    std::vector<std::string> Hear(std::size_t count) {
        EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return Lines().size() > count; }));
        const auto lines = Lines();
        return {lines.begin() + std::min<std::ptrdiff_t>(lines.size(), 1), lines.end()};
    }

private:
    static std::vector<std::string> Lines() {
        std::vector<std::string> lines;
        std::ifstream file(kHeard);
        for (std::string line; std::getline(file, line) && !file.eof();)
            lines.push_back(line);
        return lines;
    }

    static constexpr const char* kHeard = "session_bus.txt";
    std::FILE* m_script;
};
