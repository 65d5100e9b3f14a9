#include "platform/viewkit/browser/Engine.h"

#include "platform/viewkit/Application.h"
#include "platform/viewkit/Services.h"
#include "platform/viewkit/webengine/BrowserView.h"
#include "platform/viewkit/webengine/OwnSchemes.h"

#include <QLoggingCategory>
#include <QQuickWindow>

#include <unistd.h>

using namespace Viewkit;

extern "C" ZORVAN_API EngineView* MakeViewkitEngineView(const SchemeFactories& factories,
                                                        const std::shared_ptr<const BrowserClient>& client) {
    [[maybe_unused]] static const bool prepared = [] {
        if (geteuid() == 0) // the engine's sandbox refuses to start for root
            qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
        if (!qEnvironmentVariableIsSet("QT_LOGGING_RULES"))
            QLoggingCategory::setFilterRules("qt.webenginecontext*=false"); // thirty lines at every start
        // For a view that draws with the graphics card, Qt destroys the window around it and makes a new one,
        // which flickers and loses the keyboard.
        if (!qEnvironmentVariableIsSet("QT_QUICK_BACKEND"))
            QQuickWindow::setGraphicsApi(QSGRendererInterface::Software);
        const auto paths = ZQ::UI::GetApplication()->GetServiceContainer()->GetPathService();
        qputenv("QTWEBENGINE_DICTIONARIES_PATH",
                QString::fromWCharArray(paths->GetResourceFolder()).toUtf8() + "/dictionaries");
        // A page that stays for hours must be able to ask for its garbage to be collected.
        qputenv("QTWEBENGINE_CHROMIUM_FLAGS",
                "--js-flags=--expose-gc " + qgetenv("QTWEBENGINE_CHROMIUM_FLAGS"));
        RegisterOwnSchemes();
        return true;
    }();
    return new BrowserView(factories, client);
}
