#pragma once

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

// Returns when the child is gone. One that is just starting may miss the request to end, so that is repeated,
// and at last it is not asked any more.
inline void EndProcess(pid_t child) {
    constexpr int kStepsPerRequest = 1000, kRequests = 3;
    for (int step = 0; waitpid(child, nullptr, WNOHANG) == 0; ++step, usleep(5'000))
        if (step % kStepsPerRequest == 0)
            kill(child, step / kStepsPerRequest < kRequests ? SIGTERM : SIGKILL);
}
