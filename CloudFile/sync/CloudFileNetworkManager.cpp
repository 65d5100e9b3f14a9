#include "CloudFile/sync/CloudFileNetworkManager.h"

#include "CloudFile/sync/MultipartUpload.h"
#include "CloudFile/sync/NetDiskEvents.h"
#include "CloudFile/sync/StoreAddresses.h"
#include "DllUIWrapper/loop/IoThread.h"

#include <boost/make_shared.hpp>

#include <mutex>
#include <unordered_map>

namespace Varnu {
namespace {

class CloudFileNetworkManagerImpl : public ICloudFileNetworkManager {
public:
    using ICloudFileNetworkManager::ICloudFileNetworkManager;

    void UploadFile(const record_ptr& record) override {
        if (!_Check())
            return;
        const std::lock_guard lock(m_mutex);
        auto& entry = m_uploads[record->m_guid];
        if (const auto earlier = entry.lock(); earlier && earlier->IsRunning())
            return;
        GetContext()->CloudFileInfoManager()->SetItemState(record->m_guid, Bean::cloudfile_uploading);
        const auto upload = boost::make_shared<MultipartUploadImpl>(GetContext(), m_thread.GetIo());
        upload->MultipartUpload(
            record, boost::make_shared<CInitMultipartUploadCallback>(GetContext(), record->m_guid));
        entry = upload;
    }

    void ListFile(const list_callback_t& callback) override {
        if (!_Check())
            return;
        const auto host = CloudFileNS::CStoreHost::Front();
        const std::string userId = GetContext()->GetUserId();
        const auto client = boost::make_shared<CGetFilesClient>(
            m_thread.GetIo(),
            user_auth_context_t{userId, StoreAddresses::Sign(host, "GET", "", "prefix=" + userId + "/")});
        client->SetCallback(boost::make_shared<CGetFilesCallback>(callback));
        client->Connect(host);
    }

    void CancelUpload(const std::string& guid) override {
        const std::lock_guard lock(m_mutex);
        if (const auto entry = m_uploads.extract(guid))
            if (const auto upload = entry.mapped().lock())
                upload->Close();
    }

    void CancelAllUploads() override {
        const std::lock_guard lock(m_mutex);
        for (const auto& [guid, entry] : std::exchange(m_uploads, {}))
            if (const auto upload = entry.lock())
                upload->Close();
    }

    void Stop() override {
        m_stopped = true;
        m_thread.Stop();
    }

private:
    // Whether the thread runs now.
    bool _Check() {
        if (!m_stopped)
            m_thread.Start();
        return !m_stopped;
    }

    bool m_stopped = false;
    std::mutex m_mutex;
    std::unordered_map<std::string, boost::weak_ptr<MultipartUploadImpl>> m_uploads;
    CIoThread m_thread{"cloud.network.loop"};
};

} // namespace

boost::shared_ptr<ICloudFileNetworkManager> ICloudFileNetworkManager::CreateOne(const context_ptr& context) {
    return boost::make_shared<CloudFileNetworkManagerImpl>(context);
}

} // namespace Varnu
