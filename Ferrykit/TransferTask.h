#pragma once

#include "Ferrykit/BlockedSockLink.h"
#include "Ferrykit/Frame.h"
#include "Ferrykit/ISimpleFileClient.h"

#include <atomic>
#include <boost/asio/steady_timer.hpp>
#include <chrono>
#include <functional>

// What every transfer is: a connection of its own to the server, limits on the server's silence, and one
// outcome for the callback. Runs on the client's thread.
class CTransferTask : public ISockLinkEvent, public std::enable_shared_from_this<CTransferTask> {
public:
    using Callback = std::shared_ptr<IFileClientCallback>; // may be empty

    // `ended` is called before the callback hears of the outcome.
    void Start(const std::string& host, const std::string& port, const std::function<void()>& ended);
    // Ends the traffic, on any thread. The callback still hears when the server's time is up.
    void Cancel();

    void OnData(const char* data, int length) override;
    void OnConnected() override;
    void OnError(int code) override;

protected:
    struct Limits {
        std::chrono::seconds connect;
        std::chrono::seconds answer;
    };

    CTransferTask(boost::asio::io_context& io, Callback callback, Limits limits)
        : m_io(io)
        , m_callback(std::move(callback))
        , m_limits(limits)
        , m_timer(io) {}

    virtual void _Ask() = 0; // there is a connection now
    virtual void _OnFrame(const Frame& frame) = 0;
    virtual void _OnPartOfFrame(const CFrameReader::Progress&) {}

    // None of these does anything once the transfer has ended or was cancelled, which may happen in a
    // callback.
    void _Send(unsigned char type, const google::protobuf::MessageLite& message);
    void _ReportProgress(unsigned total, unsigned done);
    void _Finish(const char* data, int length);
    void _Fail(int code);

private:
    bool __IsActive() const { return !m_ended && !m_cancelled; }
    void __LimitSilence(std::chrono::seconds limit, int code);
    void __EndWithError(int code);
    void __End();

    boost::asio::io_context& m_io;
    const Callback m_callback;
    const Limits m_limits;
    std::function<void()> m_whenEnded;
    const std::shared_ptr<CBlockedSockLink> m_link = std::make_shared<CBlockedSockLink>(m_io);
    CFrameReader m_received;
    boost::asio::steady_timer m_timer;
    unsigned m_limit = 0; // counts the limits: an expired one may be late
    bool m_ended = false;
    std::atomic<bool> m_cancelled = false;
};
