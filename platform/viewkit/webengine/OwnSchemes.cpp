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
};

// What stands behind these schemes is told apart by capital letters, so only the two whose first part is a
// plain word are split into host and path.
constexpr OwnScheme kOwnSchemes[] = {
    {"fs", Syntax::Host},        {"cid", Syntax::Path},       {"avatar", Syntax::Path},
    {"zorvan", Syntax::Host},    {"localfile", Syntax::Path}, {"zorvanplugin", Syntax::Path},
    {kTextScheme, Syntax::Host},
};

} // namespace

void RegisterOwnSchemes() {
    for (const auto& [name, syntax] : kOwnSchemes) {
        QWebEngineUrlScheme scheme(name);
        scheme.setSyntax(syntax);
        auto flags = QWebEngineUrlScheme::SecureScheme | QWebEngineUrlScheme::CorsEnabled;
        // Pictures that a person puts into a text stay in their files until it is sent.
        if (name == kTextScheme)
            flags |= QWebEngineUrlScheme::LocalAccessAllowed;
        scheme.setFlags(flags);
        QWebEngineUrlScheme::registerScheme(scheme);
    }
}

void ServeOwnSchemes(QWebEngineProfile& profile, QWebEngineUrlSchemeHandler* handler) {
    for (const auto& own : kOwnSchemes)
        profile.installUrlSchemeHandler(own.name, handler);
}

bool IsOwnScheme(const QUrl& url) {
    return std::ranges::any_of(kOwnSchemes, [&](const auto& own) { return url.scheme() == own.name; });
}

QString WrittenAddress(const QUrl& url) {
    if (url.isValid())
        return url.toString(QUrl::RemoveFragment);
    // A host that is no host name, such as "{GUID}", stands only in the message about it.
    static const QRegularExpression source("source was \"([^\"]*)\"");
    const QString host = source.match(url.errorString()).captured(1);
    return url.scheme() + "://" + QUrl::fromPercentEncoding(host.toUtf8()) + url.path();
}

} // namespace Viewkit
