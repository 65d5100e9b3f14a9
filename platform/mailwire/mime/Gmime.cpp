#include "platform/mailwire/mime/Gmime.h"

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

} // namespace Mailwire
