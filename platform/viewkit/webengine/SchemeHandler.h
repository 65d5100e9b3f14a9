#pragma once

#include "platform/viewkit/browser/Engine.h"

#include <QWebEngineUrlSchemeHandler>

namespace Viewkit {

// Answers one view's requests for the program's own schemes from the factories that the program installed.
class SchemeHandler : public QWebEngineUrlSchemeHandler {
public:
    SchemeHandler(const SchemeFactories& factories, int browserId);

    // The page that stands behind the text scheme.
    void SetText(QByteArray html) { m_text = std::move(html); }
    // The whole resource at this address, or nothing when its handler does not have it at hand.
    QByteArray ReadNow(const char* address) const;

    void requestStarted(QWebEngineUrlRequestJob* job) override;

private:
    CMiniComPointerT<IUrlAsyncSchemeHandler> MakeHandler(const QString& scheme, const char* address) const;

    const SchemeFactories& m_factories;
    const int m_browserId;
    QByteArray m_text;
};

} // namespace Viewkit
