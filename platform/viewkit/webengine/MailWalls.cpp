/*
 * Limits what a page shown here may fetch from the web. A content policy written into the HTML and
 * an interceptor on the profile let the program's own pages load little but pictures, and none
 * from nearby hosts. A second interceptor, set on a single page, refuses even these.
 */
#include "platform/viewkit/webengine/MailWalls.h"

#include "platform/viewkit/webengine/OwnSchemes.h"

#include <QHostAddress>
#include <QRegularExpression>
#include <QWebEngineCookieStore>
#include <QWebEnginePage>
#include <QWebEngineProfile>
#include <QWebEngineUrlRequestInterceptor>

#include <algorithm>

namespace Viewkit {
namespace {

// A policy in a meta element holds only for what follows it, so it has to stand ahead of the
// content. Whatever has no directive of its own falls to default-src and is refused, scripts
// included.
constexpr char kPolicy[] =
    R"(<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; )"
    R"(img-src http: https: data: cid: file: avatar: localfile: zorvanplugin: fs://res; )"
    R"(base-uri 'none'; form-action 'none'">)";

// This computer and the network around it, whose devices may do what an address says, whoever wrote it.
bool IsNearby(QString host) {
    constexpr const char* kNetworks[] = {"0.0.0.0/8",      "10.0.0.0/8",    "100.64.0.0/10",  "127.0.0.0/8",
                                         "169.254.0.0/16", "172.16.0.0/12", "192.168.0.0/16", "::1/128",
                                         "fc00::/7",       "fe80::/10"};
    while (host.endsWith('.')) // which only says that the name is whole
        host.chop(1);
    // None of them is ever a name of the web.
    constexpr const char* kLocalNames[] = {".localhost", ".local", ".localdomain", ".internal",
                                           ".home.arpa", ".lan",   ".home"};
    QHostAddress address(host);
    bool isMapped = false;
    if (const quint32 mapped = address.toIPv4Address(&isMapped); isMapped)
        address.setAddress(mapped);
    const auto isLocalName = [&](const char* ending) { return host.endsWith(ending); };
    // A name without a dot, such as "printer", counts as nearby. The address has to be null for
    // this, since ::1 has no dot either and is left to the networks.
    return (address.isNull() && !host.contains('.')) || std::ranges::any_of(kLocalNames, isLocalName) ||
           std::ranges::any_of(kNetworks, [&](const char* network) {
               return address.isInSubnet(QHostAddress::parseSubnet(network));
           });
}

// A content policy does not cover all that the engine fetches ahead.
class OnlyPictures : public QWebEngineUrlRequestInterceptor {
public:
    OnlyPictures(QObject* parent, std::function<void()> asked)
        : QWebEngineUrlRequestInterceptor(parent)
        , m_asked(std::move(asked)) {}

    void interceptRequest(QWebEngineUrlRequestInfo& request) override {
        const auto type = request.resourceType();
        const bool isPicture = type == QWebEngineUrlRequestInfo::ResourceTypeImage ||
                               type == QWebEngineUrlRequestInfo::ResourceTypeMainFrame; // that is saved
        // Also covers https. Requests that no own page has made pass untouched.
        if (!request.requestUrl().scheme().startsWith("http") ||
            !(IsOwnPage(request.firstPartyUrl()) || IsOwnPage(request.initiator())))
            return;
        // `m_asked` hears only of requests that are let through here, once for each.
        if (isPicture && !IsNearby(request.requestUrl().host()))
            m_asked();
        else
            request.block(true);
    }

private:
    const std::function<void()> m_asked;
};

class NothingFromTheWeb : public QWebEngineUrlRequestInterceptor {
public:
    using QWebEngineUrlRequestInterceptor::QWebEngineUrlRequestInterceptor;

    void interceptRequest(QWebEngineUrlRequestInfo& request) override {
        request.block(request.requestUrl().scheme().startsWith("http"));
    }
};

} // namespace

void FetchNothing(QWebEnginePage& page, bool isOn) {
    // The page owns its interceptor, whose presence among the children is what FetchesNothing()
    // reports. Deleting the old one first keeps repeated calls from piling them up.
    delete page.findChild<NothingFromTheWeb*>();
    page.setUrlRequestInterceptor(isOn ? new NothingFromTheWeb(&page) : nullptr);
}

bool FetchesNothing(const QWebEnginePage& page) {
    return page.findChild<NothingFromTheWeb*>();
}

void LimitRequestsOfOwnPages(QWebEngineProfile& profile, std::function<void()> asked) {
    profile.setUrlRequestInterceptor(new OnlyPictures(&profile, std::move(asked)));
    // A false answer refuses the cookie, so pictures in own pages are fetched without any.
    profile.cookieStore()->setCookieFilter([](const QWebEngineCookieStore::FilterRequest& request) {
        return !IsOwnPage(request.firstPartyUrl);
    });
}

// Anything before the doctype would switch the page to the rules of old browsers.
QByteArray WithContentPolicy(QByteArray html) {
    constexpr int kLongestStart = 512;
    static const QRegularExpression doctype(R"(\A(\xEF\xBB\xBF)?[ \t\r\n]*<!doctype[^>]*>)",
                                            QRegularExpression::CaseInsensitiveOption);
    // Latin-1 makes one character of each byte, so the matched length is also an offset in bytes:
    // 15 for "<!DOCTYPE html>", 18 with a byte order mark before it. Without a match it is 0, and
    // the policy goes to the very start.
    return html.insert(doctype.match(QString::fromLatin1(html.left(kLongestStart))).capturedLength(),
                       kPolicy);
}

} // namespace Viewkit
