#pragma once

#include <type_traits>

namespace Varnu {

// Writes it to the standard error stream. Call it in a catch clause.
void LogCaughtException() noexcept;

// Calls a function object, unless it is empty, at a place that no exception may leave: the end of a thread, a
// destructor.
template <class Function>
void GuardedCall(const Function& function) noexcept {
    try {
        if constexpr (std::is_constructible_v<bool, const Function&>) {
            if (!function)
                return;
        }
        function();
    } catch (...) {
        LogCaughtException();
    }
}

} // namespace Varnu
