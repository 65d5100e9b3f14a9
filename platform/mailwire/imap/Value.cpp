/*
 * Takes a server's reply apart, value by value, and quotes texts for commands. Value::Take has
 * SkipValue measure what comes next, which leaves strings, literals and words to a function for
 * each, and then moves the text on past it. Values are views, so the reply's text has to outlive
 * them, while GetText makes a copy without quotes, escapes or a literal's header.
 */
#include "platform/mailwire/imap/Value.h"

#include "platform/mailwire/record/Result.h"

#include <charconv>
#include <cstring>
#include <strings.h>

namespace Mailwire {

namespace {

// Each of these returns where what begins at `next` ends, or null when it does not.

const char* SkipQuoted(const char* next, const char* end) {
    for (++next; next < end; ++next) {
        if (*next == '"')
            return next + 1;
        // Passes over the sign after a backslash, so that an escaped quote doesn't end the string.
        if (*next == '\\' && next + 1 < end)
            ++next;
    }
    return nullptr;
}

const char* SkipLiteral(const char* next, const char* end) {
    std::size_t length = 0;
    const auto [rest, error] = std::from_chars(next + 1, end, length);
    if (error != std::errc() || !std::string_view(rest, end).starts_with("}\r\n"))
        return nullptr;
    // The length is compared with what is left before the pointer moves, so a huge one can't lead
    // past the end.
    return length <= static_cast<std::size_t>(end - rest - 3) ? rest + 3 + length : nullptr;
}

// The name of a section is one word, with all that stands between its square brackets.
const char* SkipWord(const char* next, const char* end) {
    // "BODY[HEADER.FIELDS (FROM TO)]" is one word in spite of its space and parentheses. Without a
    // "]" memchr gives null, which the loop below passes on.
    if (end - next > 5 && next[4] == '[' && strncasecmp(next, "BODY", 4) == 0)
        next = static_cast<const char*>(std::memchr(next, ']', end - next));
    while (next && next < end && *next != ' ' && *next != '(' && *next != ')')
        ++next;
    return next;
}

const char* SkipValue(const char* next, const char* end) {
    int depth = 0;
    do {
        // Counting replaces recursion: "(a (b))" goes through 1, 2, 1 and 0 and ends there. A ")"
        // in front gives -1, and so no value.
        if (*next == '(' || *next == ')')
            depth += *next++ == '(' ? 1 : -1;
        else if (*next == ' ')
            ++next;
        else
            next = (*next == '"' ? SkipQuoted : *next == '{' ? SkipLiteral : SkipWord)(next, end);
    } while (next && next < end && depth > 0);
    return depth == 0 ? next : nullptr;
}

} // namespace

Value Value::Take(std::string_view& text) {
    const char* begin = text.data();
    const char* const end = begin + text.size();
    while (begin < end && *begin == ' ')
        ++begin;
    const char* const rest = begin < end ? SkipValue(begin, end) : nullptr;
    // The text stays as it was, and the empty value ends a caller's loop.
    if (!rest)
        return {};
    text = {rest, static_cast<std::size_t>(end - rest)};
    return Value({begin, static_cast<std::size_t>(rest - begin)});
}

bool Value::Is(std::string_view word) const {
    return *this && m_written.size() == word.size() &&
           strncasecmp(m_written.data(), word.data(), word.size()) == 0;
}

std::string Value::GetText() const {
    if (m_written.starts_with('{'))
        return std::string(m_written.substr(m_written.find('\n') + 1));
    // A bare NIL means nothing, but in quotes it is a text of three letters.
    if (!m_written.starts_with('"'))
        return IsList() || Is("NIL") ? std::string() : std::string(m_written);
    const std::string_view quoted = m_written.substr(1, m_written.size() - 2);
    if (quoted.find('\\') == quoted.npos)
        return std::string(quoted);
    std::string text;
    // SkipQuoted has made sure that a sign follows each backslash within the quotes.
    for (std::size_t i = 0; i < quoted.size(); ++i)
        text += quoted[quoted[i] == '\\' ? ++i : i];
    return text;
}

std::optional<uint32_t> Value::GetNumber() const {
    const auto number = GetLongNumber();
    return number && *number <= UINT32_MAX ? std::optional(static_cast<uint32_t>(*number)) : std::nullopt;
}

std::optional<uint64_t> Value::GetLongNumber() const {
    uint64_t number = 0;
    const char* const end = m_written.data() + m_written.size();
    const auto [rest, error] = std::from_chars(m_written.data(), end, number);
    // The digits must fill the whole value, so "12x", a quoted "12" and an empty value give none.
    return error == std::errc() && rest == end ? std::optional(number) : std::nullopt;
}

std::vector<Value> Value::GetItems() const {
    std::vector<Value> items;
    if (!IsList())
        return items;
    items.reserve(12);
    // Without the outer parentheses. A list within stays one item, to be opened by its own
    // GetItems.
    std::string_view rest = m_written.substr(1, m_written.size() - 2);
    while (const Value item = Take(rest))
        items.push_back(item);
    return items;
}

std::string Quote(std::string_view text) {
    std::string quoted = "\"";
    for (const char c : text) {
        if (c == '\r' || c == '\n' || c == '\0')
            throw Failure(Refused(Refusal::Layer, "A line break stands where none may be"));
        if (c == '"' || c == '\\')
            quoted += '\\';
        quoted += c;
    }
    return quoted + '"';
}

} // namespace Mailwire
