#pragma once

#include "CloudFile/sync/ClientSocket.h"

#include <boost/algorithm/string/trim.hpp>

#include <functional>

// The requests of a net disk: its listing, and the four of an upload in parts.
namespace Varnu {

// Hears how a listing or an upload goes, on the network thread.
class IUploadClientEvent {
public:
    virtual ~IUploadClientEvent() = default;
    virtual void OnProgress(unsigned long long done, unsigned long long total) = 0;
    virtual void OnError(const boost::system::error_code& error) = 0;
    virtual void OnFinished(int status, const std::string& body) = 0;
};

struct user_auth_context_t {
    std::string userId;
    std::string authorization;
};

struct file_auth_context_t {
    std::string authorization;
    std::string url; // the file's link
};

struct file_part_context_t {
    std::string authorization;
    std::string target;
    std::string_view body = {}; // kept by what the result function holds
};

// Errors go to the event sink, and so do replies unless there is a result function.
class CNetDiskClient : public CClientSocket {
public:
    using result_t = std::function<void(const http_reply_t&)>;

    void SetCallback(const boost::shared_ptr<IUploadClientEvent>& events) { m_events = events; }

protected:
    CNetDiskClient(boost::asio::io_context& io, request_t request, result_t result = {},
                   std::string_view body = {})
        : CClientSocket(io, std::move(request))
        , m_result(std::move(result))
        , m_body(body) {}

private:
    std::string_view _NextPiece() override { return std::exchange(m_body, {}); }

    void OnGotFullResponse(http_reply_t reply) override {
        boost::trim(reply.body);
        if (m_result)
            m_result(reply);
        else if (m_events)
            m_events->OnFinished(reply.status, reply.body);
    }

    void _HandleError(const error_code& error) override {
        if (m_events)
            m_events->OnError(error);
    }

    boost::shared_ptr<IUploadClientEvent> m_events;
    const result_t m_result;
    std::string_view m_body;
};

class CGetFilesClient : public CNetDiskClient {
public:
    CGetFilesClient(boost::asio::io_context& io, const user_auth_context_t& user)
        : CNetDiskClient(io, {"GET", "/?prefix=" + user.userId + "/", user.authorization, {}, "text/plain"}) {
    }
};

class CInitMultipartUploadClient : public CNetDiskClient {
public:
    CInitMultipartUploadClient(boost::asio::io_context& io, const file_auth_context_t& file,
                               const result_t& result)
        : CNetDiskClient(io, {"POST", file.url + "&uploads=", file.authorization}, result) {}
};

class CUploadPartClient : public CNetDiskClient {
public:
    CUploadPartClient(boost::asio::io_context& io, const file_part_context_t& part, const result_t& result)
        : CNetDiskClient(io, {"PUT", part.target, part.authorization, part.body.size()}, result, part.body) {}
};

class CListPartsClient : public CNetDiskClient {
public:
    CListPartsClient(boost::asio::io_context& io, const file_part_context_t& part, const result_t& result)
        : CNetDiskClient(io, {"GET", part.target, part.authorization}, result) {}
};

class CCompleteMultipartUploadClient : public CNetDiskClient {
public:
    CCompleteMultipartUploadClient(boost::asio::io_context& io, const file_part_context_t& part,
                                   const result_t& result)
        : CNetDiskClient(io, {"POST", part.target, part.authorization, part.body.size()}, result, part.body) {
    }
};

} // namespace Varnu
