#include "DllUIWrapper/dlg/UserNotificationDialog.h"

#include "DllUIWrapper/platform/DllApplication.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI::Dlg {

void UserNotificationDialog::SetTitle(const std::wstring& title, const std::wstring& subtitle) {
    m_notification->SetTitle(title.c_str());
    m_notification->SetSubtitle(subtitle.empty() ? nullptr : subtitle.c_str());
}

void UserNotificationDialog::Show() {
    CDllApplication::GetServices()->GetUserNotificationService()->Deliver(m_notification.Get());
}

boost::shared_ptr<UserNotificationDialog> CreateUserNotification() {
    CMiniComPointerT<ZQ::Services::INativeUserNotification> notification;
    if (auto* service = CDllApplication::GetServices()->GetUserNotificationService())
        service->CreateUserNotification(notification.Receive());
    if (!notification)
        return nullptr;
    return boost::make_shared<UserNotificationDialog>(notification.Get());
}

} // namespace Varnu::UI::Dlg
