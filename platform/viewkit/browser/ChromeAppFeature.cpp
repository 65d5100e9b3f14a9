#include "platform/viewkit/browser/ChromeAppFeature.h"

#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/app/Registry.h"

#include <QCoreApplication>
#include <QUrl>

namespace Viewkit {
namespace {

const ProvidesFeature<IChromeAppFeature, ChromeAppFeature> provider("IChromeAppFeature");
// The engine draws with the application's graphics, if it is loaded later.
const RunsIn prepare(Phase::BeforeQt, [] { QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts); });
const RunsIn shutdown(Phase::AtEnd, [] { Eternal<ChromeAppFeature>()->Shutdown(); });

} // namespace

void ChromeAppFeature::Shutdown() {
    if (const auto callback = std::exchange(m_callback, {}))
        Guarded("browser shutdown", [&] { callback->OnBeforeAppShutdown(); });
    m_factories.clear();
}

void ChromeAppFeature::SetSwitch(const char* text) {
    const QString value = QString::fromUtf8(text);
    if (!value.isEmpty() && !value.startsWith("proxy-server=")) {
        Log("unknown browser switch", text);
        return;
    }
    const QUrl proxy(value.section('=', -1));
    if (value.isEmpty() || proxy.port() < 0) {
        if (m_formerProxy)
            QNetworkProxy::setApplicationProxy(*std::exchange(m_formerProxy, {}));
        return;
    }
    if (!m_formerProxy)
        m_formerProxy = QNetworkProxy::applicationProxy();
    QNetworkProxy::setApplicationProxy({QNetworkProxy::HttpProxy, proxy.host(), quint16(proxy.port())});
}

void ChromeAppFeature::RegisterSchemeHandlerFactory(const char* prefix,
                                                    IUrlSchemeAsyncHandlerFactory* factory) {
    const std::string text(prefix);
    m_factories[text.substr(0, text.find(':'))] = factory;
}

} // namespace Viewkit
