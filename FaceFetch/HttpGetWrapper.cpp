#include "FaceFetch/HttpGetWrapper.h"

#include "DllUIWrapper/helper/file/MemoryFileStream.h"
#include "kernel/Extcore.h"

namespace Varnu {
namespace {

class GravatarCallback : public CBaseMiniComImplT<GravatarCallback, IHttpDownloadCallback> {
public:
    GravatarCallback(const boost::shared_ptr<std::string>& body, const ImageCallback& done)
        : m_body(body)
        , m_done(done) {}

    void OnDownloadError(int code) override { m_done(code, nullptr); }
    void OnDownloadFinished() override { m_done(0, ToImageBytes(*m_body)); }

private:
    const boost::shared_ptr<std::string> m_body;
    const ImageCallback m_done;
};

} // namespace

CHttpGetWrapper::CHttpGetWrapper()
    : m_downloader(ExtcoreNS::CreateComponent<IHttpDownloader>(kHttpDownloaderId)) {
    if (!m_downloader)
        return;
    m_downloader->SetProxyInfo("", nullptr, 0);
    m_downloader->Start();
}

void CHttpGetWrapper::Get(const std::string& url, const ImageCallback& done) {
    if (!m_downloader)
        return done(1, nullptr);
    const auto body = boost::make_shared<std::string>();
    m_downloader->Get(url.c_str(), new CMemoryFileStream(body), new GravatarCallback(body, done));
}

void CHttpGetWrapper::Shutdown() {
    if (m_downloader)
        m_downloader->Shutdown();
}

} // namespace Varnu
