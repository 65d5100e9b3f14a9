#pragma once

#include "CloudFile/ICloudFile.h"
#include "CloudFile/sync/ClientSocket.h"

// The two requests that move a single object.
namespace Varnu {

struct avatar_context_t {
    std::string authorization;
    CMiniComPointerT<IMiniStream> stream; // this and the size for uploads
    std::string path;
    unsigned long long fileSize = 0;
};

class CAvatarClient : public CClientSocket {
public:
    void SetCallback(const CMiniComPointerT<ICloudFileProgress>& callback) { m_callback = callback; }

protected:
    using CClientSocket::CClientSocket;

private:
    void OnGotFullResponse(http_reply_t reply) override {
        if (m_callback)
            m_callback->OnFinish(reply.status, reply.body.data(), int(reply.body.size()));
    }

    void _HandleError(const error_code& error) override {
        if (m_callback)
            m_callback->OnError(0, error.value());
    }

    CMiniComPointerT<ICloudFileProgress> m_callback;
};

class CAvatarUploadClient : public CAvatarClient {
public:
    CAvatarUploadClient(boost::asio::io_context& io, const avatar_context_t& object)
        : CAvatarClient(io, {"PUT", object.path, object.authorization, object.fileSize})
        , m_stream(object.stream) {}

private:
    std::string_view _NextPiece() override {
        const int length = m_stream->Read(m_chunkBuffer, sizeof m_chunkBuffer);
        return {m_chunkBuffer, std::size_t(std::max(length, 0))};
    }

    const CMiniComPointerT<IMiniStream> m_stream;
    char m_chunkBuffer[4096];
};

class CAvatarDownloadClient : public CAvatarClient {
public:
    CAvatarDownloadClient(boost::asio::io_context& io, const avatar_context_t& object)
        : CAvatarClient(io, {"GET", object.path, object.authorization}) {}
};

} // namespace Varnu
