#include "token_relay/connection.h"

#include "DllUIWrapper/helper/SystemSettings.h"
#include "token_relay/destination.h"
#include "token_relay/dns_cache.h"

#include <array>
#include <boost/asio/read_until.hpp>
#include <boost/asio/write.hpp>
#include <boost/endian/conversion.hpp>
#include <cstdlib>
#include <string_view>

namespace TokenRelay {

namespace asio = boost::asio;
using boost::system::error_code;

namespace {

constexpr std::size_t kLongestHead = 64 * 1024;
constexpr std::string_view kTunnelAnswer = "HTTP/1.1 200 Connection Established\r\n\r\n";

// Tells the relay server where to connect. Everything in it is little-endian, the address too.
std::array<unsigned char, 8> MakePreamble(const asio::ip::tcp::endpoint& target) {
    const int tag = Varnu::CSystemSettings::Get("tokenRelayTag").int_value();
    std::array<unsigned char, 8> preamble;
    boost::endian::store_little_u32(&preamble[0], target.address().to_v4().to_uint());
    boost::endian::store_little_u16(&preamble[4], target.port());
    boost::endian::store_little_u16(&preamble[6], static_cast<std::uint16_t>(tag));
    return preamble;
}

// Both ends have collected what belongs together already.
void SendAtOnce(asio::ip::tcp::socket& socket) {
    error_code ignored;
    socket.set_option(asio::ip::tcp::no_delay(true), ignored);
}

void Close(asio::ip::tcp::socket& socket) {
    error_code ignored;
    socket.shutdown(asio::socket_base::shutdown_both, ignored);
    socket.close(ignored);
}

} // namespace

connection::connection(asio::io_context& io, const std::string& remoteAddress)
    : m_remoteAddress(remoteAddress)
    , m_client(io)
    , m_relay(io)
    , m_lookup(io.get_executor()) {}

void connection::start() {
    asio::async_read_until(m_client, asio::dynamic_buffer(m_head, kLongestHead), "\r\n\r\n",
                           [self = shared_from_this()](const error_code& error, std::size_t length) {
                               if (!error)
                                   self->handle_head(length);
                           });
}

void connection::handle_head(std::size_t length) {
    const auto wanted = destination::from_head(m_head.substr(0, length));
    if (!wanted)
        return;
    if (!wanted->tunnel)
        return find_target(*wanted);
    m_head.erase(0, length); // what follows it is for the destination
    asio::async_write(m_client, asio::buffer(kTunnelAnswer),
                      [self = shared_from_this(), wanted](const error_code& error, std::size_t) {
                          if (!error)
                              self->find_target(*wanted);
                      });
}

void connection::find_target(const destination& wanted) {
    const auto port = static_cast<unsigned short>(wanted.port);
    if (const std::uint32_t address = dns_cache::get_ip(wanted.host))
        return start_proxy({asio::ip::address_v4(address), port});
    look_up(wanted.host, port, [self = shared_from_this(), host = wanted.host](const tcp::endpoint& target) {
        dns_cache::put_ip(host, target.address().to_v4().to_uint());
        self->start_proxy(target);
    });
}

// Goes on with the host's IPv4 address, or ends the connection when it has none.
void connection::look_up(const std::string& host, int port,
                         const std::function<void(const tcp::endpoint&)>& found) {
    const auto answer = [self = shared_from_this(), found](const error_code&, const auto& endpoints) {
        for (const tcp::endpoint& endpoint : endpoints)
            if (endpoint.address().is_v4())
                return found(endpoint);
        self->close_all();
    };
    m_lookup.Start(host, std::to_string(port), answer);
}

void connection::start_proxy(const tcp::endpoint& target) {
    byte_store& bytes = m_toRelay.bytes;
    bytes.filled(asio::buffer_copy(bytes.room(), asio::buffer(MakePreamble(target))));
    bytes.filled(asio::buffer_copy(bytes.room(), asio::buffer(m_head)));
    m_head = {};
    read(m_toRelay);
    const std::size_t colon = m_remoteAddress.rfind(':');
    if (colon == std::string::npos)
        return close_all();
    look_up(m_remoteAddress.substr(0, colon), std::atoi(m_remoteAddress.c_str() + colon + 1),
            [self = shared_from_this()](const tcp::endpoint& server) { self->connect_to_server(server, 2); });
}

void connection::connect_to_server(const tcp::endpoint& server, int attempts) {
    m_relay.async_connect(server,
                          [self = shared_from_this(), this, server, attempts](const error_code& error) {
                              if (!m_client.is_open())
                                  return;
                              if (error && attempts == 1)
                                  return close_all();
                              if (error) {
                                  Close(m_relay);
                                  return connect_to_server(server, attempts - 1);
                              }
                              SendAtOnce(m_client);
                              SendAtOnce(m_relay);
                              m_toRelay.sink = receiver::connected;
                              write(m_toRelay);
                              read(m_toClient);
                          });
}

void connection::read(lane& lane) {
    if (lane.reading || lane.writing || !lane.from.is_open())
        return;
    const auto room = lane.bytes.room();
    if (room.size() == 0)
        return;
    lane.reading = true;
    lane.from.async_read_some(
        room, [self = shared_from_this(), this, &lane](const error_code& error, std::size_t count) {
            lane.reading = false;
            if (error)
                return &lane == &m_toRelay ? close_all() : close_server_and_waiting();
            lane.bytes.filled(count);
            write(lane);
            read(lane);
        });
}

void connection::write(lane& lane) {
    if (lane.writing)
        return;
    if (lane.sink == receiver::gone)
        lane.bytes.drop();
    if (lane.bytes.empty() || lane.sink == receiver::awaited)
        return;
    lane.writing = true;
    lane.to.async_write_some(lane.bytes.content(), [self = shared_from_this(), this,
                                                    &lane](const error_code& error, std::size_t count) {
        lane.writing = false;
        if (error && &lane == &m_toClient)
            return close_all();
        if (error)
            lane.sink = receiver::gone; // but what it has sent still arrives
        else
            lane.bytes.sent(count);
        write(lane);
        read(lane);
        close_client_when_served();
    });
}

void connection::close_server_and_waiting() {
    Close(m_relay);
    m_toRelay.sink = receiver::gone;
    write(m_toRelay);
    read(m_toRelay);
    close_client_when_served();
}

// The client is read until it closes, too: bytes that arrive at a closed socket would make it drop the last
// answer.
void connection::close_client_when_served() {
    error_code ignored;
    if (!m_relay.is_open() && m_toClient.bytes.empty())
        m_client.shutdown(tcp::socket::shutdown_send, ignored);
}

void connection::close_all() {
    Close(m_client);
    Close(m_relay);
    m_lookup.Cancel();
}

} // namespace TokenRelay
