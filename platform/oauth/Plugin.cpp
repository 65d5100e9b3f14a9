/*
 * Registers the sign-in component for the desktop, with settings from the system and a browser
 * opened through the UI loop.
 */
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "DllUIWrapper/wrapper/OSCallManager.h"
#include "kernel/Extcore.h"
#include "platform/oauth/Client.h"

namespace {

using namespace Varnu;

OAuth::Settings WithDesktopBrowser(OAuth::Settings settings) {
    settings.openBrowser = [](const std::string& url) {
        // The sign-in thread calls this, so the opening is handed to the UI loop, with its own
        // copy of the address.
        UILoop::Post([url] { OSCallWrapper::OpenUrl(CCodecConvertHelper::Utf8ToUnicode(url)); });
    };
    return settings;
}

struct DesktopClient : OAuth::Client {
    DesktopClient() : Client(WithDesktopBrowser(OAuth::Settings::OfSystem())) {}
};

EXTCORE_REGISTER(DesktopClient, kOAuthComponentId);

} // namespace
