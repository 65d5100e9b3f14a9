#pragma once

#include "platform/mailwire/imap/Value.h"

#include <functional>

namespace Mailwire {

class Stream;

// One reply of an IMAP server, as in "tag [number] kind rest". It is valid until the next one is read.
struct Response {
    static Response Parse(std::string_view text);

    bool IsData() const { return tag == "*"; }
    bool IsStatus() const; // what follows is text for people
    // Of a status: what stands in square brackets, and the text behind.
    std::string_view GetCode() const;
    std::string_view GetStatusText() const;

    std::string_view tag;
    uint32_t number = 0;
    Value kind;
    std::string_view rest;
};

// Cuts what a server sends into replies, and keeps no more of one than its kind can need.
class ResponseReader {
public:
    using Progress = std::function<void(std::size_t received)>;

    explicit ResponseReader(Stream& stream) : m_stream(stream) {}

    // Throws a Failure. The data of a mail whose line is too long to be kept comes back empty. `progress`
    // is told how much of a long string has come.
    Response Read(const Progress& progress = nullptr);
    bool HasUnread() const { return m_next < m_end; }
    std::size_t GetReceived() const { return m_received; }

    // Until then anybody may be speaking, and little is to be said.
    void OnSignedIn() { m_isSignedIn = true; }
    bool IsSignedIn() const { return m_isSignedIn; }

private:
    void Fill();
    void ReadLine();
    void ReadLiteral(std::size_t length, const Progress& progress);
    void Classify();

    Stream& m_stream;
    std::string m_buffer = std::string(64 << 10, '\0');
    std::size_t m_next = 0, m_end = 0; // what is unread there
    std::size_t m_received = 0;
    bool m_isSignedIn = false;

    // Of the reply that is being read.
    std::string m_text;
    std::size_t m_lineLength = 0; // without its literals
    bool m_isFetch = false;
    bool m_isSearch = false;
    bool m_hasLiterals = false;
};

} // namespace Mailwire
