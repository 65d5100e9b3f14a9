#include "ZorvanPlugin/PlatformUINotificationService.h"
#include "kernel/Extcore.h"

#include <cstring>

namespace {

// Every instance forwards to the one service.
class CPlatformUINotificationServiceWrapperImpl
    : public CBaseMiniComImplT<CPlatformUINotificationServiceWrapperImpl, IPlatformUINotificationService> {
public:
    bool InternalQueryInterface(const char* interfaceName, void** out) {
        if (std::strcmp(interfaceName, "IPlatformUINotificationService") != 0)
            return false;
        AddRef();
        *out = static_cast<IPlatformUINotificationService*>(this);
        return true;
    }

    void Add(const char* eventName, IPlatformNotifyItem* item, int unused) override {
        G::PlatformUINotificationService()->Add(eventName, item, unused);
    }
    void Fire(const char* eventName, IMiniComBase* argument) override {
        G::PlatformUINotificationService()->Fire(eventName, argument);
    }
    void Remove(IPlatformNotifyItem* item) override { G::PlatformUINotificationService()->Remove(item); }
    void Clear() override { G::PlatformUINotificationService()->Clear(); }
};

EXTCORE_REGISTER(CPlatformUINotificationServiceWrapperImpl,
                 "com.zorvan.plugins.IPlatformUINotificationService");

} // namespace
