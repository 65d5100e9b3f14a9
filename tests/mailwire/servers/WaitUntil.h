#pragma once

#include "tests/support/Patience.h"

#include <functional>
#include <thread>

// Asks again and again for what another process brings about; false when it hasn't come in time.
inline bool WaitUntil(const std::function<bool()>& condition, std::chrono::milliseconds limit = Patience()) {
    const auto deadline = std::chrono::steady_clock::now() + limit;
    while (!condition()) {
        if (std::chrono::steady_clock::now() > deadline)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return true;
}
