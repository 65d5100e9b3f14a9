#pragma once

#include "platform/viewkit/Images.h"

#include <string>
#include <vector>

namespace Varnu::PluginNS {

// The desktop's icons for types of files. Each is asked for once and then kept as a PNG file in the data
// folder. Extensions are UTF-8, with or without their dot, and may come from outside. UI thread.
class IEMailShellIconManager {
public:
    void Check(const std::vector<std::string>& extensions);
    CMiniComPointerT<ZQ::Services::INativeImage> GetIconByExt(const std::string& extension); // may be null
    // The bytes are empty when there is no icon.
    bool GetIconBufferByExt(const std::string& extension, std::string& bytes);
};

} // namespace Varnu::PluginNS

namespace G {
Varnu::PluginNS::IEMailShellIconManager* EMailShellIconManager();
} // namespace G
