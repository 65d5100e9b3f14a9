#pragma once

#include "kernel/Export.h"

namespace Varnu::LangNS {

// From now on layouts and menus show the texts of the person's language. UI thread.
ZORVAN_API void EnableDllMultiLangSupport();

} // namespace Varnu::LangNS
