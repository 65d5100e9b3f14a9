#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "platform/viewkit/Window.h"

namespace Varnu::PluginNS {

// The calendar page of the main window. It keeps its two months together. UI thread.
class ICalendarUIViewAction : public CBaseContextObject {
public:
    static boost::shared_ptr<ICalendarUIViewAction> CreateNew(ZQ::UI::INativeWindow* mainWindow);

    // Loads today's month, the first time that it is called for an account.
    virtual void PrepareData() = 0;
};

} // namespace Varnu::PluginNS
