#include "platform/viewkit/browser/Engine.h"

#include "platform/viewkit/Application.h"
#include "platform/viewkit/Services.h"
#include "platform/viewkit/webengine/BrowserView.h"
#include "platform/viewkit/webengine/OwnSchemes.h"

#include <QLoggingCategory>
#include <QQuickWindow>

#include <unistd.h>

using namespace Viewkit;

namespace {

// Environment variables that the engine reads when it starts. They get their former values back, or the
// programs that are opened from here would take them for their own.
class StartVariables {
public:
    StartVariables() = default;
    StartVariables(const StartVariables&) = delete;
    ~StartVariables() {
        for (const auto& [name, value] : m_former)
            value.isNull() ? qunsetenv(name) : qputenv(name, value);
    }

    void Set(const char* name, const QByteArray& value) {
        m_former.emplace_back(name, qgetenv(name));
        qputenv(name, value);
    }

private:
    std::vector<std::pair<const char*, QByteArray>> m_former;
};

void Prepare(StartVariables& variables) {
    if (geteuid() == 0) // the engine's sandbox refuses to start for root
        variables.Set("QTWEBENGINE_DISABLE_SANDBOX", "1");
    if (!qEnvironmentVariableIsSet("QT_LOGGING_RULES"))
        QLoggingCategory::setFilterRules("qt.webenginecontext*=false"); // thirty lines at every start
    // For a view that draws with the graphics card, Qt destroys the window around it and makes a new one,
    // which flickers and loses the keyboard.
    if (!qEnvironmentVariableIsSet("QT_QUICK_BACKEND"))
        QQuickWindow::setGraphicsApi(QSGRendererInterface::Software);
    const auto paths = ZQ::UI::GetApplication()->GetServiceContainer()->GetPathService();
    variables.Set("QTWEBENGINE_DICTIONARIES_PATH",
                  QString::fromWCharArray(paths->GetResourceFolder()).toUtf8() + "/dictionaries");
    // A page that stays for hours must be able to ask for its garbage to be collected. That never empties the
    // cache of compiled scripts, which would keep the text of every answer that the page has had.
    // And whatever name a picture's address has, the engine takes none from the network around this computer.
    variables.Set("QTWEBENGINE_CHROMIUM_FLAGS",
                  R"(--js-flags="--expose-gc --no-compilation-cache" )"
                  "--enable-features=BlockInsecurePrivateNetworkRequestsFromUnknown " +
                      qgetenv("QTWEBENGINE_CHROMIUM_FLAGS"));
    RegisterOwnSchemes();
}

} // namespace

extern "C" ZORVAN_API EngineView* MakeViewkitEngineView(const SchemeFactories& factories,
                                                        const std::shared_ptr<const BrowserClient>& client) {
    StartVariables variables;
    if (static bool s_prepared = false; !std::exchange(s_prepared, true))
        Prepare(variables);
    return new BrowserView(factories, client); // the first one starts the engine
}
