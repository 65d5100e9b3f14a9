#pragma once

#include "platform/json11/Json.h"
#include "platform/oauth/Encoding.h"
#include "platform/oauth/Settings.h"

#include <stop_token>

namespace OAuth {

// Posts the grant to the provider's token address, and waits for its answer. Throws InvalidGrant, and Failure
// for all else, a stop too.
json11::Json RequestToken(const Settings& settings, Fields grant, const std::stop_token& stop);

} // namespace OAuth
