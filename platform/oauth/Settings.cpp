/*
 * Fills the provider's addresses, the scope and the client's identity from the system settings;
 * proxy, browser and time limits keep their defaults.
 */
#include "platform/oauth/Settings.h"

#include "DllUIWrapper/helper/SystemSettings.h"

namespace OAuth {

Settings Settings::OfSystem() {
    const auto get = [](const char* name) { return Varnu::CSystemSettings::Get(name).string_value(); };
    Settings settings;
    settings.authorizeUrl = get("oauthAuthorizeUrl");
    settings.tokenUrl = get("oauthTokenUrl");
    settings.scope = get("oauthScope");
    settings.clientId = get("oauthClientId");
    settings.clientSecret = get("oauthClientSecret");
    return settings;
}

} // namespace OAuth
