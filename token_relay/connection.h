#pragma once

#include "DllUIWrapper/loop/HostLookup.h"
#include "token_relay/byte_store.h"
#include "token_relay/destination.h"

#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <functional>
#include <memory>
#include <string>

namespace TokenRelay {

// Serves one client of the proxy: reads where it wants to go, tells the relay server, then passes bytes both
// ways until one side ends. It lives as long as something of it is under way, on the io context's one thread.
class connection : public std::enable_shared_from_this<connection> {
public:
    connection(boost::asio::io_context& io, const std::string& remoteAddress);

    boost::asio::ip::tcp::socket& socket() { return m_client; } // to accept the client into
    void start();

private:
    using tcp = boost::asio::ip::tcp;

    enum class receiver { awaited, connected, gone };

    // One direction. It reads on once what it has is written; what a lost receiver misses is dropped.
    struct lane {
        tcp::socket& from;
        tcp::socket& to;
        receiver sink;
        byte_store bytes{};
        bool reading = false;
        bool writing = false;
    };

    void handle_head(std::size_t length);
    void find_target(const destination& wanted);
    void start_proxy(const tcp::endpoint& target);
    void look_up(const std::string& host, int port, const std::function<void(const tcp::endpoint&)>& found);
    void connect_to_server(const tcp::endpoint& server, int attempts);

    void read(lane& lane);
    void write(lane& lane);
    void close_server_and_waiting();
    void close_client_when_served();
    void close_all();

    const std::string m_remoteAddress;
    tcp::socket m_client;
    tcp::socket m_relay;
    Varnu::CHostLookup m_lookup;
    std::string m_head; // then what follows it
    lane m_toRelay{m_client, m_relay, receiver::awaited};
    lane m_toClient{m_relay, m_client, receiver::connected};
};

} // namespace TokenRelay
