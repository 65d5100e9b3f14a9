#pragma once

#include <string>
#include <string_view>

namespace Varnu::PluginNS {

// The longest start of a UTF-8 text with at most `limit` characters. It ends before the first byte that
// begins no well-formed character, and before a control character other than tab, line feed and carriage
// return.
std::string ___CheckUtf8(const std::string& text, int limit);

class StringFormatUtils {
public:
    // A mail's text as its summary: cut to 250 characters, without line breaks, when it is longer than 250
    // bytes.
    static std::string TruncForSummary(const std::string& text);

    // Where the character begins that the byte at `place` belongs to. A UTF-8 text can be cut there.
    static std::size_t FindCharacter(std::string_view text, std::size_t place);

    // With an ellipsis behind its first `bytes`, if it has more.
    static std::string Shorten(const std::string& text, std::size_t bytes);

    // Turns every backslash with an "n" behind it into a line feed.
    static std::string FormatCalendarPlainText(const std::string& text);

    // Drops blanks and quotes at both ends.
    static std::string ClearQuote(const std::string& text);
};

} // namespace Varnu::PluginNS
