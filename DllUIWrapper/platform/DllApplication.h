#pragma once

#include "platform/viewkit/Application.h"

#include <vector>

namespace Varnu {

// The way to the toolkit's application object.
class CDllApplication {
public:
    static ZQ::UI::INativeApplication* GetApplication() { return ZQ::UI::GetApplication(); }
    static ZQ::UI::INativeServiceContainer* GetServices() { return GetApplication()->GetServiceContainer(); }
    // All open windows, the oldest first.
    static std::vector<CMiniComPointerT<ZQ::UI::INativeWindow>> GetWindows();
    // One pass of the event loop, for whoever has to wait on the UI thread. False once the program has ended.
    static bool RunLoop() { return GetApplication()->RunOnce(); }
};

} // namespace Varnu
