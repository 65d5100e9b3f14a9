#pragma once

#include "CloudFile/context/EMailContext.h"

namespace Varnu {

// Puts what the store lists in the place of the records of uploaded files; the others stay. Nothing changes
// when the listing fails. UI thread.
void RefreshNetDisk(const context_ptr& context);

} // namespace Varnu
