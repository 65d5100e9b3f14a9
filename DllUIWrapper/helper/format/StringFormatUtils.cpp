/*
 * Cuts and tidies UTF-8 text for display. There are two ways to a cut between characters:
 * CharacterLength goes forward and checks each one, while FindCharacter goes back from a given
 * byte and relies on well-formed text. No state is shared between calls.
 */
#include "DllUIWrapper/helper/format/StringFormatUtils.h"

#include <boost/algorithm/string.hpp>

#include <algorithm>

namespace Varnu::PluginNS {

namespace {

bool IsBetween(char c, unsigned char from, unsigned char to) {
    const auto byte = static_cast<unsigned char>(c);
    return byte >= from && byte <= to;
}

// Bytes of the accepted character that `rest` begins with, or 0.
std::size_t CharacterLength(std::string_view rest) {
    // The first byte narrows the range of the second: after 0xE0 and 0xF0 this shuts out overlong
    // forms, after 0xED surrogates, and after 0xF4 what lies above U+10FFFF.
    static constexpr struct {
        unsigned char firstFrom, firstTo, secondFrom, secondTo;
        std::size_t length;
    } forms[] = {
        {0xC2, 0xDF, 0x80, 0xBF, 2}, {0xE0, 0xE0, 0xA0, 0xBF, 3}, {0xE1, 0xEC, 0x80, 0xBF, 3},
        {0xED, 0xED, 0x80, 0x9F, 3}, {0xEE, 0xEF, 0x80, 0xBF, 3}, {0xF0, 0xF0, 0x90, 0xBF, 4},
        {0xF1, 0xF3, 0x80, 0xBF, 4}, {0xF4, 0xF4, 0x80, 0x8F, 4},
    };
    const char first = rest.front();
    if (IsBetween(first, 0x20, 0x7E) || first == '\t' || first == '\n' || first == '\r')
        return 1;
    for (const auto& form : forms) {
        if (!IsBetween(first, form.firstFrom, form.firstTo))
            continue;
        // The size is tested first, as a text may end within a character. With a length of 2 the
        // rest is empty, and all_of holds.
        const bool complete = rest.size() >= form.length &&
                              IsBetween(rest[1], form.secondFrom, form.secondTo) &&
                              std::ranges::all_of(rest.substr(2, form.length - 2),
                                                  [](char c) { return IsBetween(c, 0x80, 0xBF); });
        return complete ? form.length : 0;
    }
    return 0;
}

} // namespace

std::string ___CheckUtf8(const std::string& text, int limit) {
    std::size_t end = 0;
    for (int count = 0; count < limit && end < text.size(); ++count) {
        const std::size_t length = CharacterLength(std::string_view(text).substr(end));
        if (length == 0)
            break;
        end += length;
    }
    return text.substr(0, end);
}

std::string StringFormatUtils::TruncForSummary(const std::string& text) {
    constexpr int limit = 250;
    // No text of 250 bytes has more than 250 characters, so it needs no count.
    if (text.size() <= limit)
        return text;
    return boost::replace_all_copy(___CheckUtf8(text, limit), "\r\n", " ") + "...";
}

std::size_t StringFormatUtils::FindCharacter(std::string_view text, std::size_t place) {
    // Steps back over continuation bytes: in "aé", place 2 becomes 1. A place at or behind the end
    // comes back as it is.
    while (place > 0 && place < text.size() && IsBetween(text[place], 0x80, 0xBF))
        --place;
    return place;
}

std::string StringFormatUtils::Shorten(const std::string& text, std::size_t bytes) {
    return text.size() <= bytes ? text : text.substr(0, FindCharacter(text, bytes)) + "\u2026";
}

std::string StringFormatUtils::FormatCalendarPlainText(const std::string& text) {
    return boost::replace_all_copy(text, "\\n", "\n");
}

std::string StringFormatUtils::ClearQuote(const std::string& text) {
    constexpr char kDropped[] = " \"'";
    // With nothing but blanks and quotes, the start is the size, where substr may still begin;
    // npos would make it throw. The count then wraps around, and the result is empty.
    const std::size_t start = std::min(text.find_first_not_of(kDropped), text.size());
    return text.substr(start, text.find_last_not_of(kDropped) + 1 - start);
}

} // namespace Varnu::PluginNS
