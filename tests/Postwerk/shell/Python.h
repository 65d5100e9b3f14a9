#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <string>

// Lets Python read or change a file, as somebody with other tools would. `file` is its argument; gives what
// it prints.
inline std::string RunPython(const std::string& code, const std::string& file) {
    const std::string command = "/usr/bin/python3 -c '" + code + "' '" + file + "'";
    std::string output;
    FILE* const pipe = popen(command.c_str(), "r");
    char part[4096];
    while (const std::size_t count = std::fread(part, 1, sizeof part, pipe))
        output.append(part, count);
    EXPECT_EQ(pclose(pipe), 0) << command;
    return output;
}
