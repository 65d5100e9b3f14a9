#include "DllUIWrapper/helper/GuardedCall.h"

#include <cstdio>
#include <exception>

namespace Varnu {

void LogCaughtException() noexcept {
    try {
        throw;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "A task has failed: %s\n", error.what());
    } catch (...) {
        std::fputs("A task has failed with an exception of an unknown type\n", stderr);
    }
}

} // namespace Varnu
