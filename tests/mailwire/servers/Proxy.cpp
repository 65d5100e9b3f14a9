/*
 * Passes bytes between clients and a server and lets two functions change them on the way, one for
 * each direction. A single thread, started by the constructor, serves all connections in Run, so
 * both functions are called on that thread. The pipe m_end carries no data; closing it wakes the
 * thread and ends it.
 */
#include "tests/mailwire/servers/Proxy.h"

#include "tests/mailwire/servers/Loopback.h"

#include <algorithm>
#include <fcntl.h>
#include <poll.h>
#include <stdexcept>
#include <sys/socket.h>
#include <unistd.h>
#include <vector>

namespace {

struct Pair {
    int client;
    int server;
};

// False at the end of the connection.
bool Pass(int from, int to, const Proxy::Change& change) {
    std::string bytes(64 << 10, '\0');
    const ssize_t length = recv(from, bytes.data(), bytes.size(), 0);
    bytes.resize(std::max<ssize_t>(length, 0));
    // The function also gets the empty text at the end of a connection. If it empties a block
    // itself, that ends the connection as well.
    if (change)
        change(bytes);
    for (std::size_t sent = 0; sent < bytes.size();) {
        const ssize_t written = send(to, bytes.data() + sent, bytes.size() - sent, MSG_NOSIGNAL);
        if (written <= 0)
            return false;
        sent += written;
    }
    return !bytes.empty();
}

} // namespace

Proxy::Proxy(int serverPort, Change changeReply, Change changeCommand)
    : m_serverPort(serverPort)
    , m_changeReply(std::move(changeReply))
    , m_changeCommand(std::move(changeCommand)) {
    m_listener = Listen(m_port);
    if (pipe2(m_end, O_CLOEXEC) != 0) // a server started meanwhile would keep it open
        throw std::runtime_error("no pipe");
    m_thread = std::thread([this] { Run(); });
}

Proxy::~Proxy() {
    // The closed writing end wakes poll in Run; the other handles must stay open until the thread
    // has ended.
    close(m_end[1]);
    m_thread.join();
    close(m_end[0]);
    close(m_listener);
}

void Proxy::Run() {
    std::vector<Pair> pairs;
    for (;;) {
        std::vector<pollfd> handles{{m_end[0], POLLIN, 0}, {m_listener, POLLIN, 0}};
        for (const Pair& pair : pairs) {
            handles.push_back({pair.client, POLLIN, 0});
            handles.push_back({pair.server, POLLIN, 0});
        }
        poll(handles.data(), handles.size(), -1);
        if (handles[0].revents)
            break;
        // Backwards, so that erasing a pair doesn't shift those still to come. Pair 0 has handles
        // 2 and 3, behind the pipe and the listener.
        for (std::size_t i = pairs.size(); i-- > 0;) {
            const Pair pair = pairs[i];
            if ((handles[2 * i + 2].revents && !Pass(pair.client, pair.server, m_changeCommand)) ||
                (handles[2 * i + 3].revents && !Pass(pair.server, pair.client, m_changeReply))) {
                close(pair.client);
                close(pair.server);
                pairs.erase(pairs.begin() + static_cast<long>(i));
            }
        }
        // This comes after the loop because a new pair has no entry in handles yet.
        if (handles[1].revents)
            pairs.push_back({accept(m_listener, nullptr, nullptr), ConnectTo(m_serverPort)});
    }
    for (const Pair& pair : pairs) {
        close(pair.client);
        close(pair.server);
    }
}
