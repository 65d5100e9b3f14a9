#pragma once

#include "FaceFetch/ImageCallback.h"
#include "platform/webwire/IHttpDownloader.h"

namespace Varnu {

// The HTTP component, started and without a proxy. Any thread.
class CHttpGetWrapper {
public:
    static boost::shared_ptr<CHttpGetWrapper> CreateNewClient() {
        return boost::make_shared<CHttpGetWrapper>();
    }
    CHttpGetWrapper();

    // `done` gets the body or the component's error code on its thread; without the component it fails at
    // once.
    void Get(const std::string& url, const ImageCallback& done);
    void Shutdown();

private:
    const CMiniComPointerT<IHttpDownloader> m_downloader;
};

} // namespace Varnu
