#include "tests/sockets/Clock.h"

#include <atomic>
#include <mutex>
#include <set>
#include <sys/syscall.h>
#include <sys/timerfd.h>
#include <unistd.h>

namespace {

std::atomic<time_t> skipped = 0;
std::mutex mutex;
std::set<int> timers;

} // namespace

// Both take the place of the system's functions for everything in the process.
extern "C" {

__attribute__((visibility("default"))) int clock_gettime(clockid_t clock, timespec* time) noexcept {
    const long result = syscall(SYS_clock_gettime, clock, time);
    if (clock == CLOCK_MONOTONIC && gettid() != getpid())
        time->tv_sec += skipped;
    return static_cast<int>(result);
}

__attribute__((visibility("default"))) int timerfd_settime(int timer, int flags, const itimerspec* time,
                                                           itimerspec* former) noexcept {
    const std::lock_guard lock(mutex);
    timers.insert(timer);
    return static_cast<int>(syscall(SYS_timerfd_settime, timer, flags, time, former));
}
}

void SkipTime(std::chrono::seconds time) {
    const std::lock_guard lock(mutex);
    skipped += time.count();
    const itimerspec now{{}, {0, 1}}; // whoever waits for a timer looks at the clock again
    for (const int timer : timers)
        syscall(SYS_timerfd_settime, timer, 0, &now, nullptr);
}
