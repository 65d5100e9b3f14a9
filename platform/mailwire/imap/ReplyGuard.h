#pragma once

#include <cstddef>
#include <string>

namespace Mailwire {

// Watches what an IMAP server sends, before it is parsed, for replies that would exhaust the parser: its
// memory grows with a line and its stack with each bracket.
class ReplyGuard {
public:
    // False when the connection has to be closed.
    bool Accept(const char* data, std::size_t size);

    // Whether the last whole line said that the server did not understand a command.
    bool WasBad() const { return m_wasBad; }

private:
    void EndLine();
    std::size_t LiteralLength() const;

    std::string m_start; // of the line, and of what follows its last literal
    std::string m_tail;
    std::size_t m_length = 0;
    std::size_t m_literalLeft = 0;
    int m_brackets = 0; // in a row
    bool m_wasBad = false;
};

} // namespace Mailwire
