#pragma once

#include <chrono>

// Lets this much time pass at once for the timers of every thread but the first one, which runs the tests.
void SkipTime(std::chrono::seconds time);
