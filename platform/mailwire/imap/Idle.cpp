#include "platform/mailwire/imap/Idle.h"

#include "platform/mailwire/imap/Session.h"

#include <cstdlib>
#include <string_view>
#include <utility>

namespace Mailwire {

namespace {

constexpr const char* kTag = "idle ";

void Send(Session& session, const std::string& line) {
    mailstream* stream = session.Get()->imap_stream;
    if (mailstream_write(stream, line.data(), line.size()) < 0 || mailstream_flush(stream) < 0)
        session.Check(MAILIMAP_ERROR_STREAM);
}

std::string ReadLine(Session& session) {
    std::string line;
    for (char c = 0; c != '\n'; line += c) {
        if (mailstream_read(session.Get()->imap_stream, &c, 1) != 1)
            session.Check(MAILIMAP_ERROR_STREAM);
    }
    if (line.starts_with("* BYE"))
        session.Break(Fault::Lost, "The mail server closed the connection");
    return line;
}

// Keeps the number of mails in step with a line that the server sent unasked; true when it grew.
bool Follow(const std::string& line, uint32_t& count) {
    if (!line.starts_with("* "))
        return false;
    char* end = nullptr;
    const auto number = static_cast<uint32_t>(std::strtoul(line.c_str() + 2, &end, 10));
    const std::string_view rest = end;
    if (rest.starts_with(" EXISTS"))
        return std::exchange(count, number) < number;
    if (rest.starts_with(" EXPUNGE") && count > 0)
        --count;
    return false;
}

bool HasData(Session& session, std::chrono::steady_clock::time_point deadline) {
    const auto left =
        std::chrono::ceil<std::chrono::milliseconds>(deadline - std::chrono::steady_clock::now());
    return session.Get()->imap_stream->read_buffer_len > 0 || session.GetStream().WaitForData(left);
}

} // namespace

bool Idle(Session& session, uint32_t count, std::chrono::milliseconds limit) {
    const auto deadline = std::chrono::steady_clock::now() + limit;
    bool grew = false;
    Send(session, std::string(kTag) + "IDLE\r\n");
    for (std::string line; !line.starts_with("+");) {
        line = ReadLine(session);
        grew |= Follow(line, count);
        if (line.starts_with(kTag))
            return false;
    }
    while (!grew && HasData(session, deadline))
        grew = Follow(ReadLine(session), count);
    Send(session, "DONE\r\n");
    while (!ReadLine(session).starts_with(kTag)) {
    }
    return true;
}

} // namespace Mailwire
