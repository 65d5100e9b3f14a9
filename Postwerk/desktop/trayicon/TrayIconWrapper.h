#pragma once

#include "platform/viewkit/TrayIcon.h"

#include <boost/function.hpp>

#include <string>

namespace ZQ::Services {
struct INativeImage;
}

namespace Varnu::UI {

// The program's item in the status bar. It is made by the first call that needs it; where the desktop has no
// status bar, nothing happens. UI thread.
class CTrayIconWrapper {
public:
    using Callback = boost::function<void()>;

    CTrayIconWrapper() = default;
    CTrayIconWrapper(const CTrayIconWrapper&) = delete;
    CTrayIconWrapper& operator=(const CTrayIconWrapper&) = delete;
    virtual ~CTrayIconWrapper() { Uninstall(); }

    void Install();
    void Uninstall();
    void SetIcon(const std::string& resourceName);
    void SetIcon(ZQ::Services::INativeImage* image);
    void SetTitle(const std::wstring& title);
    void SetBadge(int count);
    void EnablePopupMenu(bool enable) { m_popupMenu = enable; }
    bool IsPopupMenuEnabled() const { return m_popupMenu; }
    void SetOnMenuPopup(const Callback& callback) { m_onMenuPopup = callback; }
    void SetOnDbClick(const Callback& callback) { m_onClick = callback; } // for single clicks too
    ZQ::Types::ZQPoint GetBounds(); // where a panel of the item opens, on the screen

private:
    ZQ::UI::ITrayIcon* __Item(); // may be null
    void __OnMenuPopup();
    void __OnDbClick();

    CMiniComPointerT<ZQ::UI::ITrayIcon> m_item;
    bool m_popupMenu = true;
    Callback m_onMenuPopup;
    Callback m_onClick;
};

} // namespace Varnu::UI
