/*
 * Splits and builds content lines. A reader cuts a text into logical lines, Find then locates a
 * separator within one, and Unescape decodes the value behind it; Escape and QuoteParameter go the
 * other way, and neither folds long lines.
 */
#include "DllUIWrapper/helper/format/ContentLineText.h"

namespace Varnu {

namespace {

bool IsControl(char c) {
    return (static_cast<unsigned char>(c) < ' ' && c != '\t') || c == 0x7F;
}

} // namespace

std::size_t ContentLineText::Find(std::string_view line, char separator) {
    for (std::size_t i = 0; i < line.size(); ++i) {
        if (line[i] == separator)
            return i;
        if (line[i] != '"')
            continue;
        // Skips a quoted stretch whole: in a="x:y":z the colon found is the one at 7, not at 4.
        const std::size_t closing = line.find('"', i + 1);
        if (closing == line.npos)
            return line.find(separator, i);
        i = closing;
    }
    return line.npos;
}

std::string ContentLineText::Escape(std::string_view text) {
    std::string value;
    value.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        // A carriage return before a line feed falls through to the last branch and is dropped, so
        // the pair gives one break, not two.
        if (c == '\n' || (c == '\r' && !text.substr(i + 1).starts_with('\n')))
            value += "\\n";
        else if (c == '\\' || c == ';' || c == ',')
            value.append({'\\', c});
        else if (!IsControl(c))
            value += c;
    }
    return value;
}

std::string ContentLineText::Unescape(std::string_view value) {
    std::string text;
    text.reserve(value.size());
    for (std::size_t i = 0; i < value.size(); ++i) {
        const char next = i + 1 < value.size() ? value[i + 1] : '\0';
        // A backslash at the end or before any other character stays as text.
        if (value[i] != '\\' || std::string_view("nN;,\\").find(next) == std::string_view::npos) {
            text += value[i];
            continue;
        }
        text += next == 'n' || next == 'N' ? '\n' : next;
        ++i;
    }
    return text;
}

std::string ContentLineText::QuoteParameter(std::string_view text) {
    std::string value = "\"";
    for (const char c : text)
        if (c != '"' && !IsControl(c))
            value += c;
    return value + '"';
}

bool ContentLineReader::Next(std::string& line) {
    if (m_rest.empty())
        return false;
    line = Take();
    // Only one blank is taken off, as further ones belong to the text. An empty line is returned
    // as an empty string, not as the end.
    while (m_rest.starts_with(' ') || m_rest.starts_with('\t'))
        line += Take().substr(1);
    return true;
}

std::string_view ContentLineReader::Take() {
    const std::size_t end = m_rest.find(m_lineEnd);
    const std::string_view line = m_rest.substr(0, end);
    m_rest.remove_prefix(end == m_rest.npos ? m_rest.size() : end + m_lineEnd.size());
    // For a line of nothing but carriage returns the search gives npos, and npos + 1 is 0, which
    // leaves an empty line.
    return line.substr(0, line.find_last_not_of('\r') + 1);
}

} // namespace Varnu
