/*
 * Carries bytes to and from a mail server, in plain form until StartTls() puts a GnuTLS session
 * over the same socket. The socket never blocks: ReadSome() and WriteSome() try once and report
 * progress, an end or nothing to do yet, and their callers wait in Await() before they try again.
 * All waiting goes through the Wake, so another thread can end it. An empty m_tls is what selects
 * plain traffic.
 */
#include "platform/mailwire/net/Stream.h"

#include "platform/mailwire/account/Config.h"
#include "platform/mailwire/net/Connect.h"
#include "platform/mailwire/record/Result.h"

#include <arpa/inet.h>
#include <atomic>
#include <cerrno>
#include <gnutls/gnutls.h>
#include <gnutls/x509.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#ifndef MSG_NOSIGNAL
#define MSG_NOSIGNAL 0
#endif

namespace Mailwire {

namespace {

// Atomic because streams on other threads read it at each wait; a change therefore also reaches
// connections that are already open.
std::atomic<std::chrono::milliseconds> g_silenceLimit{std::chrono::seconds(60)};

// Read once and kept until the process ends, as connections of other threads use them.
gnutls_certificate_credentials_t TrustedCertificates() {
    static const gnutls_certificate_credentials_t credentials = [] {
        gnutls_certificate_credentials_t made = nullptr;
        gnutls_certificate_allocate_credentials(&made);
        if (GetTrustFile().empty())
            gnutls_certificate_set_x509_system_trust(made);
        else
            gnutls_certificate_set_x509_trust_file(made, GetTrustFile().c_str(), GNUTLS_X509_FMT_PEM);
        return made;
    }();
    return credentials;
}

bool IsAddress(const std::string& host) {
    // Large enough for either kind of address; only whether the text parses matters.
    in6_addr address;
    return inet_pton(AF_INET, host.c_str(), &address) == 1 ||
           inet_pton(AF_INET6, host.c_str(), &address) == 1;
}

std::string WhyNotTrusted(gnutls_session_t session) {
    gnutls_datum_t text{};
    const unsigned status = gnutls_session_get_verify_cert_status(session);
    if (gnutls_certificate_verification_status_print(status, GNUTLS_CRT_X509, &text, 0) < 0)
        return "The server's certificate is not trusted";
    std::string reason(reinterpret_cast<char*>(text.data));
    // The library allocated the text, so it is copied first and then released with the library's
    // own function.
    gnutls_free(text.data);
    return reason;
}

} // namespace

void Stream::EndSession::operator()(gnutls_session_int* session) const {
    gnutls_deinit(session);
}

// The Wake is kept by reference and must outlive the stream. If Connect() throws, the destructor
// doesn't run and there is no socket to close.
Stream::Stream(const std::string& host, int port, const Wake& wake)
    : m_host(host)
    , m_wake(wake)
    , m_socket(Connect(host, port, wake)) {}

Stream::Stream(int socket, const Wake& wake) : m_wake(wake), m_socket(socket) {}

Stream::~Stream() {
    // Says goodbye while the socket is still open. It only sends and doesn't wait for the server's
    // own goodbye.
    if (m_tls)
        gnutls_bye(m_tls.get(), GNUTLS_SHUT_WR);
    close(m_socket);
}

void Stream::Abandon() {
    // With a linger time of 0, the close in the destructor drops unsent data and resets the
    // connection. Releasing the session here makes the destructor skip the goodbye. Don't read or
    // write afterwards, as the stream would then count as plain.
    const linger atOnce{1, 0};
    setsockopt(m_socket, SOL_SOCKET, SO_LINGER, &atOnce, sizeof atOnce);
    m_tls.reset();
}

void Stream::StartTls() {
    gnutls_session_t session = nullptr;
    gnutls_init(&session, GNUTLS_CLIENT | GNUTLS_NONBLOCK | GNUTLS_NO_SIGNAL);
    // Owned from here on, so a failed handshake doesn't leak the session.
    m_tls.reset(session);
    gnutls_set_default_priority_append(session, "-VERS-SSL3.0:-VERS-TLS1.0:-VERS-TLS1.1", nullptr, 0);
    gnutls_credentials_set(session, GNUTLS_CRD_CERTIFICATE, TrustedCertificates());
    // Makes the check part of the handshake, before any mail data is sent. GnuTLS keeps the
    // pointer to the name, so m_host must outlive m_tls, which the order of the members ensures.
    gnutls_session_set_verify_cert(session, m_host.c_str(), 0);
    // The server name extension allows host names only, not literal addresses.
    if (!IsAddress(m_host))
        gnutls_server_name_set(session, GNUTLS_NAME_DNS, m_host.data(), m_host.size());
    gnutls_transport_set_int(session, m_socket);
    Handshake();
}

void Stream::Handshake() {
    for (;;) {
        const int error = gnutls_handshake(m_tls.get());
        if (error == GNUTLS_E_SUCCESS)
            return;
        // Asked before the general test, since this error is fatal too and its status gives a more
        // exact reason.
        if (error == GNUTLS_E_CERTIFICATE_VERIFICATION_ERROR)
            throw Failure(Fault::Certificate, WhyNotTrusted(m_tls.get()));
        if (gnutls_error_is_fatal(error))
            throw Failure(Fault::Certificate, gnutls_strerror(error));
        // The direction is 1 if the handshake stopped while writing and 0 if while reading. Other
        // errors that aren't fatal are retried without waiting.
        if (error == GNUTLS_E_AGAIN)
            Await(gnutls_record_get_direction(m_tls.get()) ? POLLOUT : POLLIN);
    }
}

void Stream::Await(short events) const {
    // The limit starts anew with each wait, so it bounds silence and not the length of a transfer.
    m_wake.Require(m_socket, events, m_ownLimit.value_or(g_silenceLimit.load()));
}

// The number of bytes, 0 at the connection's end, -1 when there is nothing to do yet.
long Stream::ReadSome(void* buffer, std::size_t size) {
    if (!m_tls) {
        const ssize_t length = recv(m_socket, buffer, size, 0);
        return length >= 0 ? length : errno == EAGAIN || errno == EINTR ? -1 : 0;
    }
    const ssize_t length = gnutls_record_recv(m_tls.get(), buffer, size);
    return length >= 0 ? length : gnutls_error_is_fatal(static_cast<int>(length)) ? 0 : -1;
}

long Stream::WriteSome(const void* data, std::size_t size) {
    if (!m_tls) {
        const ssize_t length = send(m_socket, data, size, MSG_NOSIGNAL);
        return length >= 0 ? length : errno == EAGAIN || errno == EINTR ? -1 : 0;
    }
    const ssize_t length = gnutls_record_send(m_tls.get(), data, size);
    return length >= 0 ? length : gnutls_error_is_fatal(static_cast<int>(length)) ? 0 : -1;
}

// Needs a size above 0, as a plain read of no bytes looks like the connection's end. It tries
// before it waits because GnuTLS may already hold bytes that poll() can't see.
std::size_t Stream::Read(void* buffer, std::size_t size) {
    if (m_wake.IsSet()) // also while a server talks without end
        throw Failure(Fault::Stopped, "Stopped");
    for (;;) {
        const long length = ReadSome(buffer, size);
        if (length > 0)
            return static_cast<std::size_t>(length);
        if (length == 0)
            throw Failure(Fault::Lost, "The mail server closed the connection");
        Await(POLLIN);
    }
}

void Stream::Write(const void* data, std::size_t size) {
    const char* next = static_cast<const char*>(data);
    while (size > 0) {
        const long length = WriteSome(next, size);
        if (length == 0)
            throw Failure(Fault::Lost, "The mail server closed the connection");
        if (length < 0) {
            // Neither next nor size has moved, as GnuTLS requires the same data again after an
            // interrupted send.
            Await(POLLOUT);
            continue;
        }
        // A send may take only a part: of 10 bytes with 4 taken, the next round offers the other
        // 6.
        next += length;
        size -= static_cast<std::size_t>(length);
    }
}

void Stream::SetSilenceLimit(std::chrono::milliseconds limit) {
    g_silenceLimit = limit;
}

bool Stream::WaitForData(std::chrono::milliseconds limit) {
    // Bytes that GnuTLS has already taken off the socket no longer make it readable, so they are
    // asked for first. True can also mean that the connection has ended, which the next Read()
    // reports.
    return (m_tls && gnutls_record_check_pending(m_tls.get()) > 0) || m_wake.WaitFor(m_socket, POLLIN, limit);
}

} // namespace Mailwire
