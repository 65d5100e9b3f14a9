#include "platform/viewkit/browser/ChromeAppFeature.h"

#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/app/Registry.h"

#include <QCoreApplication>
#include <QLoggingCategory>
#include <QUrl>

namespace Viewkit {
namespace {

const ProvidesFeature<IChromeAppFeature, ChromeAppFeature> provider("IChromeAppFeature");

// The engine, if it is loaded later, insists on sharing the application's graphics. But it draws without the
// graphics card, whose drivers would take a third of the start to load.
constexpr char kGraphics[] = "QT_XCB_GL_INTEGRATION";
const bool s_withoutCard =
    !qEnvironmentVariableIsSet(kGraphics) && !qEnvironmentVariableIsSet("QT_QUICK_BACKEND");
const RunsIn prepare(Phase::BeforeQt, [] {
    QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts);
    if (!s_withoutCard)
        return;
    qputenv(kGraphics, "none");
    QLoggingCategory::defaultCategory()->setEnabled(QtWarningMsg, false); // which would only say so
});
const RunsIn prepared(Phase::WithQt, [] {
    if (!s_withoutCard)
        return;
    qunsetenv(kGraphics); // or the programs that this one opens would do without too
    QLoggingCategory::defaultCategory()->setEnabled(QtWarningMsg, true);
});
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
