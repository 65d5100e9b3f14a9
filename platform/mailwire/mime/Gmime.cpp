/*
 * Sets up GMime once for all threads and holds the small ASCII helpers that the header and
 * decoding code uses.
 */
#include "platform/mailwire/mime/Gmime.h"

#include <algorithm>
#include <mutex>

namespace Mailwire {

void PrepareGmime() {
    static std::once_flag once;
    std::call_once(once, g_mime_init);
}

std::string Lower(std::string text) {
    // Stops at the first NUL; what follows one keeps its case.
    for (char* c = text.data(); *c; ++c)
        *c = g_ascii_tolower(*c);
    return text;
}

std::string Trim(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    // If nothing is left, npos + 1 wraps to 0 and the result is empty.
    return std::string(text.substr(0, text.find_last_not_of(" \t") + 1));
}

} // namespace Mailwire
