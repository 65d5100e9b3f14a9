#pragma once

#include <string>
#include <string_view>

namespace Varnu {

// What the lines of iCalendar (RFC 5545) and vCard (RFC 6350) have in common. Any thread.
class ContentLineText {
public:
    // Where the first `separator` outside double quotes stands, or npos. A quote without a second one is
    // none.
    static std::size_t Find(std::string_view line, char separator);

    // A text as the value of a line, and back. Control characters, which no value may hold, are left out, and
    // every kind of line break reads back as a line feed.
    static std::string Escape(std::string_view text);
    static std::string Unescape(std::string_view value);

    // A text as the value of a parameter, in double quotes, without those and the control characters in it.
    static std::string QuoteParameter(std::string_view text);
};

// The lines of a text, one after the other. One that begins with a blank or a tab continues the line before
// it. The text must outlive the reader.
class ContentLineReader {
public:
    ContentLineReader(std::string_view text, std::string_view lineEnd) : m_rest(text), m_lineEnd(lineEnd) {}

    bool Next(std::string& line); // false at the end

private:
    std::string_view Take();

    std::string_view m_rest;
    const std::string_view m_lineEnd;
};

} // namespace Varnu
