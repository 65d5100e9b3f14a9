/*
 * Writes a fault as one line to the error stream.
 */
#include "platform/viewkit/app/Barrier.h"

#include <cstdio>

namespace Viewkit {

void Log(const char* where, const char* what) noexcept {
    std::fprintf(stderr, "viewkit: %s: %s\n", where, what);
}

} // namespace Viewkit
