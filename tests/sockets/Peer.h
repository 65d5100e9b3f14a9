#pragma once

#include "tests/support/Patience.h"

#include <boost/asio/ip/tcp.hpp>
#include <string>

// The other side of a connection, played by the test: a blocking stream that gives up after a while.
class Peer : public boost::asio::ip::tcp::iostream {
public:
    Peer() { expires_after(Patience()); }
    explicit Peer(int port) : Peer() { Connect(port); }

    void Connect(int port) { connect("127.0.0.1", std::to_string(port)); }

    void Say(const std::string& bytes) {
        write(bytes.data(), bytes.size());
        flush();
    }
    // The other side hears the end, but can still talk.
    void EndSaying() {
        boost::system::error_code ignored; // it may have gone already
        socket().shutdown(boost::asio::socket_base::shutdown_send, ignored);
    }
    // Less when the connection ends before.
    std::string Hear(std::size_t count) {
        std::string bytes(count, '\0');
        read(bytes.data(), count);
        bytes.resize(gcount());
        return bytes;
    }
    std::string HearAll() { return {std::istreambuf_iterator(rdbuf()), {}}; }
    // The other side has ended the connection, and not just said nothing.
    bool HearsEnd() {
        return get() == traits_type::eof() && error() != boost::asio::error::operation_aborted;
    }
};

// Waits for peers on a free port of the loopback address.
class PeerPort {
public:
    int GetPort() const { return m_acceptor.local_endpoint().port(); }
    std::string GetAddress() const { return "127.0.0.1:" + std::to_string(GetPort()); }
    void Accept(Peer& peer) { m_acceptor.accept(peer.socket()); }

private:
    boost::asio::io_context m_io;
    boost::asio::ip::tcp::acceptor m_acceptor{m_io, {boost::asio::ip::address_v4::loopback(), 0}};
};
