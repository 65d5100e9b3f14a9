#pragma once

#include "platform/json11/ParseOrNull.h"
#include "tests/support/OutputOf.h"

#include <gtest/gtest.h>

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
    const auto found = json11::ParseOrNull(OutputOf(command));
    std::map<std::string, std::string> fields;
    for (const auto& [name, value] : found.object_items())
        fields[name] = value.string_value();
    return fields;
}
