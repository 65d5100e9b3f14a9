#include "Ferrykit/TransferTask.h"

#include <boost/asio/post.hpp>

void CTransferTask::Start(const std::string& host, const std::string& port,
                          const std::function<void()>& ended) {
    m_whenEnded = ended;
    __LimitSilence(m_limits.connect, 17);
    m_link->Connect(host, port, weak_from_this());
}

void CTransferTask::Cancel() {
    m_cancelled = true;
    boost::asio::post(m_io, [link = m_link] { link->Close(); });
}

void CTransferTask::OnConnected() {
    if (!__IsActive())
        return;
    __LimitSilence(m_limits.answer, 18);
    _Ask();
}

void CTransferTask::OnData(const char* data, int length) {
    if (!__IsActive())
        return;
    __LimitSilence(m_limits.answer, 18);
    m_received.Append(data, length);
    while (__IsActive()) {
        const auto frame = m_received.Take();
        if (!frame) {
            if (const auto progress = m_received.GetProgress())
                _OnPartOfFrame(*progress);
            return;
        }
        _OnFrame(*frame);
    }
}

void CTransferTask::OnError(int code) {
    _Fail(code);
}

void CTransferTask::_Send(unsigned char type, const google::protobuf::MessageLite& message) {
    if (__IsActive())
        m_link->Send(MakeFrame(type, message));
}

void CTransferTask::_ReportProgress(unsigned total, unsigned done) {
    if (__IsActive() && m_callback)
        m_callback->OnProgress(total, done);
}

void CTransferTask::_Finish(const char* data, int length) {
    if (!__IsActive())
        return;
    __End();
    if (m_callback)
        m_callback->OnFinish(data, length);
}

void CTransferTask::_Fail(int code) {
    if (__IsActive())
        __EndWithError(code);
}

void CTransferTask::__EndWithError(int code) {
    __End();
    if (m_callback)
        m_callback->OnError(code);
}

void CTransferTask::__LimitSilence(std::chrono::seconds limit, int code) {
    m_timer.expires_after(limit);
    m_timer.async_wait([self = shared_from_this(), this, number = ++m_limit, code](const auto&) {
        if (number == m_limit)
            __EndWithError(code); // a cancelled transfer tells it, too
    });
}

void CTransferTask::__End() {
    m_ended = true;
    ++m_limit;
    m_timer.cancel();
    m_link->Close();
    m_whenEnded();
}
