#pragma once

#include "platform/json11/ParseOrNull.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <map>
#include <string>

// What another program ("icalendar" or "vobject") finds in an iCalendar or vCard text, by the names of
// fields.py.
inline std::map<std::string, std::string> ReadWithPeer(const std::string& program, const std::string& text) {
    std::ofstream("peer.txt", std::ios::binary) << text;
    const char* data = std::getenv("TEST_DATA");
    const std::string command =
        std::string("'") + (data ? data : "tests/data") + "/cards/fields.py' " + program + " peer.txt";
    FILE* pipe = popen(command.c_str(), "r");
    std::string output;
    char part[4096];
    while (const std::size_t count = std::fread(part, 1, sizeof part, pipe))
        output.append(part, count);
    EXPECT_EQ(pclose(pipe), 0) << command;

    const auto found = json11::ParseOrNull(output);
    std::map<std::string, std::string> fields;
    for (const auto& [name, value] : found.object_items())
        fields[name] = value.string_value();
    return fields;
}
