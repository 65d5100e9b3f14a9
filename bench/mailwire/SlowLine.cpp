#include "bench/mailwire/SlowLine.h"

#include "platform/mailwire/account/Worker.h"
#include "tests/mailwire/servers/Loopback.h"

#include <future>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>
#include <vector>

namespace {

void Pass(int from, int to, double bytesPerSecond) {
    const int on = 1;
    setsockopt(to, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    const auto sender = std::make_shared<Mailwire::Worker>();
    const auto arrival = [] { return Mailwire::Worker::Clock::now() + SlowLine::kRoundTrip / 2; };
    char buffer[64 << 10];
    for (ssize_t length; (length = recv(from, buffer, sizeof buffer, 0)) > 0;) {
        if (bytesPerSecond > 0)
            std::this_thread::sleep_for(std::chrono::duration<double>(length / bytesPerSecond));
        sender->Post(
            [to, bytes = std::string(buffer, length)] { send(to, bytes.data(), bytes.size(), MSG_NOSIGNAL); },
            arrival());
    }
    const auto sent = std::make_shared<std::promise<void>>();
    sender->Post([sent] { sent->set_value(); }, arrival());
    sent->get_future().wait();
    sender->Stop();
    shutdown(to, SHUT_RDWR);
}

} // namespace

SlowLine::SlowLine(int serverPort, double bytesPerSecond) : m_listener(Listen(m_port)) {
    m_thread = std::thread([=, this] {
        std::vector<std::jthread> connections;
        for (int client; (client = accept(m_listener, nullptr, nullptr)) >= 0;) {
            connections.emplace_back([=] {
                const int server = ConnectTo(serverPort);
                std::thread commands(Pass, client, server, bytesPerSecond);
                Pass(server, client, bytesPerSecond);
                commands.join();
                close(client);
                close(server);
            });
        }
    });
}

SlowLine::~SlowLine() {
    shutdown(m_listener, SHUT_RDWR);
    m_thread.join();
    close(m_listener);
}
