#pragma once

#include "Ferrykit/TransferTask.h"

// Asks for one file, which comes as one frame.
class CZQFileDownloadClient : public CTransferTask {
public:
    CZQFileDownloadClient(boost::asio::io_context& io, Callback callback, std::string key, std::string owner);

private:
    void _Ask() override;
    void _OnFrame(const Frame& frame) override;
    void _OnPartOfFrame(const CFrameReader::Progress& progress) override;

    const std::string m_key;
    const std::string m_owner;
};
