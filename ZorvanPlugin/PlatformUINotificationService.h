#pragma once

#include "kernel/MiniCom.h"

// The events that the program itself fires. Any other name serves as well.
inline constexpr const char* kSystemEventNameArr[] = {"app.oninit", "app.onexit", "core.onauth",
                                                      "core.ui.mainform"};

// A listener.
struct ZORVAN_API IPlatformNotifyItem : IMiniComBase {
    virtual void Fire(IMiniComBase* argument) = 0;
};

// Events between plug-ins, by name. Listeners are called on the thread that fires, in the order of their
// adding. One listener hears one event at a time: adding it again moves it. There is no lock: used on the
// main thread.
struct ZORVAN_API IDllUINotificationService {
    virtual void Add(const char* eventName, IPlatformNotifyItem* item, int unused) = 0;
    virtual void Fire(const char* eventName, IMiniComBase* argument) = 0;
    virtual void Remove(IPlatformNotifyItem* item) = 0;
    virtual void Clear() = 0;
    virtual ~IDllUINotificationService() = default;
};

// The same service as a component, "com.zorvan.plugins.IPlatformUINotificationService".
struct ZORVAN_API IPlatformUINotificationService : IMiniComBase {
    virtual void Add(const char* eventName, IPlatformNotifyItem* item, int unused) = 0;
    virtual void Fire(const char* eventName, IMiniComBase* argument) = 0;
    virtual void Remove(IPlatformNotifyItem* item) = 0;
    virtual void Clear() = 0;
};

namespace G {
ZORVAN_API IDllUINotificationService* PlatformUINotificationService();
}
