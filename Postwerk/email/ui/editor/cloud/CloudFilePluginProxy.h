#pragma once

#include "CloudFile/ICloudFile.h"

#include <string>

namespace Varnu::PluginNS {

// The way to the cloud file plug-in's windows. UI thread.
class ICloudFilePluginProxy {
public:
    virtual ~ICloudFilePluginProxy() = default;

    // Null when the plug-in is missing or the settings name no store; what leads there is then hidden.
    virtual ICloudFilePlugin* GetPlugin() = 0;
    // The cloud files of the account with that folder, to look at.
    virtual void ShowForm(const std::string& folder) = 0;
};

} // namespace Varnu::PluginNS

namespace G {
Varnu::PluginNS::ICloudFilePluginProxy* CloudFilePluginProxy();
} // namespace G
