#include "SockLink/ClientSocket.h"

#include <boost/asio/post.hpp>
#include <boost/asio/read.hpp>
#include <boost/asio/write.hpp>
#include <boost/endian/conversion.hpp>

namespace NetNS {

namespace asio = boost::asio;
using boost::system::error_code;

namespace {

constexpr std::size_t kHeadSize = 4;

std::int32_t ReadLength(const char* head) {
    return boost::endian::load_little_s32(reinterpret_cast<const unsigned char*>(head));
}

} // namespace

CClientSocket::CClientSocket(asio::io_context& io, std::shared_ptr<CClientDataHandler> handler)
    : m_io(io)
    , m_handler(std::move(handler))
    , m_socket(io)
    , m_lookup(io.get_executor()) {}

// Wraps a completion handler: it keeps this object alive and isn't called once its connection is over.
template <class Handler>
auto CClientSocket::__WhileItLasts(Handler handler) {
    return [self = shared_from_this(), connection = m_connection, handler](const auto&... results) {
        if (connection == self->m_connection)
            handler(results...);
    };
}

bool CClientSocket::Create(unsigned int ip, unsigned short port) {
    if (m_state != State::Closed)
        return false;
    m_local = {asio::ip::address_v4(ip), port};
    if (!__Open())
        return false;
    m_state = State::Open;
    return true;
}

bool CClientSocket::__Open() {
    error_code error, ignored;
    m_socket.close(ignored);
    m_socket.open(tcp::v4(), error);
    if (!error)
        m_socket.bind(m_local, error);
    if (error)
        m_socket.close(ignored);
    return !error;
}

void CClientSocket::Connect(const std::string& hostPort) {
    const std::size_t colon = hostPort.find(':');
    const std::string port = colon == std::string::npos ? "9100" : hostPort.substr(colon + 1);
    asio::post(m_io, [self = shared_from_this(), host = hostPort.substr(0, colon), port] {
        if (self->m_state == State::Open)
            self->__Lookup(host, port);
        else if (self->m_state != State::Ended)
            self->__FailConnecting(kNoServerReached);
    });
}

void CClientSocket::__Lookup(const std::string& host, const std::string& port) {
    m_state = State::Connecting;
    m_lookup.Start(host, port, __WhileItLasts([this](const error_code& error, const auto& found) {
                       if (error)
                           return __FailConnecting(kLookupFailed);
                       std::deque<tcp::endpoint> servers;
                       for (const tcp::endpoint& server : found)
                           if (server.address().is_v4())
                               servers.push_back(server);
                       __ConnectTo(servers);
                   }));
}

void CClientSocket::__ConnectTo(std::deque<tcp::endpoint> servers) {
    if (servers.empty())
        return __FailConnecting(kNoServerReached);
    const tcp::endpoint server = servers.front();
    servers.pop_front();
    m_socket.async_connect(server, __WhileItLasts([this, servers](const error_code& error) {
                               if (error) // not every system lets the same socket try again
                                   return __Open() ? __ConnectTo(servers)
                                                   : __FailConnecting(kNoServerReached);
                               m_state = State::Connected;
                               m_handler->OnConnected();
                               __ReadHead();
                           }));
}

void CClientSocket::__ReadHead() {
    asio::async_read(m_socket, asio::buffer(m_received, kHeadSize),
                     __WhileItLasts([this](const error_code& error, std::size_t) {
                         const std::int32_t length = error ? -1 : ReadLength(m_received.data());
                         if (length < 0 || static_cast<std::size_t>(length) > m_received.size())
                             return __FailReading(kBadHead);
                         __ReadBody(length);
                     }));
}

void CClientSocket::__ReadBody(std::size_t length) {
    asio::async_read(m_socket, asio::buffer(m_received, length),
                     __WhileItLasts([this](const error_code& error, std::size_t count) {
                         if (error)
                             return __FailReading(kBadBody);
                         if (count > 0)
                             m_handler->OnDataReceived(m_received.data(), static_cast<int>(count));
                         __ReadHead();
                     }));
}

void CClientSocket::Send(const char* data, int length) {
    asio::post(m_io, [self = shared_from_this(), frame = std::string(data, length)]() mutable {
        self->__Queue(std::move(frame));
    });
}

// A frame that can't be sent is dropped, and the consumer told.
void CClientSocket::__Queue(std::string frame) {
    if (m_state == State::Ended)
        return;
    if (m_state != State::Connected || frame.size() < kHeadSize ||
        ReadLength(frame.data()) != static_cast<std::int64_t>(frame.size() - kHeadSize))
        return m_handler->OnSendException(kNotConnected, frame.data(), static_cast<int>(frame.size()));
    m_frames.push_back(std::move(frame));
    if (!m_sending)
        __Write();
}

void CClientSocket::__Write() {
    m_sending = true;
    asio::async_write(m_socket, asio::buffer(m_frames.front()),
                      __WhileItLasts([this](const error_code& error, std::size_t) {
                          if (error)
                              return __FailWriting();
                          m_frames.pop_front();
                          m_sending = false;
                          if (!m_frames.empty())
                              __Write();
                      }));
}

void CClientSocket::Close() {
    asio::post(m_io, [self = shared_from_this()] {
        const State state = self->m_state;
        self->__Close(State::Ended);
        if (state == State::Connecting)
            self->m_handler->OnConnectFailed(kNoServerReached);
        else if (state == State::Connected)
            self->m_handler->OnRecvException(kBadHead);
    });
}

void CClientSocket::__Close(State next) {
    ++m_connection;
    m_sending = false;
    m_lookup.Cancel();
    error_code ignored;
    m_socket.close(ignored);
    m_state = next; // from now on Create may use the socket, on another thread
}

void CClientSocket::__FailConnecting(failure_cause_t cause) {
    __Close(State::Closed);
    m_handler->OnConnectFailed(cause);
}

void CClientSocket::__FailReading(failure_cause_t cause) {
    __Close(State::Closed);
    m_handler->OnRecvException(cause);
}

void CClientSocket::__FailWriting() {
    __Close(State::Closed);
    m_handler->OnSendException(kWriteFailed, m_frames.front().data(),
                               static_cast<int>(m_frames.front().size()));
}

} // namespace NetNS
