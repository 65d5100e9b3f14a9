#pragma once

#include "CloudFile/ICloudFile.h"

#include <string>

namespace Varnu::Network {

// Moves single objects to and from the cloud store. One thread at a time; `progress` hears of the end on the
// plug-in's thread.
class CCloudFileClient {
public:
    void Start();
    // Ends all transfers of the process for good: at quit only.
    void Stop();

    // 0, or -1 without the plug-in, before Start and after Stop. `progress` then hears nothing.
    int Upload(const std::string& name, const void* data, int size, ICloudFileProgress* progress,
               CloudFileNS::cloud_file_type_t type);
    int Download(const std::string& name, ICloudFileProgress* progress, CloudFileNS::cloud_file_type_t type);

private:
    CMiniComPointerT<ICloudFileManager> m_manager;
};

} // namespace Varnu::Network
