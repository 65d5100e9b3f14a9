#include "Ferrykit/BlockedSockLink.h"

#include <boost/asio/write.hpp>
#include <cstdio>

namespace asio = boost::asio;
using boost::system::error_code;

void CBlockedSockLink::Connect(const std::string& host, const std::string& port,
                               const std::weak_ptr<ISockLinkEvent>& event) {
    m_event = event;
    m_lookup.Start(host, port, [self = shared_from_this()](const error_code& error, const auto& servers) {
        if (!error)
            return self->__Connect(servers.front());
        if (error != asio::error::operation_aborted)
            std::printf("query address error:%s\n", error.message().c_str());
        self->__Fail(1);
    });
}

void CBlockedSockLink::__Connect(const asio::ip::tcp::endpoint& server) {
    m_socket.async_connect(server, [self = shared_from_this()](const error_code& error) {
        if (error)
            return self->__Fail(1);
        if (const auto event = self->m_event.lock())
            event->OnConnected();
        self->__Read();
    });
}

void CBlockedSockLink::__Read() {
    m_socket.async_read_some(asio::buffer(m_received),
                             [self = shared_from_this()](const error_code& error, std::size_t count) {
                                 if (error)
                                     return self->__Fail(3);
                                 if (const auto event = self->m_event.lock())
                                     event->OnData(self->m_received.data(), static_cast<int>(count));
                                 self->__Read();
                             });
}

void CBlockedSockLink::Send(std::string frame) {
    m_frames.push_back(std::move(frame));
    if (m_frames.size() == 1)
        __Write();
}

void CBlockedSockLink::__Write() {
    asio::async_write(m_socket, asio::buffer(m_frames.front()),
                      [self = shared_from_this()](const error_code& error, std::size_t) {
                          if (error)
                              return self->__Fail(4);
                          self->m_frames.pop_front();
                          if (!self->m_frames.empty())
                              self->__Write();
                      });
}

void CBlockedSockLink::__Fail(int code) {
    if (const auto event = m_event.lock())
        event->OnError(code);
}

void CBlockedSockLink::Close() {
    m_event.reset();
    m_lookup.Cancel();
    error_code ignored;
    m_socket.shutdown(asio::socket_base::shutdown_both, ignored);
    m_socket.close(ignored);
}
