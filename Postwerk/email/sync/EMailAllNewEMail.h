#pragma once

namespace Varnu::PluginNS {

class CEMailAllNewEMail {
public:
    // Synchronises the system folders of the current account anew. UI thread.
    static void GetAllNewEMails();
};

} // namespace Varnu::PluginNS
