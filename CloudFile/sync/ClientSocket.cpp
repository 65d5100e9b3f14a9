#include "CloudFile/sync/ClientSocket.h"

#include "CloudFile/sync/BceAuthentication.h"

#include <boost/algorithm/string.hpp>
#include <boost/asio/post.hpp>
#include <boost/asio/read.hpp>
#include <boost/asio/read_until.hpp>
#include <boost/asio/write.hpp>

#include <charconv>
#include <sstream>

namespace Varnu {
namespace {

namespace asio = boost::asio;
using Clock = std::chrono::steady_clock;

constexpr std::string_view kHttpResponse = "HTTP/1.1 ",
                           kContentLengthKey = "Content-Length:", kETag = "ETag:";
constexpr std::size_t kLongestHead = 64 << 10, kLongestBody = 256 << 20;

// How long nothing may move before the store counts as stalled.
Clock::duration Patience() {
    const double seconds = CSystemSettings::Get("cloudTimeoutSeconds").number_value();
    return std::chrono::milliseconds(seconds > 0 ? std::int64_t(seconds * 1000) : 60'000);
}

// The leading digits; 0 without any, and nothing when they are too many.
std::optional<int> Number(const std::string& text) {
    int number = 0;
    if (std::from_chars(text.data(), text.data() + text.size(), number).ec == std::errc::result_out_of_range)
        return std::nullopt;
    return std::max(number, 0);
}

// Gives the body's length.
std::optional<int> ReadHead(const std::string& head, http_reply_t& reply) {
    std::optional<int> length = 0;
    std::istringstream lines(head);
    for (std::string line; getline(lines, line);) {
        const auto after = [&](std::string_view key) { return boost::trim_copy(line.substr(key.size())); };
        if (line.starts_with(kHttpResponse))
            reply.status = Number(after(kHttpResponse)).value_or(0);
        else if (line.starts_with(kContentLengthKey))
            length = Number(after(kContentLengthKey));
        else if (line.starts_with(kETag))
            reply.eTag = boost::erase_all_copy(after(kETag), "\"");
    }
    return length;
}

} // namespace

CClientSocket::CClientSocket(asio::io_context& io, request_t request)
    : m_request(std::move(request))
    , m_socket(io)
    , m_lookup(io.get_executor())
    , m_timer(io) {}

void CClientSocket::Connect(const CloudFileNS::CStoreHost& host) {
    asio::post(m_socket.get_executor(), [this, self = shared_from_this(), host] {
        if (!host.IsSet())
            return __Fail(asio::error::host_not_found);
        m_authority = host.GetAuthority();
        m_lastProgress = Clock::now();
        __WatchSilence();
        m_lookup.Start(
            host.GetName(), std::to_string(host.GetPort()),
            [this, self](const auto& error, const auto& found) { __OnHandleResolve(error, found); });
    });
}

void CClientSocket::__OnHandleResolve(const error_code& error, const CHostLookup::Endpoints& endpoints) {
    if (error || m_ended)
        return __Fail(error);
    m_socket.async_connect(endpoints.front(), [this, self = shared_from_this()](const error_code& error) {
        error ? __Fail(error) : OnConnected();
    });
}

void CClientSocket::OnConnected() {
    error_code ignored;
    m_socket.set_option(asio::ip::tcp::no_delay(true), ignored);
    __WriteHeader();
    __StartRecv();
}

// The condition for a transfer of that many bytes; it sees each step of it.
auto CClientSocket::__UpTo(std::size_t length) {
    return [this, length](const error_code& error, std::size_t done) {
        m_lastProgress = Clock::now();
        return error ? 0 : length - done;
    };
}

void CClientSocket::__WriteHeader() {
    m_head = m_request.method + " " + m_request.target + " HTTP/1.1\r\nHost: " + m_authority +
             "\r\nx-bce-date: " + ___GetUTCTime() + "\r\nAuthorization: " + m_request.authorization +
             "\r\nContent-Type: " + m_request.contentType + "\r\n";
    if (m_request.length)
        m_head += "Content-Length: " + std::to_string(*m_request.length) + "\r\n";
    m_head += "\r\n";
    __DoWrite(m_head);
}

// A failure is left to the reader: a store that hangs up early may have said why.
void CClientSocket::__DoWrite(std::string_view piece) {
    if (piece.empty())
        return;
    asio::async_write(m_socket, asio::buffer(piece), __UpTo(piece.size()),
                      [this, self = shared_from_this()](const error_code& error, std::size_t) {
                          if (!error && !m_ended)
                              __DoWrite(_NextPiece());
                      });
}

void CClientSocket::__StartRecv() {
    asio::async_read_until(m_socket, asio::dynamic_buffer(m_received, kLongestHead), "\r\n\r\n",
                           [this, self = shared_from_this()](const error_code& error, std::size_t length) {
                               error ? __Fail(error) : OnRecvResult(length);
                           });
}

void CClientSocket::OnRecvResult(std::size_t headLength) {
    http_reply_t reply;
    const auto announced = ReadHead(m_received.substr(0, headLength), reply);
    if (!announced || static_cast<std::size_t>(*announced) > kLongestBody)
        return __Fail(asio::error::message_size);
    const std::size_t length = *announced;
    m_received = m_received.substr(headLength, length);
    asio::async_read(m_socket, asio::dynamic_buffer(m_received, length), __UpTo(length - m_received.size()),
                     [this, self = shared_from_this(), reply](const error_code& error, std::size_t) mutable {
                         if (error)
                             return __Fail(error);
                         reply.body = std::move(m_received);
                         if (__DoClose())
                             OnGotFullResponse(std::move(reply));
                     });
}

void CClientSocket::__WatchSilence() {
    m_timer.expires_at(m_lastProgress + Patience());
    m_timer.async_wait([this, self = shared_from_this(), seen = m_lastProgress](const error_code&) {
        if (!m_ended)
            m_lastProgress == seen ? __Fail(asio::error::timed_out) : __WatchSilence();
    });
}

void CClientSocket::__Fail(const error_code& error) {
    if (__DoClose())
        _HandleError(error);
}

// False when the request had ended before.
bool CClientSocket::__DoClose() {
    error_code ignored;
    m_socket.close(ignored);
    m_lookup.Cancel();
    m_timer.cancel();
    return !std::exchange(m_ended, true);
}

} // namespace Varnu
