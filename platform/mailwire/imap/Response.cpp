/*
 * Cuts the byte stream into replies and splits each into tag, number, kind and rest. Read joins
 * lines and the literals they announce in one text until a line announces none, and Parse then
 * returns views into that text, which the next Read overwrites. Classify looks at the first bytes
 * to choose how long the reply may grow and whether it can hold literals. What exceeds its limit
 * ends in a Failure.
 */
#include "platform/mailwire/imap/Response.h"

#include "platform/mailwire/net/Stream.h"
#include "platform/mailwire/record/Result.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cstring>

namespace Mailwire {

namespace {

constexpr std::size_t kMostBeforeSignIn = 256 << 10;
constexpr std::size_t kLongestLine = 1 << 20;
constexpr std::size_t kLongestSearchLine = 64 << 20;
constexpr std::size_t kLargestFetch = INT_MAX; // lengths are handed on as int
constexpr std::size_t kEndLength = 32;         // holds a reply's kind, or the length of a literal

[[noreturn]] void ThrowUnreasonable() {
    throw Failure(Fault::Unreadable, "The mail server sent an unreasonable reply");
}

std::string_view TakeWord(std::string_view& text) {
    const std::string_view word = text.substr(0, text.find(' '));
    // Without a blank the word is the whole text, and the minimum keeps the extra 1 from reaching
    // past its end.
    text.remove_prefix(std::min(word.size() + 1, text.size()));
    return word;
}

// The length of the literal that a line announces at its end.
std::optional<std::size_t> LiteralLength(std::string_view line) {
    if (!line.ends_with('}'))
        return std::nullopt;
    // Steps back over the digits before the bracket: in "BODY[] {345}" it stops at '{'. For a lone
    // "}" the position wraps round to npos, the search finds the '}' itself, and the next check
    // turns it down.
    const std::size_t open = line.find_last_not_of("0123456789", line.size() - 2);
    if (open == line.npos || line[open] != '{' || open + 2 == line.size())
        return std::nullopt;
    // from_chars leaves this value alone when the digits overflow, so ReadLiteral then refuses the
    // length as too large.
    std::size_t length = SIZE_MAX;
    std::from_chars(&line[open + 1], &line.back(), length);
    return length;
}

} // namespace

Response Response::Parse(std::string_view text) {
    Response response;
    response.tag = TakeWord(text);
    response.kind = Value::Take(text);
    // In "* 23 FETCH (UID 5)" the number comes before the kind, in "z4 OK done" there is none and
    // it stays 0.
    if (const auto number = response.kind.GetNumber()) {
        response.number = *number;
        response.kind = Value::Take(text);
    }
    response.rest = text.substr(std::min(text.find_first_not_of(' '), text.size()));
    return response;
}

bool Response::IsStatus() const {
    return kind.Is("OK") || kind.Is("NO") || kind.Is("BAD") || kind.Is("BYE") || kind.Is("PREAUTH");
}

std::string_view Response::GetCode() const {
    const std::size_t close = rest.starts_with('[') ? rest.find(']') : rest.npos;
    return close == rest.npos ? std::string_view() : rest.substr(1, close - 1);
}

std::string_view Response::GetStatusText() const {
    const std::size_t length = GetCode().size();
    // The 2 stands for the brackets: behind "[ALERT] Hello" with its code of 5 the search starts
    // at 7.
    return rest.substr(std::min(rest.find_first_not_of(' ', length > 0 ? length + 2 : 0), rest.size()));
}

Response ResponseReader::Read(const Progress& progress) {
    // clear() alone would keep the memory of a large mail for as long as the reader lives.
    if (m_text.capacity() > kLongestLine)
        std::string().swap(m_text);
    m_text.clear();
    m_lineLength = 0;
    for (;;) {
        const std::size_t start = m_text.size();
        ReadLine();
        // Only the newest line is looked at, not the literals before it. Text for people may end
        // in "{5}" and announce nothing.
        const auto length =
            m_hasLiterals ? LiteralLength(std::string_view(m_text).substr(start)) : std::nullopt;
        if (!length)
            break;
        // ReadLine took the line end away, but the parser needs it between the length and the
        // literal.
        m_text += "\r\n";
        ReadLiteral(*length, progress);
    }
    Response response = Response::Parse(m_text);
    // ReadLine has cut out the middle of such a line, so what is left can't be parsed. Number and
    // kind remain.
    if (m_isFetch && m_lineLength > kLongestLine)
        response.rest = {};
    return response;
}

void ResponseReader::Fill() {
    if (HasUnread())
        return;
    m_end = m_stream.Read(m_buffer.data(), m_buffer.size());
    m_next = 0;
    m_received += m_end;
    if (!m_isSignedIn && m_received > kMostBeforeSignIn)
        ThrowUnreasonable();
}

// Any sender can make the line of a mail long, so that one is passed over; the connection stays.
void ResponseReader::ReadLine() {
    const std::size_t start = m_text.size();
    for (const void* newline = nullptr; !newline;) {
        Fill();
        const char* const begin = m_buffer.data() + m_next;
        newline = std::memchr(begin, '\n', m_end - m_next);
        const std::size_t length = newline ? static_cast<const char*>(newline) - begin : m_end - m_next;
        m_text.append(begin, length);
        m_next += length + (newline ? 1 : 0);
        m_lineLength += length;
        // The '\r' may have come with an earlier chunk, so the joined text is checked. The size
        // check spares the last byte of a literal before an empty line.
        if (newline && m_text.size() > start && m_text.back() == '\r')
            m_text.pop_back();
        // Repeated with each chunk, as the first may end within the kind. Behind a literal the
        // class of the first line holds.
        if (start == 0)
            Classify();
        if (m_lineLength > (m_isFetch ? kLargestFetch : m_isSearch ? kLongestSearchLine : kLongestLine))
            ThrowUnreasonable();
        // Keeps 32 bytes at either end: the front holds the kind, the back the length of a
        // literal. Of 1000 bytes, 936 go.
        if (m_isFetch && m_lineLength > kLongestLine && m_text.size() - start > 2 * kEndLength)
            m_text.erase(start + kEndLength, m_text.size() - start - 2 * kEndLength);
    }
}

void ResponseReader::Classify() {
    const Response start = Response::Parse(std::string_view(m_text).substr(0, kEndLength));
    m_isFetch = start.IsData() && start.kind.Is("FETCH");
    m_isSearch = start.IsData() && (start.kind.Is("SEARCH") || start.kind.Is("ESEARCH"));
    m_hasLiterals = m_isFetch || (start.IsData() && !start.IsStatus());
}

void ResponseReader::ReadLiteral(std::size_t length, const Progress& progress) {
    const std::size_t limit = m_isFetch ? kLargestFetch : kLongestLine;
    // The first comparison keeps the sum in the second from overflowing.
    if (length > limit || m_text.size() + length > limit)
        ThrowUnreasonable();
    for (std::size_t done = 0; done < length;) {
        Fill();
        // What lies behind the literal stays in the buffer for the next ReadLine.
        const std::size_t some = std::min(length - done, m_end - m_next);
        m_text.append(m_buffer, m_next, some);
        m_next += some;
        done += some;
        if (progress)
            progress(done);
    }
}

} // namespace Mailwire
