#pragma once

#include "platform/viewkit/Application.h"

namespace Varnu {

// The way to the toolkit's application object.
class CDllApplication {
public:
    static ZQ::UI::INativeApplication* GetApplication() { return ZQ::UI::GetApplication(); }
    static ZQ::UI::INativeServiceContainer* GetServices() { return GetApplication()->GetServiceContainer(); }
    // One pass of the event loop, for whoever has to wait on the UI thread. False once the program has ended.
    static bool RunLoop() { return GetApplication()->RunOnce(); }
};

} // namespace Varnu
