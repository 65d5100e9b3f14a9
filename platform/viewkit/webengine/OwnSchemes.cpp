#include "platform/viewkit/webengine/OwnSchemes.h"

#include <QRegularExpression>
#include <QWebEngineProfile>
#include <QWebEngineUrlScheme>

#include <algorithm>

namespace Viewkit {
namespace {

using Syntax = QWebEngineUrlScheme::Syntax;

struct OwnScheme {
    const char* name;
    Syntax syntax;
    bool hasPages = false;
};

// What stands behind these schemes is told apart by capital letters, so only the two whose first part is a
// plain word are split into host and path.
constexpr OwnScheme kOwnSchemes[] = {
    {"fs", Syntax::Host, true},        {"cid", Syntax::Path},       {"avatar", Syntax::Path},
    {"zorvan", Syntax::Host, true},    {"localfile", Syntax::Path}, {"zorvanplugin", Syntax::Path},
    {kTextScheme, Syntax::Host, true},
};

const OwnScheme* FindScheme(const QUrl& url) {
    const auto found =
        std::ranges::find_if(kOwnSchemes, [&](const OwnScheme& own) { return url.scheme() == own.name; });
    return found == std::end(kOwnSchemes) ? nullptr : found;
}

} // namespace

void RegisterOwnSchemes() {
    for (const OwnScheme& own : kOwnSchemes) {
        QWebEngineUrlScheme scheme(own.name);
        scheme.setSyntax(own.syntax);
        // What counts as a secure page may fetch from any network.
        auto flags = own.hasPages ? QWebEngineUrlScheme::CorsEnabled
                                  : QWebEngineUrlScheme::SecureScheme | QWebEngineUrlScheme::CorsEnabled;
        // Pictures that a person puts into a text stay in their files until it is sent.
        if (own.name == kTextScheme)
            flags |= QWebEngineUrlScheme::LocalAccessAllowed;
        scheme.setFlags(flags);
        QWebEngineUrlScheme::registerScheme(scheme);
    }
}

void ServeOwnSchemes(QWebEngineProfile& profile, QWebEngineUrlSchemeHandler* handler) {
    for (const auto& own : kOwnSchemes)
        profile.installUrlSchemeHandler(own.name, handler);
}

bool IsOwnPage(const QUrl& url) {
    const OwnScheme* scheme = FindScheme(url);
    return scheme && scheme->hasPages;
}

bool IsLocalContent(const QUrl& url) {
    return url.isLocalFile() || (FindScheme(url) && !IsOwnPage(url));
}

QString WrittenAddress(const QUrl& url) {
    if (!FindScheme(url))
        return QString::fromUtf8(url.toEncoded());
    if (url.isValid())
        return url.toString(QUrl::RemoveFragment);
    // A host that is no host name, such as "{GUID}", stands only in the message about it.
    static const QRegularExpression source("source was \"([^\"]*)\"");
    const QString host = source.match(url.errorString()).captured(1);
    return url.scheme() + "://" + QUrl::fromPercentEncoding(host.toUtf8()) + url.path();
}

} // namespace Viewkit
