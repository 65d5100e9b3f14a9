#pragma once

#include "tests/support/Patience.h"

#include <algorithm>
#include <ctime>

// What a piece of work may take, as std::clock counts it: a busy machine makes it last longer, and only the
// sanitizers make it more.
inline std::clock_t ProcessorTime(int seconds) {
    return seconds * CLOCKS_PER_SEC * std::max<long>(Patience().count() / 60, 1);
}
