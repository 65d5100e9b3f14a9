#pragma once

#include "CloudFile/context/EMailContext.h"
#include "CloudFile/manager/CloudFileInfoBean.h"
#include "CloudFile/sync/NetDiskClients.h"
#include "DllUIWrapper/helper/BaseContextObject.h"

#include <atomic>
#include <fstream>

namespace Varnu {

// Sends one file to the store, part by part, and notes in its record how far it has come, so that a later
// upload goes on from there. Its pending request owns it. It works on the thread of the io context, and ends
// in one OnFinished or OnError. Its own errors are of the generic category:
//
//     bad_file_descriptor     the file can't be read, or isn't the record's any more
//     connection_refused      a status other than 200
//     bad_message, io_error   a reply that is empty, or not what was asked for
class MultipartUploadImpl : public boost::enable_shared_from_this<MultipartUploadImpl>,
                            public CBaseContextObject,
                            public IUploadClientEvent {
public:
    MultipartUploadImpl(const context_ptr& context, boost::asio::io_context& io);

    // These three from any thread.
    void MultipartUpload(const record_ptr& record, const boost::shared_ptr<IUploadClientEvent>& events);
    // Nothing more is sent, stored or reported.
    void Close() { m_ended = true; }
    bool IsRunning() const { return !m_ended; }

private:
    using step_t = void (MultipartUploadImpl::*)(const http_reply_t&);

    void OnProgress(unsigned long long done, unsigned long long total) override;
    void OnError(const boost::system::error_code& error) override;
    void OnFinished(int status, const std::string& body) override;

    void __Start();
    void __InitiateMultipartUpload();
    void __OnInitiated(const http_reply_t& reply);
    void __PrepareUpload();
    void __UploadPart();
    void __OnPartUploaded(const http_reply_t& reply);
    void __ListParts();
    void __OnPartsListed(const http_reply_t& reply);
    void __CompleteMultipartUpload();
    void __OnCompleted(const http_reply_t& reply);

    template <class Client, class Request>
    void __Send(const Request& request, step_t next);
    file_part_context_t __Request(const char* method, const std::string& before,
                                  const std::string& after = {});
    bool __IsAccepted(const http_reply_t& reply);
    std::optional<json11::Json> __Parse(const http_reply_t& reply);
    void __Fail(boost::system::errc::errc_t error);
    void __SetSentParts(int count);
    unsigned long long __GetSentBytes() const;

    boost::asio::io_context& m_io;
    const CloudFileNS::CStoreHost m_host = CloudFileNS::CStoreHost::Front();
    record_ptr m_record;
    boost::shared_ptr<IUploadClientEvent> m_events;
    std::string m_path, m_uploadId;
    int m_totalParts = 0, m_sentParts = 0;
    bool m_isResumed = false; // the store may have dropped what it had
    std::ifstream m_file;
    std::optional<std::pair<unsigned long long, std::time_t>> m_fileState; // length and last change
    std::string m_body;                                                    // of the request under way
    std::atomic<bool> m_ended = false;
};

} // namespace Varnu
