/*
 * Keeps the browser settings that hold for the whole program: handler factories by URL scheme, a
 * shutdown callback and a proxy.
 */
#pragma once

#include "platform/viewkit/browser/Engine.h"

#include <QNetworkProxy>

#include <optional>

namespace Viewkit {

class ChromeAppFeature : public CBaseMiniComImplT<ChromeAppFeature, IChromeAppFeature> {
public:
    // A reference, not a copy, so a holder also sees schemes registered later, and none after
    // Shutdown.
    const SchemeFactories& Factories() const { return m_factories; }
    void Shutdown();

    void SetSwitch(const char* text) override;
    void SetAppCallback(IChromeAppCallback* callback) override { m_callback = callback; }
    void RegisterSchemeHandlerFactory(const char* prefix, IUrlSchemeAsyncHandlerFactory* factory) override;

private:
    SchemeFactories m_factories;
    CMiniComPointerT<IChromeAppCallback> m_callback;
    std::optional<QNetworkProxy> m_formerProxy; // while the program has set one of its own
};

} // namespace Viewkit
