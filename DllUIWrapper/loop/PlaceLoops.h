#pragma once

#include "DllUIWrapper/loop/CommonLoop.h"

#include <chrono>
#include <filesystem>

namespace Varnu {

// Reading and writing where the person has chosen: perhaps a slow stick, or a share whose line has just died.
// Each folder has a thread of its own, so that nothing else waits for it. Any thread.
class CPlaceLoops {
public:
    static void Post(const std::filesystem::path& file, LoopTask task);
    // For a program that ends: what takes longer than that is given up.
    static void Finish(std::chrono::milliseconds limit);
};

} // namespace Varnu
