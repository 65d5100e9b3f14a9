/*
 * Turns a host name and a port into a connected TCP socket that doesn't block. The name is looked
 * up on a separate thread, which reports back through a Wake of its own, so the caller can wait
 * for the answer and for its own Wake at once. The addresses found are then tried in the system's
 * order until one connects. If none does, the last failure is thrown.
 */
#include "platform/mailwire/net/Connect.h"

#include "platform/mailwire/record/Result.h"

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <memory>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

namespace Mailwire {

namespace {

using std::chrono::milliseconds;
using namespace std::chrono_literals;

constexpr milliseconds kConnectLimit = 30s;
// Keeps a silent address from holding up the others: with three that don't answer, the attempts
// take 8 + 8 + 30 = 46 seconds after the look-up.
constexpr milliseconds kLimitBeforeNextAddress = 8s;

// Shared by the caller and the look-up thread. Whichever lets go last frees the address list, so
// its entries are valid only while the Lookup is held.
struct Lookup {
    ~Lookup() {
        if (addresses)
            freeaddrinfo(addresses);
    }

    void Run() {
        addrinfo hints{};
        // Without a socket type the system may list the same address once for each type.
        hints.ai_socktype = SOCK_STREAM;
        error = getaddrinfo(host.c_str(), port.c_str(), &hints, &addresses);
    }

    std::string host;
    std::string port;
    addrinfo* addresses = nullptr;
    int error = 0;
    Wake done;
};

// The system's look-up can't be interrupted, so a thread of its own waits for it and may outlive the request.
std::shared_ptr<Lookup> LookUp(const std::string& host, int port, const Wake& wake) {
    const auto lookup = std::make_shared<Lookup>();
    lookup->host = host;
    lookup->port = std::to_string(port);
    // The thread holds its own reference, so it still has memory to write to when the caller has
    // given up.
    std::thread([lookup] {
        lookup->Run();
        lookup->done.Set();
    }).detach();
    while (!lookup->done.IsSet())
        wake.Require(lookup->done.GetHandle(), POLLIN, kConnectLimit);
    if (lookup->error != 0)
        throw Failure(Fault::Connect, host + ": " + gai_strerror(lookup->error));
    return lookup;
}

// Returns 0 or the system's error.
int ConnectSocket(int socket, const addrinfo& address, const Wake& wake, milliseconds limit) {
    if (connect(socket, address.ai_addr, address.ai_addrlen) == 0)
        return 0;
    if (errno != EINPROGRESS)
        return errno;
    // The socket becomes writable when the attempt ends, whether it succeeded or not; only
    // SO_ERROR tells which.
    wake.Require(socket, POLLOUT, limit);
    int error = 0;
    socklen_t length = sizeof error;
    getsockopt(socket, SOL_SOCKET, SO_ERROR, &error, &length);
    return error;
}

// So that a line which is dead, after a sleep or in another network, ends within a minute.
void NoticeSilence(int socket) {
    const auto set = [socket](int option, int value) {
        setsockopt(socket, IPPROTO_TCP, option, &value, sizeof value);
    };
    const int on = 1;
    // The options below take effect only with this one on. By their numbers, a probe goes out
    // after 30 idle seconds and 4 more gaps of 5 seconds follow, 50 in all.
    setsockopt(socket, SOL_SOCKET, SO_KEEPALIVE, &on, sizeof on);
#ifdef TCP_KEEPIDLE
    set(TCP_KEEPIDLE, 30);
#else
    set(TCP_KEEPALIVE, 30);
#endif
    set(TCP_KEEPINTVL, 5);
    set(TCP_KEEPCNT, 4);
#ifdef TCP_USER_TIMEOUT
    set(TCP_USER_TIMEOUT, 20'000);
#endif
}

int OpenSocket(const addrinfo& address) {
    const int socket = ::socket(address.ai_family, SOCK_STREAM, 0);
    if (socket < 0)
        return socket;
    fcntl(socket, F_SETFD, FD_CLOEXEC);
    // Set before connect(), which would otherwise block where no Wake could end it.
    fcntl(socket, F_SETFL, O_NONBLOCK);
    const int on = 1;
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    NoticeSilence(socket);
#ifdef SO_NOSIGPIPE
    setsockopt(socket, SOL_SOCKET, SO_NOSIGPIPE, &on, sizeof on);
#endif
    return socket;
}

} // namespace

int Connect(const std::string& host, int port, const Wake& wake) {
    if (port == 0)
        throw Failure(Fault::Connect, "The mail server's address has no port");
    const auto lookup = LookUp(host, port, wake);
    // Stays as it is only if no socket could be opened for any address.
    Result failure = Failed(Fault::Connect, host);
    for (const addrinfo* address = lookup->addresses; address; address = address->ai_next) {
        const int socket = OpenSocket(*address);
        if (socket < 0)
            continue;
        try {
            const int error = ConnectSocket(socket, *address, wake,
                                            address->ai_next ? kLimitBeforeNextAddress : kConnectLimit);
            if (error == 0)
                return socket;
            failure = Failed(Fault::Connect, host + ": " + std::strerror(error));
        } catch (const Failure& error) {
            failure = error.GetResult();
        }
        close(socket);
        // A timeout moves on to the next address, but a stop ends the whole attempt.
        if (wake.IsSet())
            break;
    }
    throw Failure(failure);
}

} // namespace Mailwire
