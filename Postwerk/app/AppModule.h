#pragma once

#include "kernel/MiniCom.h"

// The mail module as the host sees it: the component "com.zorvan.app.core.IMModule".
struct ZORVAN_API IAppModule : IMiniComBase {
    // Runs the whole program on the calling thread, and answers 0 when it has ended. The arguments are kept
    // for hosts that pass them.
    virtual int RunApp(void* host, const char* text, int number) = 0;
};

namespace Varnu {

class AppModuleImpl : public CBaseMiniComImplT<AppModuleImpl, IAppModule> {
public:
    int RunApp(void* host, const char* text, int number) override;
};

} // namespace Varnu
