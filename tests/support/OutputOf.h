#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <string>

// What a shell command prints. The test fails when the command does.
inline std::string OutputOf(const std::string& command) {
    std::string output;
    FILE* const pipe = popen(command.c_str(), "r");
    char part[4096];
    while (const std::size_t count = pipe ? std::fread(part, 1, sizeof part, pipe) : 0)
        output.append(part, count);
    EXPECT_TRUE(pipe && pclose(pipe) == 0) << command;
    return output;
}
