#pragma once

#include <chrono>
#include <cstdlib>

// How long a test waits for what must come. Under the sanitizers everything takes longer, and PATIENCE says
// so.
inline std::chrono::seconds Patience() {
    const char* const seconds = std::getenv("PATIENCE");
    return std::chrono::seconds(seconds ? std::atoi(seconds) : 60);
}
