#pragma once

#include "DllUIWrapper/helper/SystemSettings.h"

namespace CloudFileNS {

// One of the object store's hosts, as the system's settings name it. Any thread.
class CStoreHost {
public:
    static CStoreHost Front() { return CStoreHost("cloudFileHost"); }      // of the net disks
    static CStoreHost Regional() { return CStoreHost("cloudRegionHost"); } // of avatars and themes

    static const std::string& GetAccessKey() { return __Get("cloudAccessKey"); }
    static const std::string& GetSecretKey() { return __Get("cloudSecretKey"); }

    // Without a host and both keys nothing is sent, and nothing is offered.
    bool IsSet() const { return !m_name.empty() && !GetAccessKey().empty() && !GetSecretKey().empty(); }
    const std::string& GetName() const { return m_name; }
    int GetPort() const { return m_port; }
    // As an address and the line "Host:" have it.
    std::string GetAuthority() const {
        return m_port == kHttpPort ? m_name : m_name + ":" + std::to_string(m_port);
    }

private:
    static constexpr int kHttpPort = 80;

    explicit CStoreHost(const char* setting) : m_name(__Get(setting)) {
        if (const int port = Varnu::CSystemSettings::Get("cloudPort").int_value(); port > 0)
            m_port = port;
    }
    static const std::string& __Get(const char* name) {
        return Varnu::CSystemSettings::Get(name).string_value();
    }

    std::string m_name;
    int m_port = kHttpPort;
};

} // namespace CloudFileNS
