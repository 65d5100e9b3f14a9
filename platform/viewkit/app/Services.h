/*
 * Declares the function through which code reaches the toolkit's native services.
 */
#pragma once

#include "platform/viewkit/Application.h"
#include "platform/viewkit/Services.h"

namespace Viewkit {

ZQ::UI::INativeServiceContainer* Services();

} // namespace Viewkit
