#include "Postwerk/desktop/trayicon/TrayIconManager.h"

#include "DllUIWrapper/form/FormScreenUtils.h"
#include "Postwerk/desktop/VarnuApplication.h"
#include "Postwerk/desktop/trayicon/TrayPopupForm.h"

namespace Varnu::UI {
namespace {

void ToggleWindows() {
    CVarnuApplication* const application = CVarnuApplication::GetInstance();
    application->IsAllVisible() ? application->HideAllWindow() : application->ShowAllWindow();
}

} // namespace

void CTrayIconManager::Install() {
    if (std::exchange(m_installed, true))
        return;
    m_icon.SetIcon("app_icon_tray");
    m_icon.SetTitle(L"Zorvan");
    m_icon.Install();
    m_icon.EnablePopupMenu(true);
    m_icon.SetOnMenuPopup([this] { __ShowPanel(); });
    m_icon.SetOnDbClick(&ToggleWindows);
}

void CTrayIconManager::Uninstall() {
    if (std::exchange(m_installed, false))
        m_icon.Uninstall();
}

void CTrayIconManager::EnablePopupMenu(bool enable) {
    if (m_installed)
        m_icon.EnablePopupMenu(enable);
}

void CTrayIconManager::__ShowPanel() {
    const ZQ::Types::ZQPoint place = m_icon.GetBounds();
    auto* const panel = new CTrayPopupForm; // it belongs to its window
    panel->BuildUI();
    panel->MoveTo(place.x, place.y);
    CFormScreenUtils::LimitInWorkSpace(panel); // status bars may also lie at the lower edge
    panel->Show();
}

} // namespace Varnu::UI
