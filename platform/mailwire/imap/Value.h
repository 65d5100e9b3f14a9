#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Mailwire {

// A value in a server's reply: a word, a string or a list. It only looks at the reply's text, and a list is
// taken apart when somebody asks, so that no nesting can exhaust the stack.
class Value {
public:
    Value() = default;
    // Takes the first value off the text. Empty at its end, and where what follows is no whole value.
    static Value Take(std::string_view& text);

    explicit operator bool() const { return !m_written.empty(); }
    std::string_view GetWritten() const { return m_written; }
    bool IsList() const { return m_written.starts_with('('); }
    bool IsString() const { return m_written.starts_with('"') || m_written.starts_with('{'); }
    bool Is(std::string_view word) const; // in any case

    std::string GetText() const; // empty for NIL and for a list
    std::optional<uint32_t> GetNumber() const;
    std::optional<uint64_t> GetLongNumber() const;
    std::vector<Value> GetItems() const;

private:
    explicit Value(std::string_view written) : m_written(written) {}

    std::string_view m_written;
};

// A text as a command carries it. Throws a Failure for one that would end the command's line.
std::string Quote(std::string_view text);

} // namespace Mailwire
