/*
 * Turns a JSON text into a Json value by recursive descent, with one cursor that all steps share
 * and leave just behind what they have read. ParseValue picks the routine by the first character
 * that is no blank; objects and arrays call it again for their contents, one level deeper. A
 * syntax error throws with the byte position, and only Json::parse catches it, so the steps
 * between need no error returns.
 */
#include "platform/json11/Json.h"

#include <charconv>
#include <stdexcept>

namespace json11 {

namespace {

// Bounds the recursion and so the stack. The outermost value has depth 0: 201 nested arrays pass
// if the innermost is empty, but a value inside that one has depth 201 and fails.
constexpr int maxDepth = 200;

class Parser {
public:
    explicit Parser(const std::string& text) : m_text(text) {}

    Json ParseAll() {
        Json value = ParseValue(0);
        // Peek skips trailing blanks first. It also gives 0 for a 0 byte inside the text, so the
        // position must tell whether this is the end.
        if (Peek() != '\0' || m_at < m_text.size())
            Fail("text after the value");
        return value;
    }

private:
    [[noreturn]] void Fail(const std::string& what) const {
        throw std::runtime_error(what + " at byte " + std::to_string(m_at));
    }

    // The next character that is no blank; 0 at the end.
    char Peek() {
        // With only blanks left the search gives npos, which min turns into the size; indexing
        // there yields the terminating 0.
        m_at = std::min(m_text.find_first_not_of(" \t\r\n", m_at), m_text.size());
        return m_text[m_at];
    }

    bool Take(char c) {
        if (Peek() != c)
            return false;
        ++m_at;
        return true;
    }

    void Expect(char c) {
        if (!Take(c))
            Fail(std::string("expected '") + c + "'");
    }

    Json ParseValue(int depth) {
        if (depth > maxDepth)
            Fail("nested too deeply");
        switch (const char c = Peek()) {
        case '{':
            return ParseObject(depth);
        case '[':
            return ParseArray(depth);
        case '"':
            return ParseString();
        case 't':
            return ParseWord("true", true);
        case 'f':
            return ParseWord("false", false);
        case 'n':
            return ParseWord("null", nullptr);
        default:
            if (c == '-' || IsDigit(c))
                return ParseNumber();
            Fail(m_at < m_text.size() ? "expected a value" : "unexpected end");
        }
    }

    Json ParseObject(int depth) {
        Json::object members;
        Expect('{');
        if (Take('}'))
            return members;
        // A comma commits to another member, so {"a":1,} fails at the brace.
        do {
            if (Peek() != '"')
                Fail("expected a member's name");
            std::string key = ParseString();
            Expect(':');
            // A repeated name keeps its last value: {"a":1,"a":2} gives 2.
            members.insert_or_assign(std::move(key), ParseValue(depth + 1));
        } while (Take(','));
        Expect('}');
        return members;
    }

    Json ParseArray(int depth) {
        Json::array items;
        Expect('[');
        if (Take(']'))
            return items;
        do
            items.push_back(ParseValue(depth + 1));
        while (Take(','));
        Expect(']');
        return items;
    }

    Json ParseWord(std::string_view word, Json value) {
        // Near the end compare takes only what is left, so "tru" is unequal. For "truex" the word
        // is accepted and the caller stumbles over the x.
        if (m_text.compare(m_at, word.size(), word) != 0)
            Fail("expected a value");
        m_at += word.size();
        return value;
    }

    static bool IsDigit(char c) { return c >= '0' && c <= '9'; }

    void SkipDigits() {
        if (!IsDigit(m_text[m_at]))
            Fail("expected a digit");
        while (IsDigit(m_text[m_at]))
            ++m_at;
    }

    Json ParseNumber() {
        const std::size_t start = m_at;
        if (m_text[m_at] == '-')
            ++m_at;
        // Refuses "-012" but lets "0" and "0.5" pass. Behind a '0' the next index is at most the
        // size, so it can be read.
        if (m_text[m_at] == '0' && IsDigit(m_text[m_at + 1]))
            Fail("number with a leading 0");
        SkipDigits();
        if (m_text[m_at] == '.') {
            ++m_at;
            SkipDigits();
        }
        if (m_text[m_at] == 'e' || m_text[m_at] == 'E') {
            ++m_at;
            if (m_text[m_at] == '+' || m_text[m_at] == '-')
                ++m_at;
            SkipDigits();
        }
        double value = 0;
        // The scan above has settled the syntax, so what fails here is the magnitude, as with
        // 1e999.
        if (std::from_chars(&m_text[start], &m_text[m_at], value).ec != std::errc())
            Fail("number out of range");
        return value;
    }

    std::string ParseString() {
        std::string value;
        for (++m_at;;) {
            const std::size_t start = m_at;
            // Without the cast, bytes from 0x80 on would be negative where char is signed, and
            // UTF-8 text would count as control characters.
            while (static_cast<unsigned char>(m_text[m_at]) >= 0x20 && m_text[m_at] != '"' &&
                   m_text[m_at] != '\\')
                ++m_at;
            value.append(m_text, start, m_at - start);
            // Has to come before the switch, which would report the terminating 0 as a control
            // character.
            if (m_at == m_text.size())
                Fail("unexpected end of a string");
            switch (m_text[m_at]) {
            case '"':
                ++m_at;
                return value;
            case '\\':
                ++m_at;
                ParseEscape(value);
                break;
            default:
                Fail("control character in a string");
            }
        }
    }

    void ParseEscape(std::string& out) {
        // Paired by index: 'n' is at 5 in the first, the line feed at 5 in the second.
        static constexpr std::string_view letters = "\"\\/bfnrt", meanings = "\"\\/\b\f\n\r\t";
        const char c = m_text[m_at];
        if (c == 'u') {
            ++m_at;
            AppendUtf8(ParseCodePoint(), out);
        } else if (const auto which = letters.find(c); which != letters.npos) {
            ++m_at;
            out += meanings[which];
        } else {
            Fail("unknown escape");
        }
    }

    unsigned ParseHex4() {
        unsigned value = 0;
        const char* const start = m_text.data() + m_at;
        const char* const end = start + std::min<std::size_t>(4, m_text.size() - m_at);
        // Fewer than four digits stop the conversion early: "12g4" ends after two.
        if (std::from_chars(start, end, value, 16).ptr != start + 4)
            Fail("expected four hexadecimal digits");
        m_at += 4;
        return value;
    }

    // Two escapes that form a surrogate pair are one character; a lone surrogate stays what it is.
    unsigned ParseCodePoint() {
        const unsigned first = ParseHex4();
        if (first < 0xD800 || first > 0xDBFF || m_text.compare(m_at, 2, "\\u") != 0)
            return first;
        const std::size_t behindFirst = m_at;
        m_at += 2;
        const unsigned second = ParseHex4();
        // For d83d and de00 this is 0x10000 + (0x3D << 10) + 0x200 = 0x1F600.
        if (second >= 0xDC00 && second <= 0xDFFF)
            return 0x10000 + ((first - 0xD800) << 10) + (second - 0xDC00);
        // The second escape is no partner, so it is left for ParseString to read again as a
        // character of its own.
        m_at = behindFirst;
        return first;
    }

    static void AppendUtf8(unsigned code, std::string& out) {
        // Gives six bits of the code as a continuation byte. 0xE9 becomes 0xC3 from its upper bits
        // and 0xA9 from tail(0).
        const auto tail = [code](int shift) { return char(0x80 | (code >> shift & 0x3F)); };
        if (code < 0x80)
            out += char(code);
        else if (code < 0x800)
            out += {char(0xC0 | code >> 6), tail(0)};
        else if (code < 0x10000)
            out += {char(0xE0 | code >> 12), tail(6), tail(0)};
        else
            out += {char(0xF0 | code >> 18), tail(12), tail(6), tail(0)};
    }

    const std::string& m_text; // its terminating 0 ends every scan
    std::size_t m_at = 0;
};

} // namespace

Json Json::parse(const std::string& text, std::string& error) {
    // An empty error marks success; the result can't, since the text "null" also gives a null
    // value.
    error.clear();
    try {
        return Parser(text).ParseAll();
    } catch (const std::runtime_error& failure) {
        error = failure.what();
        return nullptr;
    }
}

} // namespace json11
