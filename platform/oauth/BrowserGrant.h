#pragma once

#include "platform/oauth/Encoding.h"
#include "platform/oauth/Settings.h"

#include <stop_token>

namespace OAuth {

// Opens the provider's page in the browser and waits on the loopback address until it sends the person back
// (RFC 8252). The result is the grant of a token request. Throws Failure, also for a stop.
Fields AskInBrowser(const Settings& settings, const std::string& address, const std::stop_token& stop);

} // namespace OAuth
