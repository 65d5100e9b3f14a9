#include "Ferrykit/ZQFileDownloadClient.h"

#include "Ferrykit/CppAPI/FileServerProtocol.pb.h"

namespace {

constexpr std::chrono::seconds kConnectLimit(20);
constexpr std::chrono::seconds kAnswerLimit(30);

} // namespace

CZQFileDownloadClient::CZQFileDownloadClient(boost::asio::io_context& io, Callback callback, std::string key,
                                             std::string owner)
    : CTransferTask(io, std::move(callback), {kConnectLimit, kAnswerLimit})
    , m_key(std::move(key))
    , m_owner(std::move(owner)) {}

void CZQFileDownloadClient::_Ask() {
    FSSystem::ImageDownloadRequest request;
    request.set_owner(m_owner);
    request.set_file_key(m_key);
    request.set_option_flag(false);
    _Send(FrameType::DownloadRequest, request);
}

void CZQFileDownloadClient::_OnPartOfFrame(const CFrameReader::Progress& progress) {
    _ReportProgress(static_cast<unsigned>(progress.expected), static_cast<unsigned>(progress.received));
}

void CZQFileDownloadClient::_OnFrame(const Frame& frame) {
    FSSystem::ImageDownloadResult result;
    if (frame.type != FrameType::DownloadResult || !ReadMessage(frame.body, result))
        return _Fail(16);
    _Finish(result.content().data(), static_cast<int>(result.content().size()));
}
