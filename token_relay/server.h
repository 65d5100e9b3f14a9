#pragma once

#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/steady_timer.hpp>
#include <memory>
#include <string>

namespace TokenRelay {

// Accepts the proxy's clients on the loopback address, until it is freed. They go on without it.
class server : public std::enable_shared_from_this<server> {
public:
    // Throws boost::system::system_error when the port can't be had.
    server(boost::asio::io_context& io, const std::string& remoteAddress, int port);
    void start_accept();

private:
    void accept_again_soon();

    boost::asio::io_context& m_io;
    const std::string m_remoteAddress;
    boost::asio::ip::tcp::acceptor m_acceptor;
    boost::asio::steady_timer m_pause;
};

} // namespace TokenRelay
