#pragma once

#include "DllUIWrapper/helper/SingletonSupport.h"
#include "Postwerk/desktop/trayicon/TrayIconWrapper.h"

namespace Varnu::UI {

// Keeps the program in the status bar: a click hides and shows its windows, the menu event opens a small
// panel. UI thread.
class CTrayIconManager : public CSingletonSupportT<CTrayIconManager> {
public:
    virtual ~CTrayIconManager() = default;

    void Install();
    void Uninstall();
    void EnablePopupMenu(bool enable); // only while it is installed
    bool IsPopupMenuEnabled() const { return m_icon.IsPopupMenuEnabled(); }

    // The program doesn't call what follows.
    void ChangeBadge(int count) { m_icon.SetBadge(count); }

private:
    void __ShowPanel();

    CTrayIconWrapper m_icon;
    bool m_installed = false;
};

} // namespace Varnu::UI
