#pragma once

namespace Varnu::PluginNS {

class CEMailAllNewEMail {
public:
    // Synchronises the current account's system folders and all that were opened once. UI thread.
    static void GetAllNewEMails();
};

} // namespace Varnu::PluginNS
