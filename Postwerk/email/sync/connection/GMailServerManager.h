#pragma once

#include <boost/shared_ptr.hpp>

#include <string>

namespace Varnu::PluginNS {

// A relay server. Its addresses are "host:port", and empty when the system has no relay.
struct email_server_t {
    std::string serverid, imap, smtp;
};

// Chooses the relay server through which all accounts go that ask for one. Any thread.
class IGMailServerManager {
public:
    // One that chooses from the list at this plain or packed path.
    static boost::shared_ptr<IGMailServerManager> CreateNew(const std::wstring& listPath);
    virtual ~IGMailServerManager() = default;

    // The one in use while it is on the list, else another. Always true.
    virtual bool GetBestServerInfo(email_server_t& server) = 0;
    // The next choice avoids the one in use.
    virtual void ReportServerError() = 0;
    void ReportServerError(const std::string& /*serverId*/) { ReportServerError(); }

    // The program doesn't call what follows.

    // Keeps the choice for the next run.
    virtual void SaveConfig() = 0;
};

} // namespace Varnu::PluginNS

namespace G {
Varnu::PluginNS::IGMailServerManager* GMailServerManager();
} // namespace G
