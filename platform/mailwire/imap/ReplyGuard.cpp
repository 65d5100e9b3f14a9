/*
 * Follows the raw bytes in chunks of any size and tells lines from literals without keeping
 * either: the start and tail of a line and a few counters are enough. This state lives on between
 * calls of Accept, so the bytes have to be passed in order and without gaps. At a line end,
 * EndLine decides whether a literal follows or the reply is over.
 */
#include "platform/mailwire/imap/ReplyGuard.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cstring>

namespace Mailwire {

namespace {

constexpr std::size_t kLongestFetchLine = 1 << 20;
constexpr std::size_t kLargestLiteral = INT_MAX; // lengths are handed on as int
constexpr int kMostBrackets = 500;
constexpr std::size_t kStartLength = 32;
constexpr std::size_t kTailLength = 24; // holds "{length}" and the line end

} // namespace

bool ReplyGuard::Accept(const char* data, std::size_t size) {
    const char* const end = data + size;
    while (data < end) {
        if (m_literalLeft > 0) {
            // Bytes of a literal are mail content, so brackets and line ends in them don't count.
            // A literal may span many chunks.
            const std::size_t skipped = std::min<std::size_t>(m_literalLeft, end - data);
            m_literalLeft -= skipped;
            data += skipped;
            continue;
        }
        const auto* newline = static_cast<const char*>(std::memchr(data, '\n', end - data));
        const char* const stop = newline ? newline + 1 : end;
        if (m_start.size() < kStartLength)
            m_start.append(data, std::min<std::size_t>(stop - data, kStartLength - m_start.size()));
        m_length += stop - data;
        for (const char* c = data; c < stop; ++c) {
            // Any other character ends the run, but the end of a chunk does not.
            m_brackets = *c == '(' ? m_brackets + 1 : 0;
            if (m_brackets >= kMostBrackets)
                return false;
        }
        m_tail.append(std::max(data, stop - kTailLength), stop);
        if (m_tail.size() > kTailLength)
            m_tail.erase(0, m_tail.size() - kTailLength);
        if (m_length > kLongestFetchLine && m_start.find(" FETCH ") != std::string::npos)
            return false;
        if (newline)
            EndLine();
        if (m_literalLeft > kLargestLiteral)
            return false;
        data = stop;
    }
    return true;
}

// Before a literal the reply goes on, so its start and length are kept and FETCH is still
// recognised behind it.
void ReplyGuard::EndLine() {
    m_literalLeft = LiteralLength();
    m_tail.clear();
    if (m_literalLeft > 0)
        return;
    m_wasBad = m_start.find(" BAD ") == m_start.find(' ');
    m_start.clear();
    m_length = 0;
}

// 0 when the line ends here. The free text of a status line announces nothing.
std::size_t ReplyGuard::LiteralLength() const {
    for (const char* status : {"* OK", "* NO", "* BAD", "* BYE", "* PREAUTH", "+"}) {
        if (m_start.starts_with(status))
            return 0;
    }
    const std::size_t open = m_tail.rfind('{');
    std::size_t length = 0;
    if (open == std::string::npos || !m_start.starts_with("* "))
        return 0;
    // The digits must be followed by exactly "}\r\n": "{12}\r\n" gives 12, "{12+}\r\n" gives 0.
    const auto [rest, error] =
        std::from_chars(m_tail.data() + open + 1, m_tail.data() + m_tail.size(), length);
    return error == std::errc() && std::string_view(rest, m_tail.data() + m_tail.size()) == "}\r\n" ? length
                                                                                                    : 0;
}

} // namespace Mailwire
