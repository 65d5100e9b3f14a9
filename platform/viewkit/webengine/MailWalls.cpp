#include "platform/viewkit/webengine/MailWalls.h"

#include "platform/viewkit/webengine/OwnSchemes.h"

#include <QRegularExpression>
#include <QWebEngineCookieStore>
#include <QWebEngineProfile>
#include <QWebEngineUrlRequestInterceptor>

namespace Viewkit {
namespace {

constexpr char kPolicy[] =
    R"(<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; )"
    R"(img-src http: https: data: cid: file: avatar: localfile: zorvanplugin: fs://res; )"
    R"(base-uri 'none'; form-action 'none'">)";

// A content policy does not cover all that the engine fetches ahead.
class OnlyPictures : public QWebEngineUrlRequestInterceptor {
public:
    using QWebEngineUrlRequestInterceptor::QWebEngineUrlRequestInterceptor;

    void interceptRequest(QWebEngineUrlRequestInfo& request) override {
        const auto type = request.resourceType();
        const bool isHarmless = type == QWebEngineUrlRequestInfo::ResourceTypeImage ||
                                type == QWebEngineUrlRequestInfo::ResourceTypeMainFrame;
        if (!isHarmless && request.requestUrl().scheme().startsWith("http") &&
            (IsOwnPage(request.firstPartyUrl()) || IsOwnPage(request.initiator())))
            request.block(true);
    }
};

} // namespace

void LimitRequestsOfOwnPages(QWebEngineProfile& profile) {
    profile.setUrlRequestInterceptor(new OnlyPictures(&profile));
    profile.cookieStore()->setCookieFilter([](const QWebEngineCookieStore::FilterRequest& request) {
        return !IsOwnPage(request.firstPartyUrl);
    });
}

// Anything before the doctype would switch the page to the rules of old browsers.
QByteArray WithContentPolicy(QByteArray html) {
    constexpr int kLongestStart = 512;
    static const QRegularExpression doctype(R"(\A(\xEF\xBB\xBF)?[ \t\r\n]*<!doctype[^>]*>)",
                                            QRegularExpression::CaseInsensitiveOption);
    return html.insert(doctype.match(QString::fromLatin1(html.left(kLongestStart))).capturedLength(),
                       kPolicy);
}

} // namespace Viewkit
