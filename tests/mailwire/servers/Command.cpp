/*
 * Starts programs with fork and exec. RunCommand builds on Process: it passes input and output
 * through temporary files, waits for the end, and throws with the printed text if the exit code is
 * not 0.
 */
#include "tests/mailwire/servers/Command.h"

#include "tests/mailwire/servers/EndProcess.h"

#include <csignal>
#include <cstdio>
#include <memory>
#include <stdexcept>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

Process::Process(const std::vector<std::string>& command, int input, int output) {
    // Built before the fork, since the child of a program with threads should not allocate memory.
    // The pointers lead into command, which outlives their use.
    std::vector<char*> arguments;
    for (const std::string& argument : command)
        arguments.push_back(const_cast<char*>(argument.c_str()));
    arguments.push_back(nullptr);
    m_id = fork();
    if (m_id < 0)
        throw std::runtime_error("no process for " + command[0]);
    if (m_id == 0) {
        prctl(PR_SET_PDEATHSIG, SIGTERM);
        if (input >= 0)
            dup2(input, STDIN_FILENO);
        if (output >= 0) {
            dup2(output, STDOUT_FILENO);
            dup2(output, STDERR_FILENO);
        }
        close_range(3, ~0u, 0); // else a connection that the test closes stays open in there
        execvp(arguments[0], arguments.data());
        // Reached only when execvp fails. Unlike exit, it does not run the test's own exit
        // handlers in the child.
        _exit(127);
    }
}

Process::~Process() {
    if (m_id > 0)
        EndProcess(m_id);
}

int Process::Wait() {
    int status = 0;
    waitpid(m_id, &status, 0);
    // Tells the destructor that nothing is left to end; the system may already have given the id
    // to another process.
    m_id = 0;
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

std::string RunCommand(const std::vector<std::string>& command, const std::string& input) {
    // Files instead of pipes, so a program that prints much before it reads cannot block.
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> in(std::tmpfile(), std::fclose);
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> out(std::tmpfile(), std::fclose);
    std::fwrite(input.data(), 1, input.size(), in.get());
    // Also writes out what is still buffered. The child shares the position in the file, so it
    // reads from the start.
    std::rewind(in.get());
    const int code = Process(command, fileno(in.get()), fileno(out.get())).Wait();

    std::string printed;
    char block[4096];
    std::rewind(out.get());
    while (const std::size_t length = std::fread(block, 1, sizeof block, out.get()))
        printed.append(block, length);
    if (code != 0)
        throw std::runtime_error(command[0] + " ended with " + std::to_string(code) + ": " + printed);
    return printed;
}
