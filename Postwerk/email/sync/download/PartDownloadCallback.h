#pragma once

#include <cstdint>
#include <string>

namespace Varnu::PluginNS {

// Shows how the download of one part goes, in the bar under the reading column. UI thread.
class CPartDownloadCallback {
public:
    explicit CPartDownloadCallback(const std::string& displayName);

    void Show() { m_show = true; } // somebody waits for it
    void OnProgress(int bytesSinceLastCall, int total);
    void OnFinish() const;
    void OnError() const;

private:
    std::wstring m_name;
    bool m_show = false;
    std::int64_t m_received = 0;
};

} // namespace Varnu::PluginNS
