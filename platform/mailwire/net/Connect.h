#pragma once

#include "platform/mailwire/net/Wake.h"

#include <string>

namespace Mailwire {

// Returns a connected socket that doesn't block; throws a Failure.
int Connect(const std::string& host, int port, const Wake& wake);

} // namespace Mailwire
