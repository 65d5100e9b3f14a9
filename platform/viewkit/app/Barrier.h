#pragma once

#include "kernel/Export.h"

#include <exception>

namespace Viewkit {

ZORVAN_API void Log(const char* where, const char* what) noexcept;

// Runs a callback of the program. What it throws ends here, in the log: it must never reach Qt.
template <class Call>
bool Guarded(const char* where, Call&& call) noexcept {
    try {
        call();
        return true;
    } catch (const std::exception& fault) {
        Log(where, fault.what());
    } catch (...) {
        Log(where, "unknown exception");
    }
    return false;
}

} // namespace Viewkit
