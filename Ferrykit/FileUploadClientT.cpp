#include "Ferrykit/FileUploadClientT.h"

#include <algorithm>

namespace {

constexpr std::size_t kPartSize = 4096;
constexpr int kPartsUnderWay = 4;
constexpr std::chrono::seconds kConnectLimit(30);
constexpr std::chrono::seconds kAnswerLimit(160);

} // namespace

template <class Messages>
CFileUploadClientT<Messages>::CFileUploadClientT(boost::asio::io_context& io, Callback callback,
                                                 std::string key, std::string owner, std::string content)
    : CTransferTask(io, std::move(callback), {kConnectLimit, kAnswerLimit})
    , m_key(std::move(key))
    , m_owner(std::move(owner))
    , m_content(std::move(content))
    , m_parts(static_cast<int>((m_content.size() + kPartSize - 1) / kPartSize)) {}

// Of an empty content the server hears nothing.
template <class Messages>
void CFileUploadClientT<Messages>::_Ask() {
    if (m_parts == 0)
        return;
    auto header = Messages::MakeHeader(m_key);
    header.set_owner(m_owner);
    header.set_upload_key(m_key);
    header.set_part_count(m_parts);
    _Send(Messages::kHeader, header);
}

template <class Messages>
void CFileUploadClientT<Messages>::_OnFrame(const Frame& frame) {
    if (frame.type == Messages::kHeaderAck) {
        typename Messages::HeaderAck ack;
        if (!ReadMessage(frame.body, ack))
            return _Fail(19);
        if (ack.complete())
            return _Finish(nullptr, 0);
        m_next = 0;
        return __SendParts(-1);
    }
    if (frame.type == Messages::kPart) {
        typename Messages::PartAck ack;
        if (!ReadMessage(frame.body, ack))
            return _Fail(19);
        _ReportProgress(m_parts, ack.index() + 1u);
        if (ack.index() == m_parts - 1)
            return _Finish(nullptr, 0);
        return __SendParts(ack.index());
    }
    if (Messages::kServerMayEnd && frame.type == FrameType::UploadEnd)
        return _Finish(nullptr, 0);
    _Fail(16);
}

template <class Messages>
void CFileUploadClientT<Messages>::__SendParts(std::int64_t lastAcknowledged) {
    const std::int64_t end = std::min<std::int64_t>(m_parts, lastAcknowledged + kPartsUnderWay + 1);
    for (; m_next < end; ++m_next) {
        typename Messages::Part part;
        part.set_upload_key(m_key);
        part.set_index(m_next);
        part.set_data(m_content.substr(m_next * kPartSize, kPartSize));
        _Send(Messages::kPart, part);
    }
}

FSSystem::ImageUploadRequestHeader SingleUploadMessages::MakeHeader(const std::string& key) {
    FSSystem::ImageUploadRequestHeader header;
    if (!key.empty())
        header.set_file_key(key);
    header.set_option_flag(false);
    header.set_format("jpg");
    return header;
}

FSSystem::BatchUploadRequestHeader BatchUploadMessages::MakeHeader(const std::string&) {
    return {};
}

template class CFileUploadClientT<SingleUploadMessages>;
template class CFileUploadClientT<BatchUploadMessages>;
