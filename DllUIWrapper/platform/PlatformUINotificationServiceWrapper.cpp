/*
 * Connects callbacks to the notification service that plug-ins share. Add wraps a callback in a
 * reference-counted item, registers it and returns a holder; when the holder is reset or
 * destroyed, it removes the item through the singleton. Without the service, or after the
 * singleton's Reset, these calls do nothing.
 */
#include "DllUIWrapper/platform/PlatformUINotificationServiceWrapper.h"

#include "DllUIWrapper/helper/SingletonSupport.h"
#include "kernel/Extcore.h"

namespace {

class CPlatformNotifyItemWrapper : public CBaseMiniComImplT<CPlatformNotifyItemWrapper, IPlatformNotifyItem> {
public:
    explicit CPlatformNotifyItemWrapper(std::function<void(IMiniComBase*)> callback)
        : m_callback(std::move(callback)) {}
    void Fire(IMiniComBase* argument) override {
        if (m_callback)
            m_callback(argument);
    }

private:
    std::function<void(IMiniComBase*)> m_callback;
};

} // namespace

void CPlatformNotifyItemHoldWrapper::Reset() {
    // Remove reads the item from this holder, so the reference may only be dropped afterwards.
    if (m_item)
        CSingletonSupportT<CPlatformUINotificationServiceWrapper>::GetInstance()->Remove(*this);
    m_item.Reset();
}

// m_enabled is derived from m_service, which therefore has to stay declared before it.
CPlatformUINotificationServiceWrapper::CPlatformUINotificationServiceWrapper()
    : m_service(ExtcoreNS::CreateComponent<IPlatformUINotificationService>(
          "com.zorvan.plugins.IPlatformUINotificationService"))
    , m_enabled(static_cast<bool>(m_service)) {}

CPlatformNotifyItemHoldWrapper
CPlatformUINotificationServiceWrapper::Add(const std::string& eventName,
                                           std::function<void(IMiniComBase*)> callback) {
    // The caller gets an empty holder, whose Reset has nothing to remove.
    if (!m_enabled)
        return {};
    const CMiniComPointerT<IPlatformNotifyItem> item = new CPlatformNotifyItemWrapper(std::move(callback));
    m_service->Add(eventName.c_str(), item.Get(), 0);
    return CPlatformNotifyItemHoldWrapper(item);
}

void CPlatformUINotificationServiceWrapper::Fire(const std::string& eventName, IMiniComBase* argument) {
    if (m_enabled)
        m_service->Fire(eventName.c_str(), argument);
}

void CPlatformUINotificationServiceWrapper::Remove(const CPlatformNotifyItemHoldWrapper& handle) {
    if (m_enabled)
        m_service->Remove(handle.GetItem());
}
