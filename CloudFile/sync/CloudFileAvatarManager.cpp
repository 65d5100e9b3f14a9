#include "CloudFile/sync/CloudFileAvatarManager.h"

#include "CloudFile/sync/AvatarClients.h"
#include "CloudFile/sync/StoreAddresses.h"
#include "DllUIWrapper/helper/LazyInstance.h"
#include "DllUIWrapper/loop/IoThread.h"
#include "platform/json11/ParseOrNull.h"

#include <boost/asio/post.hpp>
#include <boost/make_shared.hpp>

namespace Varnu {
namespace {

using CloudFileNS::cloud_file_type_t;

constexpr const char* sBucketType[] = {"zorvan-avatar", "zorvan-offlinefile", "zorvan-themefile",
                                       "zorvan-robot"};

class CloudFileAvatarManagerImpl : public ICloudFileAvatarManager,
                                   public CLazyInstanceT<CloudFileAvatarManagerImpl> {
public:
    void Stop() override {
        m_stopped = true;
        m_thread.Stop();
    }

    void Upload(cloud_file_type_t type, const char* json, IMiniStream* stream,
                ICloudFileProgress* progress) override {
        CMiniComPointerT<IMemoryContent> content;
        if (stream && stream->QueryInterface("IMemoryContent", content.ReceiveVoid()))
            __Start<CAvatarUploadClient>("PUT", type, json, stream, progress);
    }

    void Download(cloud_file_type_t type, const char* json, IMiniStream*,
                  ICloudFileProgress* progress) override {
        __Start<CAvatarDownloadClient>("GET", type, json, nullptr, progress);
    }

private:
    template <class Client>
    void __Start(const char* method, cloud_file_type_t type, const char* json, IMiniStream* stream,
                 const CMiniComPointerT<ICloudFileProgress>& progress) {
        if (m_stopped)
            return;
        m_thread.Start();
        if (type >= std::size(sBucketType)) {
            if (progress)
                boost::asio::post(m_thread.GetIo(), [progress] { progress->OnError(0, EINVAL); });
            return;
        }
        const auto object = json11::ParseOrNull(json);
        const auto host = CloudFileNS::CStoreHost::Regional();
        const std::string path = StoreAddresses::MakePath(
            {sBucketType[type], object["fileMD5"].string_value(), object["fileName"].string_value()});
        const unsigned size = std::max(object["fileSize"].int_value(), 0);
        const auto client = boost::make_shared<Client>(
            m_thread.GetIo(), avatar_context_t{StoreAddresses::Sign(host, method, path), stream, path, size});
        client->SetCallback(progress);
        client->Connect(host);
    }

    bool m_stopped = false;
    CIoThread m_thread{"cloud.network.loop"};
};

} // namespace
} // namespace Varnu

ICloudFileAvatarManager* G::CloudFileAvatarManager() {
    return Varnu::CloudFileAvatarManagerImpl::GetInstancePtr();
}
