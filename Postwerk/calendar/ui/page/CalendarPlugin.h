#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "platform/viewkit/Window.h"

// The calendar's button and page in the main window, which owns this. UI thread.
class ICalendarPlugin {
public:
    static boost::shared_ptr<ICalendarPlugin> CreateNew();
    virtual ~ICalendarPlugin() = default;

    virtual int Init() = 0; // a trial of the week layout; the page doesn't need it
    virtual void InitUI(ZQ::UI::INativeWindow* mainWindow) = 0;
    virtual void SetContext(const boost::shared_ptr<Varnu::CEMailContext>& context) = 0;
};
