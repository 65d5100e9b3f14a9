#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "DllUIWrapper/loop/IoThread.h"
#include "Ferrykit/FileUploadClientT.h"
#include "Ferrykit/TransferTable.h"
#include "Ferrykit/ZQFileDownloadClient.h"
#include "kernel/Extcore.h"

#include <boost/asio/post.hpp>

namespace {

class CZQFileBatchInfo : public CBaseMiniComImplT<CZQFileBatchInfo, IFileBatchInfo> {
public:
    void AddFile(const char* name, const char* content, int contentLength) override {
        FSSystem::MultiFileDataItemFormat& item = *m_files.add_items();
        item.set_name(name);
        item.set_content(content, contentLength);
    }

    std::string GetContent() const { return m_files.SerializeAsString(); }

private:
    FSSystem::MultiFileDataFormat m_files;
};

CTransferTask::Callback Hold(IFileClientCallback* callback) {
    if (callback)
        callback->AddRef();
    return {callback, [](IFileClientCallback* held) {
                if (held)
                    held->Release();
            }};
}

CTransferTask::Callback Borrow(IFileClientCallback* callback) {
    return {callback, [](IFileClientCallback*) {}};
}

class CSimpleFileClient : public CBaseMiniComImplT<CSimpleFileClient, ISimpleFileClient> {
public:
    ~CSimpleFileClient() override {
        Varnu::GuardedCall([this] { Stop(); }); // which fails when a callback gives the last reference back
        m_uploads->CancelAll();
        m_downloads->CancelAll();
    }

    void Start() override {
        if (!m_stopped)
            m_thread.Start();
    }
    void Stop() override {
        m_stopped = true;
        m_thread.Stop();
    }

    int Upload(const char* address, const char* fileKey, const char* owner, const char* content,
               int contentLength, IFileClientCallback* callback) override {
        return __Run(m_uploads, address,
                     [&io = m_thread.GetIo(), held = Hold(callback), key = std::string(fileKey),
                      owner = std::string(owner), content = std::string(content, contentLength)]() mutable {
                         return std::make_shared<CZQFileUploadClient>(io, held, key, owner,
                                                                      std::move(content));
                     });
    }

    int Download(const char* address, const char* fileKey, const char* owner,
                 IFileClientCallback* callback) override {
        return __Run(m_downloads, address,
                     [&io = m_thread.GetIo(), held = Hold(callback), key = std::string(fileKey),
                      owner = std::string(owner)] {
                         return std::make_shared<CZQFileDownloadClient>(io, held, key, owner);
                     });
    }

    int UploadBatch(const char* address, const char* owner, IFileBatchInfo* batch,
                    IFileClientCallback* callback) override {
        const auto* const files = dynamic_cast<CZQFileBatchInfo*>(batch);
        if (!files)
            return 0;
        return __Run(m_uploads, address,
                     [&io = m_thread.GetIo(), callback, owner = std::string(owner),
                      content = files->GetContent()]() mutable {
                         return std::make_shared<CBatchFileUploadClient>(
                             io, Borrow(callback), Varnu::UUIDHelper::RandomOne(), owner, std::move(content));
                     });
    }

    void CancelDownload(int taskId) override { m_downloads->Cancel(taskId); }
    void CancelUpload(int taskId) override { m_uploads->Cancel(taskId); }
    IFileBatchInfo* CreateBatchInfo() override { return new CZQFileBatchInfo; }

private:
    // Makes and runs the transfer on the client's thread.
    template <class MakeTask>
    int __Run(const std::shared_ptr<CTransferTable>& table, const std::string& address, MakeTask makeTask) {
        const std::size_t colon = address.find(':');
        if (colon == std::string::npos)
            return 0;
        const int id = ++m_lastId;
        boost::asio::post(
            m_thread.GetIo(),
            [table, id, host = address.substr(0, colon), port = address.substr(colon + 1),
             makeTask = std::move(makeTask)]() mutable { table->Run(id, makeTask(), host, port); });
        return id;
    }

    Varnu::CIoThread m_thread{"file.client"};
    std::atomic<bool> m_stopped = false;
    std::atomic<int> m_lastId = 0;
    const std::shared_ptr<CTransferTable> m_uploads = std::make_shared<CTransferTable>();
    const std::shared_ptr<CTransferTable> m_downloads = std::make_shared<CTransferTable>();
};

EXTCORE_REGISTER(CSimpleFileClient, "com.varnu.fileclient");

} // namespace
