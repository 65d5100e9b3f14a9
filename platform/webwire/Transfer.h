#pragma once

#include "kernel/MiniStream.h"
#include "platform/webwire/IHttpDownloader.h"

#include <curl/curl.h>

#include <string>

namespace Webwire {

// One request with its limits. Only the downloader's thread uses it once it is made.
class Transfer {
public:
    Transfer(const char* url, const std::string& proxy, IMiniStream* out, IHttpDownloadCallback* callback);
    ~Transfer() { curl_easy_cleanup(m_curl); }
    Transfer(const Transfer&) = delete;

    CURL* GetHandle() const { return m_curl; }
    void TellStart() { m_callback->OnDownloadStart(); }
    void TellEnd(CURLcode result);

private:
    static std::size_t Write(char* data, std::size_t, std::size_t size, void* transfer);

    CURL* const m_curl = curl_easy_init();
    const CMiniComPointerT<IMiniStream> m_out;
    const CMiniComPointerT<IHttpDownloadCallback> m_callback;
    std::size_t m_received = 0;
};

// For tests, whose web servers run on this computer.
void AllowLoopback(bool allow);
void Trust(const std::string& certificateFile);

} // namespace Webwire
