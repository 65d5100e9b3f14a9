#pragma once

#include <string>
#include <sys/types.h>
#include <vector>

// A program that runs beside the test and ends with this object, or with the test when that dies.
class Process {
public:
    // Made by the thread that lives as long as the program shall run.
    explicit Process(const std::vector<std::string>& command, int input = -1, int output = -1);
    ~Process();
    Process(const Process&) = delete;
    Process& operator=(const Process&) = delete;

    pid_t GetId() const { return m_id; }
    int Wait(); // the exit code, -1 when a signal ended it

private:
    pid_t m_id;
};

// Runs a program to its end and returns what it printed; throws when it fails.
std::string RunCommand(const std::vector<std::string>& command, const std::string& input = {});
