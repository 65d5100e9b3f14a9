/*
 * Hands uploads and downloads to the cloud file component, which exists only between Start and
 * Stop. Outside that time a transfer returns -1 and its callback isn't called, so that the caller
 * has to end it.
 */
#include "Postwerk/avatar/CloudFileClient.h"

#include "DllUIWrapper/helper/file/MemoryFileStream.h"
#include "kernel/Extcore.h"
#include "platform/json11/Json.h"

#include <boost/make_shared.hpp>

namespace Varnu::Network {
namespace {

// The name serves as both id and file name. A download passes 0 as the size.
std::string Describe(const std::string& name, int size) {
    const json11::Json object =
        json11::Json::object{{"fileId", name}, {"fileMD5", "public"}, {"fileName", name}, {"fileSize", size}};
    return object.dump();
}

} // namespace

// A second call changes nothing once the component exists; if creating it failed, the next call
// tries again.
void CCloudFileClient::Start() {
    if (!m_manager)
        m_manager = ExtcoreNS::CreateComponent<ICloudFileManager>(kCloudFileManagerId);
}

void CCloudFileClient::Stop() {
    if (m_manager)
        m_manager->Stop();
    m_manager.Reset();
}

int CCloudFileClient::Upload(const std::string& name, const void* data, int size,
                             ICloudFileProgress* progress, CloudFileNS::cloud_file_type_t type) {
    if (!m_manager)
        return -1;
    const auto* const bytes = static_cast<const char*>(data);
    // The stream gets its own copy, so that the caller's bytes needn't outlive this call.
    const CMiniComPointerT<IMiniStream> stream =
        new CMemoryFileStream(boost::make_shared<std::string>(bytes, bytes + size));
    m_manager->Upload(type, Describe(name, size).c_str(), stream.Get(), progress);
    return 0;
}

int CCloudFileClient::Download(const std::string& name, ICloudFileProgress* progress,
                               CloudFileNS::cloud_file_type_t type) {
    if (!m_manager)
        return -1;
    m_manager->Download(type, Describe(name, 0).c_str(), nullptr, progress);
    return 0;
}

} // namespace Varnu::Network
