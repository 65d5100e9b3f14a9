/*
 * Lets one thread interrupt another's wait by pairing a flag, which is cheap to ask, with a pipe,
 * which poll() can watch beside a socket.
 */
#include "platform/mailwire/net/Wake.h"

#include "platform/mailwire/record/Result.h"

#include <cerrno>
#include <fcntl.h>
#include <poll.h>
#include <system_error>
#include <unistd.h>

namespace Mailwire {

Wake::Wake() {
    if (pipe(m_pipe) != 0)
        throw std::system_error(errno, std::generic_category(), "no pipe");
    for (const int end : m_pipe) {
        fcntl(end, F_SETFD, FD_CLOEXEC);
        // Neither Set() nor Clear() may ever block on the pipe.
        fcntl(end, F_SETFL, O_NONBLOCK);
    }
}

Wake::~Wake() {
    close(m_pipe[0]);
    close(m_pipe[1]);
}

void Wake::Set() {
    // Of several calls before a Clear() only the first writes, so one read there takes the signal
    // back.
    if (!m_set.exchange(true)) [[maybe_unused]]
        const ssize_t written = write(m_pipe[1], "", 1);
}

void Wake::Clear() {
    char byte;
    if (m_set.exchange(false)) [[maybe_unused]]
        const ssize_t length = read(m_pipe[0], &byte, 1);
}

bool Wake::WaitFor(int socket, short events, std::chrono::milliseconds limit) const {
    pollfd handles[] = {{m_pipe[0], POLLIN, 0}, {socket, events, 0}};
    const auto deadline = std::chrono::steady_clock::now() + limit;
    for (;;) {
        // Worked out anew after each signal, so signals don't prolong the wait. It is rounded up
        // so as not to end early, and kept from going below 0, which poll() takes as no limit.
        const auto left =
            std::chrono::ceil<std::chrono::milliseconds>(deadline - std::chrono::steady_clock::now());
        const int ready = poll(handles, 2, static_cast<int>(std::max<long>(left.count(), 0)));
        if (ready < 0 && errno == EINTR)
            continue;
        // Looked at first, so a stop wins even when the socket is ready too.
        if (handles[0].revents)
            throw Failure(Fault::Stopped, "Stopped");
        return ready > 0;
    }
}

void Wake::Require(int socket, short events, std::chrono::milliseconds limit) const {
    if (!WaitFor(socket, events, limit))
        throw Failure(Fault::Timeout, "The mail server does not answer");
}

} // namespace Mailwire
