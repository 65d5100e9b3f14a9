#pragma once

#include "kernel/MiniCom.h"

namespace ZQ::Services {

// Called on the UI thread.
struct ZORVAN_API INativeUserNotificationCallback : IMiniComBase {
    virtual void OnActivateNotification(void* notification) = 0;
    virtual void OnActionButton(void* notification) = 0;
};

// A message of the desktop. Every text shows as it is; the notification holds its callback.
struct ZORVAN_API INativeUserNotification : IMiniComBase {
    virtual void SetTitle(const wchar_t* title) = 0;
    // Null: none.
    virtual void SetSubtitle(const wchar_t* subtitle) = 0;
    virtual void SetText(const wchar_t* text) = 0;
    virtual void SetCallback(INativeUserNotificationCallback* callback) = 0;
    virtual void SetIcon(const char* resourceName) = 0;
    // A later notification with the same id takes the place of the earlier one.
    virtual void SetId(const char* id) = 0;
    // The empty name asks for the default sound; without this call the notification is silent.
    virtual void SetSound(const wchar_t* name) = 0;
    virtual void SetDuration(int milliseconds) = 0;
};

struct ZORVAN_API INativeUserNotificationService {
    virtual ~INativeUserNotificationService() = default;
    virtual bool CreateUserNotification(INativeUserNotification** out) = 0;
    virtual void Deliver(INativeUserNotification* notification) = 0;
};

} // namespace ZQ::Services
