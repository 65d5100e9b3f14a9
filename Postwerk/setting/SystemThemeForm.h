#pragma once

#include "kernel/DataObjects.h"

// A shop for more themes, which another plug-in may bring. It installs them through IThemeShop. UI thread.
inline constexpr char kPluginShopId[] = "com.zorvan.app.shop";
struct ZORVAN_API IPluginShop : IMiniComBase {
    virtual void Show() = 0;
};

namespace Varnu::UI {

class ISystemThemeFormAction {
public:
    // Opens the window in which a theme is chosen, or brings it to the front. UI thread.
    static void ShowThemeSetting();
};

} // namespace Varnu::UI
