#pragma once

#include "CloudFile/StoreSettings.h"
#include "DllUIWrapper/loop/HostLookup.h"

#include <boost/asio/io_context.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/enable_shared_from_this.hpp>

#include <optional>

namespace Varnu {

struct http_reply_t {
    int status = 0; // 0 without a status line of HTTP/1.1
    std::string body;
    std::string eTag;
};

// One request to the object store over a connection of its own, which ends in exactly one call of
// OnGotFullResponse or _HandleError, on the thread of its io context. Its pending operations own it.
class CClientSocket : public boost::enable_shared_from_this<CClientSocket> {
public:
    virtual ~CClientSocket() = default;

    // Any thread.
    void Connect(const CloudFileNS::CStoreHost& host);

protected:
    using error_code = boost::system::error_code;

    struct request_t {
        std::string method;
        std::string target;
        std::string authorization;
        std::optional<unsigned long long> length = {}; // of the body, if there is one
        std::string contentType = "application/octet-stream";
    };

    CClientSocket(boost::asio::io_context& io, request_t request);

    // The body's next piece, valid until the next call; empty at its end.
    virtual std::string_view _NextPiece() { return {}; }
    // With any status.
    virtual void OnGotFullResponse(http_reply_t reply) = 0;
    virtual void _HandleError(const error_code& error) = 0;

private:
    void __OnHandleResolve(const error_code& error, const CHostLookup::Endpoints& endpoints);
    void OnConnected();
    void __WriteHeader();
    void __DoWrite(std::string_view piece);
    void __StartRecv();
    void OnRecvResult(std::size_t headLength);
    void __WatchSilence();
    auto __UpTo(std::size_t length);
    void __Fail(const error_code& error);
    bool __DoClose();

    const request_t m_request;
    boost::asio::ip::tcp::socket m_socket;
    CHostLookup m_lookup;
    boost::asio::steady_timer m_timer;
    std::chrono::steady_clock::time_point m_lastProgress;
    std::string m_authority, m_head, m_received;
    bool m_ended = false;
};

} // namespace Varnu
