#include "DllUIWrapper/helper/GuardedCall.h"

#include "DllUIWrapper/helper/RawLogger.h"

#include <exception>

namespace Varnu {

void LogCaughtException() noexcept {
    try {
        throw;
    } catch (const std::exception& error) {
        LOG_LINE(error) << "exception: " << error.what();
    } catch (...) {
        LOG_LINE(error) << "exception of an unknown type";
    }
}

} // namespace Varnu
