/*
 * Runs a notification server on a private session bus and talks to it through a pipe for commands
 * and a file for its output. The constructor waits for the first line, the bus address, and puts
 * it into the environment, so it must run before the program connects.
 */
#pragma once

#include "platform/viewkit/Testing.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>
#include <vector>

// A desktop with a session bus of its own.
class NotificationDesktop {
public:
    NotificationDesktop() {
        std::remove(kSeen);
        const std::string folder = std::string(std::getenv("TEST_DATA")) + "/../viewkit/";
        m_server = popen(
            ("dbus-run-session -- /usr/bin/python3 " + folder + "notification_server.py > " + kSeen).c_str(),
            "w");
        if (ZQ::Testing::WaitFor([] { return !Lines().empty(); }))
            setenv("DBUS_SESSION_BUS_ADDRESS", Lines().front().c_str(), 1);
    }
    ~NotificationDesktop() { pclose(m_server); }

    void Click(int number) {
        std::fprintf(m_server, "click %d\n", number);
        std::fflush(m_server);
    }
    // What was shown, when there is as much as expected.
    std::vector<std::string> Shown(std::size_t count) {
        // The address line comes first, so there must be more lines than notifications.
        EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return Lines().size() > count; }));
        const auto lines = Lines();
        return {lines.begin() + std::min<std::ptrdiff_t>(lines.size(), 1), lines.end()};
    }

private:
    static std::vector<std::string> Lines() {
        std::vector<std::string> lines;
        std::ifstream file(kSeen);
        // Reaching the end of the file means the line has no newline yet, so a half-written one is
        // left out.
        for (std::string line; std::getline(file, line) && !file.eof();)
            lines.push_back(line);
        return lines;
    }

    static constexpr const char* kSeen = "notifications.txt";
    std::FILE* m_server;
};
