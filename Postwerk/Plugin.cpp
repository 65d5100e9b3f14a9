#include "Postwerk/app/AppModule.h"
#include "kernel/Extcore.h"

using Varnu::AppModuleImpl;

EXTCORE_REGISTER(AppModuleImpl, "com.zorvan.app.core.IMModule");
