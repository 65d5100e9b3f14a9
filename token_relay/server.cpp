#include "token_relay/server.h"

#include "token_relay/connection.h"

namespace TokenRelay {

using boost::asio::ip::tcp;
using boost::system::error_code;

server::server(boost::asio::io_context& io, const std::string& remoteAddress, int port)
    : m_io(io)
    , m_remoteAddress(remoteAddress)
    , m_acceptor(io,
                 tcp::endpoint(boost::asio::ip::address_v4::loopback(), static_cast<unsigned short>(port)))
    , m_pause(io) {}

void server::start_accept() {
    const auto next = std::make_shared<connection>(m_io, m_remoteAddress);
    m_acceptor.async_accept(next->socket(), [weak = weak_from_this(), next](const error_code& error) {
        const auto self = weak.lock();
        if (!self)
            return;
        if (error)
            return self->accept_again_soon();
        next->start();
        self->start_accept();
    });
}

// An error such as "too many open files" lasts: without the pause it would keep the thread busy.
void server::accept_again_soon() {
    m_pause.expires_after(std::chrono::milliseconds(100));
    m_pause.async_wait([weak = weak_from_this()](const error_code&) {
        if (const auto self = weak.lock())
            self->start_accept();
    });
}

} // namespace TokenRelay
