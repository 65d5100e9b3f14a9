/*
 * Stands between clients and a server on the loopback address and passes bytes both ways, as
 * slowly or as badly as the test asks. One thread does all the passing in Run; the methods for the
 * test set state under m_mutex, and Cut and Repair also close connections there. Bytes that arrive
 * wait in the queue of their way together with the time they are due, and Deliver sends them once
 * that time has come.
 */
#include "tests/mailwire/servers/Line.h"

#include "tests/mailwire/servers/Loopback.h"

#include <algorithm>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

// Listen writes the port into m_port, which is declared before m_listener and so already has its 0
// by then. In the other order that 0 would overwrite the port.
Line::Line(int serverPort) : m_serverPort(serverPort), m_listener(Listen(m_port)) {
    m_thread = std::thread([this] { Run(); });
}

Line::~Line() {
    {
        const std::lock_guard lock(m_mutex);
        m_isOver = true;
    }
    m_thread.join();
    EndAll();
    close(m_listener);
}

void Line::Delay(std::chrono::milliseconds eachWay) {
    const std::lock_guard lock(m_mutex);
    m_delay = eachWay;
}

void Line::Die() {
    const std::lock_guard lock(m_mutex);
    m_state = State::Dead;
}

void Line::Cut() {
    const std::lock_guard lock(m_mutex);
    m_state = State::Cut;
    EndAll();
}

void Line::CutAfter(std::size_t bytes) {
    const std::lock_guard lock(m_mutex);
    m_bytesLeft = bytes;
}

void Line::Repair() {
    const std::lock_guard lock(m_mutex);
    if (m_state != State::Whole)
        EndAll();
    m_state = State::Whole;
    m_delay = {};
    m_bytesLeft = 0;
}

void Line::Run() {
    for (std::unique_lock lock(m_mutex); !m_isOver; lock.lock()) {
        std::vector<pollfd> handles{{m_listener, POLLIN, 0}};
        for (const Connection& connection : m_connections)
            for (const Way& way : connection.ways)
                handles.push_back({way.from, POLLIN, 0});
        const std::size_t known = m_connections.size();
        lock.unlock();
        // The short timeout limits how late the thread notices that a delayed block is due or that
        // m_isOver is set.
        poll(handles.data(), handles.size(), 2);
        lock.lock();
        // Only this thread adds connections, and the others only remove all of them at once, so an
        // equal number means that handles and connections still match.
        if (known == m_connections.size() && m_state != State::Dead) { // otherwise somebody has cut it
            for (std::size_t i = 0; i < known; ++i)
                for (int side = 0; side < 2; ++side)
                    if (handles[1 + 2 * i + side].revents && !m_connections[i].hasEnded)
                        Receive(m_connections[i], m_connections[i].ways[side]);
            for (Connection& connection : m_connections)
                for (Way& way : connection.ways)
                    Deliver(connection, way);
            std::erase_if(m_connections, [](const Connection& connection) {
                if (connection.hasEnded)
                    for (const Way& way : connection.ways)
                        close(way.from);
                return connection.hasEnded;
            });
        }
        if (handles[0].revents)
            Accept();
        // On a dead line unread bytes stay in the sockets, so poll returns at once each time; the
        // pause keeps the loop from spinning.
        const bool isDead = m_state == State::Dead;
        lock.unlock();
        if (isDead)
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
}

void Line::Accept() {
    const int client = accept(m_listener, nullptr, nullptr);
    const int server = m_state == State::Cut ? -1 : ConnectTo(m_serverPort);
    if (server < 0)
        close(client);
    else
        m_connections.push_back({{{client, server, {}}, {server, client, {}}}});
}

void Line::Receive(Connection& connection, Way& way) {
    std::string bytes(64 << 10, '\0');
    const ssize_t length = recv(way.from, bytes.data(), bytes.size(), MSG_DONTWAIT);
    bytes.resize(std::max<ssize_t>(length, 0));
    if (bytes.empty())
        connection.hasEnded = true;
    // The count covers both directions of all connections. With 10 left, a block of 4 leaves 6; of
    // the next 8 bytes the first 6 go out, and then all connections end.
    if (m_bytesLeft > 0 && bytes.size() >= m_bytesLeft) {
        send(way.to, bytes.data(), m_bytesLeft, MSG_NOSIGNAL);
        m_bytesLeft = 0;
        for (Connection& other : m_connections)
            other.hasEnded = true;
        return;
    }
    m_bytesLeft -= std::min(m_bytesLeft, bytes.size());
    way.bytes.emplace_back(Clock::now() + m_delay, std::move(bytes));
}

void Line::Deliver(Connection& connection, Way& way) {
    for (; !connection.hasEnded && !way.bytes.empty() && way.bytes.front().first <= Clock::now();
         way.bytes.pop_front()) {
        const std::string& bytes = way.bytes.front().second;
        for (std::size_t sent = 0; sent < bytes.size() && !connection.hasEnded;) {
            const ssize_t written = send(way.to, bytes.data() + sent, bytes.size() - sent, MSG_NOSIGNAL);
            connection.hasEnded = written <= 0;
            sent += std::max<ssize_t>(written, 0);
        }
    }
}

void Line::EndAll() {
    // Each socket is the "from" of exactly one of the two ways, so this closes both, each of them
    // once.
    for (const Connection& connection : m_connections)
        for (const Way& way : connection.ways)
            close(way.from);
    m_connections.clear();
}
