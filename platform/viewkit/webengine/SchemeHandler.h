#pragma once

#include "platform/viewkit/browser/Engine.h"

#include <QUrl>
#include <QWebEngineUrlSchemeHandler>

namespace Viewkit {

// Answers one view's requests for the program's own schemes from the factories that the program installed.
class SchemeHandler : public QWebEngineUrlSchemeHandler {
public:
    SchemeHandler(const SchemeFactories& factories, int browserId);

    // Keeps the text of a page and gives the address that it stands at, another one each time.
    QUrl KeepText(QByteArray html);
    // The whole resource at this address, or nothing when its handler does not have it at hand.
    QByteArray ReadNow(const char* address) const;

    void requestStarted(QWebEngineUrlRequestJob* job) override;

private:
    CMiniComPointerT<IUrlAsyncSchemeHandler> MakeHandler(const QString& scheme, const char* address) const;

    const SchemeFactories& m_factories;
    const int m_browserId;
    QUrl m_textAddress;
    QByteArray m_text;
};

} // namespace Viewkit
