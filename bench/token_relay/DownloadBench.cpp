#include "kernel/Extcore.h"
#include "tests/mailwire/servers/Loopback.h"
#include "token_relay/ITokenPluginLib.h"

#include <benchmark/benchmark.h>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/read.hpp>
#include <boost/asio/read_until.hpp>
#include <boost/asio/write.hpp>

#include <atomic>
#include <thread>
#include <unistd.h>
#include <vector>

// A download on the loopback address, without and with the relay proxy between client and server.
namespace {

namespace asio = boost::asio;
using asio::ip::tcp;

constexpr std::size_t DOWNLOAD = 1 << 30;
constexpr std::size_t BLOCK = 1 << 18; // of both ends

// Sends the download to everyone who connects and says eight bytes.
class Server {
public:
    ~Server() {
        m_done = true;
        close(ConnectTo(m_port));
    }
    int GetPort() const { return m_port; }

private:
    void __Serve() {
        const std::vector<char> block(BLOCK);
        boost::system::error_code error;
        for (;;) {
            tcp::socket client(m_io);
            m_acceptor.accept(client);
            if (m_done)
                return;
            char request[8];
            asio::read(client, asio::buffer(request), error);
            for (std::size_t sent = 0; sent < DOWNLOAD && !error; sent += BLOCK)
                asio::write(client, asio::buffer(block), error);
        }
    }

    asio::io_context m_io;
    tcp::acceptor m_acceptor{m_io, {asio::ip::address_v4::loopback(), 0}};
    const int m_port = m_acceptor.local_endpoint().port();
    std::atomic<bool> m_done = false;
    std::jthread m_thread{[this] { __Serve(); }};
};

void Receive(tcp::socket& socket) {
    std::vector<char> block(BLOCK);
    for (std::size_t received = 0; received < DOWNLOAD;)
        received += socket.read_some(asio::buffer(block));
}

void Direct(benchmark::State& state) {
    const Server server;
    asio::io_context io;
    for (auto _ : state) {
        tcp::socket socket(io);
        socket.connect({asio::ip::address_v4::loopback(), static_cast<unsigned short>(server.GetPort())});
        asio::write(socket, asio::buffer("request", 8));
        Receive(socket);
    }
    state.SetBytesProcessed(state.iterations() * DOWNLOAD);
}

void ThroughRelay(benchmark::State& state) {
    const Server server;
    const int port = FreePort();
    GetExtcore()->LoadPlugin(PLUGIN);
    const auto relay = ExtcoreNS::CreateComponent<ITokenPluginLib>("com.zorvan.gmail.token");
    relay->SetRemote(("127.0.0.1:" + std::to_string(server.GetPort())).c_str());
    relay->SetLocalPort(port);
    relay->Start();
    asio::io_context io;
    for (auto _ : state) {
        tcp::socket socket(io);
        socket.connect({asio::ip::address_v4::loopback(), static_cast<unsigned short>(port)});
        asio::write(socket, asio::buffer(std::string("CONNECT 1.2.3.4:443 HTTP/1.1\r\n\r\n")));
        std::string answer; // nothing follows it before the relay server has heard where to connect
        asio::read(socket, asio::dynamic_buffer(answer, 39));
        Receive(socket);
    }
    state.SetBytesProcessed(state.iterations() * DOWNLOAD);
    relay->Stop();
}

BENCHMARK(Direct)->UseRealTime()->Unit(benchmark::kMillisecond)->MinTime(3);
BENCHMARK(ThroughRelay)->UseRealTime()->Unit(benchmark::kMillisecond)->MinTime(3);

} // namespace
