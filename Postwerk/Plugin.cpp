#include "Postwerk/app/AppModule.h"
#include "Postwerk/theme/ThemeShop.h"
#include "kernel/Extcore.h"

using Varnu::AppModuleImpl;
using Varnu::UI::ThemeShopImpl;

EXTCORE_REGISTER(AppModuleImpl, "com.zorvan.app.core.IMModule");
EXTCORE_REGISTER_TYPED(ThemeShopImpl, "com.zorvan.theme.shop");
