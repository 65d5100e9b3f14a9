#include "platform/mailwire/mime/Gmime.h"

#include "platform/mailwire/mime/MailReading.h"

#include <algorithm>

namespace Mailwire {

GMimeParserOptions* ReadingOptions() {
    static GMimeParserOptions* const options = [] {
        g_mime_init();
        GMimeParserOptions* made = g_mime_parser_options_new();
        const char* charsets[] = {"utf-8", "windows-1252", nullptr};
        g_mime_parser_options_set_fallback_charsets(made, charsets);
        return made;
    }();
    return options;
}

std::string Lower(std::string text) {
    std::transform(text.begin(), text.end(), text.begin(), g_ascii_tolower);
    return text;
}

std::string Trim(const std::string& text) {
    const std::size_t start = std::min(text.find_first_not_of(' '), text.size());
    return text.substr(start, text.find_last_not_of(' ') + 1 - start);
}

std::string WithoutBrackets(std::string id) {
    id.erase(0, id.find_first_not_of(" \t<"));
    id.erase(id.find_last_not_of(" \t>") + 1);
    return id;
}

std::string WithReadableWords(const std::string& text) {
    const std::size_t padded = text.find("=?=");
    if (padded == std::string::npos || text.find("=?", padded + 3) == std::string::npos)
        return text;
    std::string readable;
    std::size_t done = 0;
    for (std::size_t start = text.find("=?"); start != std::string::npos; start = text.find("=?", done)) {
        const std::size_t mark = text.find('?', start + 2); // before the kind of encoding
        const std::size_t end = mark == std::string::npos ? mark : text.find("?=", mark + 3);
        if (end == std::string::npos)
            break;
        if (text.compare(mark, 3, "?B?") == 0 || text.compare(mark, 3, "?b?") == 0) {
            readable.append(text, done, mark - done).append("?Q?");
            for (const unsigned char byte : DecodeTransfer(text.substr(mark + 3, end - mark - 3), "base64"))
                for (const int digit : {16, byte >> 4, byte & 15})
                    readable += "0123456789ABCDEF="[digit];
        } else {
            readable.append(text, done, end - done);
        }
        readable += "?=";
        done = end + 2;
    }
    return readable.append(text, done);
}

} // namespace Mailwire
