#pragma once

#include "DllUIWrapper/controls/menu/PopupXmlMenuWrapper.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

namespace ZQ::UI {
struct INativeWindow;
}

namespace Varnu::UI {

// A menu from a menu file that lists the open windows below its item 1005. It lives until the process ends.
// UI thread.
class CWindowMenu {
public:
    using action_map_t = std::map<int, std::function<void()>>; // by command id; the others do nothing

    // Null, as GetRaw, when the file gives no menu.
    ZQ::UI::IPopupMenuAction* Load(const std::string& file, action_map_t actions);
    ZQ::UI::IQueryObject* GetRaw() const { return m_menu.GetRaw(); }

    void ListWindows(); // before the menu opens
    void Choose(int id) const;

private:
    CPopupXmlMenuWrapper m_menu;
    action_map_t m_actions;
    // Those that the menu shows. They may have closed since, so each is only compared with the open ones.
    std::vector<const ZQ::UI::INativeWindow*> m_windows;
};

} // namespace Varnu::UI
