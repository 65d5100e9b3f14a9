#pragma once

#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/platform/DllApplication.h"

namespace Varnu {

// The names of the system's font families. UI thread.
inline std::vector<std::wstring> InstalledFonts() {
    CMiniComPointerT<IDllList> list;
    CDllApplication::GetApplication()->GetFontFamilies(list.Receive());
    std::vector<std::wstring> names;
    DllUtils::DllListToWStringList(list.Get(), names);
    return names;
}

} // namespace Varnu
