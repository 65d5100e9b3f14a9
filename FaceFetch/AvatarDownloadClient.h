#pragma once

#include "FaceFetch/HttpGetWrapper.h"

namespace Varnu {

// Knows where on the web the picture for an address, in lower case, may lie. Used on the avatar loop; `done`
// comes on the HTTP component's thread, or at once.
class CAvatarDownloadClient {
public:
    // Such addresses have an avatar service of their own.
    static bool IsQQAddress(const std::string& email);
    // The site of the address's company; empty when its host is no plain name.
    static std::string SiteOf(const std::string& email);

    void AsyncDownload(const std::string& email, const ImageCallback& done);        // from the avatar service
    void AsyncDonwloadFromWWW(const std::string& email, const ImageCallback& done); // the site's icon
    void DownloadIcon(const std::string& siteUrl, const ImageCallback& done);
    void Stop();

private:
    CHttpGetWrapper& __WebClient();
    void __DownloadIndex(const std::string& siteUrl, const ImageCallback& done);

    boost::shared_ptr<CHttpGetWrapper> m_webClient; // from the first download on
};

} // namespace Varnu
