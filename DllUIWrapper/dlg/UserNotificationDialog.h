#pragma once

#include "platform/viewkit/Notifications.h"

#include <boost/shared_ptr.hpp>
#include <string>

namespace Varnu::UI::Dlg {

// A message of the desktop: fill it in, then show it.
class UserNotificationDialog {
public:
    explicit UserNotificationDialog(ZQ::Services::INativeUserNotification* notification)
        : m_notification(notification) {}

    // An empty subtitle is none.
    void SetTitle(const std::wstring& title, const std::wstring& subtitle);
    void SetText(const std::wstring& text) { m_notification->SetText(text.c_str()); }
    void SetIcon(const std::string& name) { m_notification->SetIcon(name.c_str()); }
    void SetId(const std::string& id) { m_notification->SetId(id.c_str()); }
    void SetSound(const std::wstring& name) { m_notification->SetSound(name.c_str()); }
    void SetDuration(int milliseconds) { m_notification->SetDuration(milliseconds); }
    void SetCallback(ZQ::Services::INativeUserNotificationCallback* callback) {
        m_notification->SetCallback(callback);
    }
    void Show();

private:
    const CMiniComPointerT<ZQ::Services::INativeUserNotification> m_notification;
};

// Empty where the desktop takes no messages.
boost::shared_ptr<UserNotificationDialog> CreateUserNotification();

} // namespace Varnu::UI::Dlg
