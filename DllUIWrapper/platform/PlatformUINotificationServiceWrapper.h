#pragma once

#include "ZorvanPlugin/PlatformUINotificationService.h"

#include <functional>
#include <string>

// Keeps one listener connected as long as it lives.
class CPlatformNotifyItemHoldWrapper {
public:
    CPlatformNotifyItemHoldWrapper() = default;
    explicit CPlatformNotifyItemHoldWrapper(CMiniComPointerT<IPlatformNotifyItem> item)
        : m_item(std::move(item)) {}
    CPlatformNotifyItemHoldWrapper(CPlatformNotifyItemHoldWrapper&&) = default;
    CPlatformNotifyItemHoldWrapper& operator=(CPlatformNotifyItemHoldWrapper&& other) noexcept {
        std::swap(m_item, other.m_item);
        return *this;
    }
    ~CPlatformNotifyItemHoldWrapper() { Reset(); }

    void Reset();
    IPlatformNotifyItem* GetItem() const { return m_item.Get(); }

private:
    // Referenced, so that no other listener can get its address meanwhile.
    CMiniComPointerT<IPlatformNotifyItem> m_item;
};

// This library's client of the events between plug-ins, a singleton. Main thread only.
class CPlatformUINotificationServiceWrapper {
public:
    CPlatformUINotificationServiceWrapper();

    [[nodiscard]] CPlatformNotifyItemHoldWrapper Add(const std::string& eventName,
                                                     std::function<void(IMiniComBase*)> callback);
    void Fire(const std::string& eventName, IMiniComBase* argument);
    void Remove(const CPlatformNotifyItemHoldWrapper& handle);
    void Reset() { m_enabled = false; } // from now on nothing here does anything

private:
    CMiniComPointerT<IPlatformUINotificationService> m_service;
    bool m_enabled;
};
