#pragma once

#include "Ferrykit/CppAPI/FileServerProtocol.pb.h"
#include "Ferrykit/TransferTask.h"

// Uploads one content in parts, a few of which are under way at a time. The server acknowledges the header,
// which it may find complete already, and each part. Messages are the ones of the kind of upload.
template <class Messages>
class CFileUploadClientT : public CTransferTask {
public:
    CFileUploadClientT(boost::asio::io_context& io, Callback callback, std::string key, std::string owner,
                       std::string content);

private:
    void _Ask() override;
    void _OnFrame(const Frame& frame) override;
    void __SendParts(std::int64_t lastAcknowledged);

    const std::string m_key;
    const std::string m_owner;
    const std::string m_content;
    const int m_parts;
    int m_next = 0; // part to send
};

struct SingleUploadMessages {
    using Part = FSSystem::ImageUploadRequestPart;
    using HeaderAck = FSSystem::ImageUploadRequestHeaderAck;
    using PartAck = FSSystem::ImageUploadRequestPartAck;
    static constexpr unsigned char kHeader = FrameType::UploadHeader;
    static constexpr unsigned char kHeaderAck = FrameType::UploadHeaderAck;
    static constexpr unsigned char kPart = FrameType::UploadPart;
    static constexpr bool kServerMayEnd = true;

    static FSSystem::ImageUploadRequestHeader MakeHeader(const std::string& key);
};

struct BatchUploadMessages {
    using Part = FSSystem::BatchUploadRequestPart;
    using HeaderAck = FSSystem::BatchUploadRequestHeaderAck;
    using PartAck = FSSystem::BatchUploadRequestPartAck;
    static constexpr unsigned char kHeader = FrameType::BatchHeader;
    static constexpr unsigned char kHeaderAck = FrameType::BatchHeader;
    static constexpr unsigned char kPart = FrameType::BatchPart;
    static constexpr bool kServerMayEnd = false;

    static FSSystem::BatchUploadRequestHeader MakeHeader(const std::string& key);
};

using CZQFileUploadClient = CFileUploadClientT<SingleUploadMessages>;
using CBatchFileUploadClient = CFileUploadClientT<BatchUploadMessages>;
