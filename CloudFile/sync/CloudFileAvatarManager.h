#pragma once

#include "CloudFile/ICloudFile.h"

// The one manager behind all ICloudFileManager components, with a network thread of its own.
class ICloudFileAvatarManager {
public:
    virtual ~ICloudFileAvatarManager() = default;

    virtual void Stop() = 0;
    virtual void Upload(CloudFileNS::cloud_file_type_t type, const char* json, IMiniStream* stream,
                        ICloudFileProgress* progress) = 0;
    virtual void Download(CloudFileNS::cloud_file_type_t type, const char* json, IMiniStream* stream,
                          ICloudFileProgress* progress) = 0;
};

namespace G {
ICloudFileAvatarManager* CloudFileAvatarManager();
} // namespace G
