#pragma once

#include <vector>

namespace Varnu::PluginNS {

// What is fetched beyond the headers of new mail. On the desktop: everything. Any thread.
class IPCSyncPolicy {
public:
    bool IsNeedSyncEMailText(int /*folderId*/) const { return true; }
    bool IsNeedSyncEMailAttachment(int /*folderId*/) const { return true; }
    void Check(const std::vector<int>& /*linkIds*/) const {}

    // The program doesn't call what follows.
    bool IsViewThenDownload() const { return true; }
    bool IsNeedSyncAll(int /*folderId*/) const { return true; }
};

} // namespace Varnu::PluginNS

namespace G {

inline const Varnu::PluginNS::IPCSyncPolicy* PCSyncPolicy() {
    static const Varnu::PluginNS::IPCSyncPolicy policy;
    return &policy;
}

} // namespace G
