/*
 * Measures elapsed time on a clock that is never set back, either from a noted moment or around a
 * piece of work, in seconds or milliseconds.
 */
#pragma once

#include <chrono>

using Clock = std::chrono::steady_clock;

inline double SecondsSince(Clock::time_point start) {
    return std::chrono::duration<double>(Clock::now() - start).count();
}

inline double MillisecondsSince(Clock::time_point start) {
    return 1000 * SecondsSince(start);
}

// How long the work takes.
double Seconds(const auto& work) {
    const auto start = Clock::now();
    work();
    return SecondsSince(start);
}

double Milliseconds(const auto& work) {
    return 1000 * Seconds(work);
}
