#pragma once

#include "platform/mailwire/net/Wake.h"

#include <chrono>
#include <memory>
#include <optional>
#include <string>

struct gnutls_session_int;

namespace Mailwire {

// A connection to a mail server, with TLS from when it is asked for. Belongs to one thread; every operation
// throws a Failure when the connection ends, stays silent too long or is woken up.
class Stream {
public:
    Stream(const std::string& host, int port, const Wake& wake);
    Stream(int socket, const Wake& wake); // takes over one that is connected and doesn't block
    ~Stream();
    Stream(const Stream&) = delete;
    Stream& operator=(const Stream&) = delete;

    // Checks the server's certificate against the trusted ones and its host name.
    void StartTls();

    // Ends the connection at once. What has not gone out by then never arrives, so it may be said again.
    void Abandon();

    std::size_t Read(void* buffer, std::size_t size); // at least one byte
    void Write(const void* data, std::size_t size);
    bool WaitForData(std::chrono::milliseconds limit); // false when none came in time

    // How long a server may keep silent: 60 seconds, unless a test is in a hurry.
    static void SetSilenceLimit(std::chrono::milliseconds limit);
    // A shorter time for what is asked next; nothing goes back to the general limit.
    void HurryUp(std::optional<std::chrono::milliseconds> limit) { m_ownLimit = limit; }

private:
    struct EndSession {
        void operator()(gnutls_session_int* session) const;
    };

    long ReadSome(void* buffer, std::size_t size);
    long WriteSome(const void* data, std::size_t size);
    void Handshake();
    void Await(short events) const;

    const std::string m_host;
    const Wake& m_wake;
    const int m_socket;
    std::unique_ptr<gnutls_session_int, EndSession> m_tls;
    std::optional<std::chrono::milliseconds> m_ownLimit;
};

} // namespace Mailwire
