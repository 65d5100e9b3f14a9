#include "FaceFetch/AvatarDownloadClient.h"

#include "DllUIWrapper/helper/SystemSettings.h"
#include "DllUIWrapper/helper/cipher/SecurityHelper.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"

#include <boost/algorithm/string.hpp>
#include <boost/regex.hpp>

namespace Varnu {
namespace {

// Empty when the setting names no host.
std::string ServiceUrl(const char* hostSetting, const std::string& path) {
    const std::string& host = CSystemSettings::Get(hostSetting).string_value();
    return host.empty() ? "" : "https://" + host + path;
}

// Empty when the page names none. Throws when it is too complex to search.
std::string FindIconUrl(const std::string& siteUrl, const std::string& page) {
    static const boost::regex link(R"re(<link rel=".*?icon.*?" href="(?<ico>[^"]*?\.ico)")re");
    boost::smatch match;
    if (!boost::regex_search(page, match, link))
        return {};
    const std::string reference = match["ico"];
    if (reference.starts_with("http://") || reference.starts_with("https://"))
        return reference;
    if (reference.starts_with("//"))
        return "https:" + reference;
    return siteUrl + (reference.starts_with('/') ? "" : "/") + reference;
}

} // namespace

bool CAvatarDownloadClient::IsQQAddress(const std::string& email) {
    return DomainOf(email) == CSystemSettings::Get("qqMailDomain").string_value();
}

std::string CAvatarDownloadClient::SiteOf(const std::string& email) {
    const std::string host = DomainOf(email);
    if (host.empty() || host.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789-.") != host.npos)
        return {};
    std::vector<std::string> labels;
    boost::split(labels, host, boost::is_any_of("."), boost::token_compress_on);
    const std::size_t shortest = host.ends_with(".com.cn") ? 3 : 2;
    const bool isMailHost = labels.size() > shortest && host != email;
    return "https://" + (isMailHost ? host.substr(host.find('.') + 1) : host);
}

void CAvatarDownloadClient::AsyncDownload(const std::string& email, const ImageCallback& done) {
    const std::string url =
        IsQQAddress(email)
            ? ServiceUrl("qqAvatarHost",
                         "/g?b=qq&nk=" + CWebURLEncoder::Encode(email.substr(0, email.rfind('@'))) + "&s=1")
            : ServiceUrl("gravatarHost",
                         "/avatar/" + Helper::CSecurityHelper::Md5ToString(email) + "?s=80&d=404");
    if (email.empty() || url.empty())
        return done(1, nullptr);
    __WebClient().Get(url, done);
}

void CAvatarDownloadClient::AsyncDonwloadFromWWW(const std::string& email, const ImageCallback& done) {
    if (const std::string site = SiteOf(email); !site.empty())
        DownloadIcon(site, done);
    else
        done(1, nullptr);
}

void CAvatarDownloadClient::DownloadIcon(const std::string& siteUrl, const ImageCallback& done) {
    __WebClient().Get(siteUrl + "/favicon.ico", [this, siteUrl, done](int code, image_bytes_t bytes) {
        if ((code & 0xffff) == 404)
            __DownloadIndex(siteUrl, done);
        else
            done(code, bytes);
    });
}

void CAvatarDownloadClient::__DownloadIndex(const std::string& siteUrl, const ImageCallback& done) {
    m_webClient->Get(siteUrl, [this, siteUrl, done](int code, image_bytes_t page) {
        if (!page)
            return done(code, nullptr);
        std::string iconUrl;
        try {
            iconUrl = FindIconUrl(siteUrl, {page->begin(), page->end()});
        } catch (const std::runtime_error&) {
            return done(500, nullptr);
        }
        m_webClient->Get(iconUrl, done);
    });
}

void CAvatarDownloadClient::Stop() {
    if (m_webClient)
        m_webClient->Shutdown();
}

CHttpGetWrapper& CAvatarDownloadClient::__WebClient() {
    if (!m_webClient)
        m_webClient = CHttpGetWrapper::CreateNewClient();
    return *m_webClient;
}

} // namespace Varnu
