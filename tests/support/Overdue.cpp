#include <csignal>
#include <cstdlib>
#include <string>
#include <sys/wait.h>
#include <unistd.h>

// A test program that is still running after TEST_LIMIT seconds prints where each of its threads stands, and
// ends.
namespace {

std::string s_self;

void TellAndEnd(int) {
    const pid_t reader = fork();
    if (reader == 0) {
        dup2(STDERR_FILENO, STDOUT_FILENO);
        execlp("eu-stack", "eu-stack", "-s", "-p", s_self.c_str(), nullptr);
        _exit(127);
    }
    waitpid(reader, nullptr, 0);
    _exit(1);
}

[[maybe_unused]] const bool s_isLimited = [] {
    const char* const limit = std::getenv("TEST_LIMIT");
    if (!limit)
        return false;
    s_self = std::to_string(getpid());
    std::signal(SIGALRM, &TellAndEnd);
    alarm(std::atoi(limit));
    return true;
}();

} // namespace
