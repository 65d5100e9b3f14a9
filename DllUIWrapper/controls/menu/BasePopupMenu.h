#pragma once

#include "DllUIWrapper/controls/ControlAction.h"
#include "platform/viewkit/Menu.h"

#include <string>

namespace Varnu::UI {

// A pop-up menu, known by the command ids of its items. It may go as soon as it has popped up: the choice is
// still reported. Without a menu behind it, it does nothing.
class CBasePopupMenu {
public:
    CBasePopupMenu() = default;
    CBasePopupMenu(const CBasePopupMenu&) = delete;
    CBasePopupMenu& operator=(const CBasePopupMenu&) = delete;

    // A null parent is the top level. Handles stay valid while their item exists.
    void* AddItem(void* parent, const std::wstring& title, int id) {
        return m_action(&Action::AddItem, parent, title.c_str(), id, nullptr);
    }
    void* GetHandleByMenuId(int id) const { return m_action(&Action::GetHandleByMenuId, id); }
    void EnableMenuItem(void* item, bool enable) { m_action(&Action::EnableMenuItem, item, enable); }

    // The menu holds the callback, which gets the command id of the chosen item.
    void SetCallback(ZQ::UI::IMenuCallback* callback) { m_action(&Action::SetCallback, callback); }
    void SetEventCallback(ZQ::UI::IMenuEventCallback* callback) {
        m_action(&Action::SetEventCallback, callback);
    }
    void PopupAtClick() { m_action(&Action::PopupAtClick); }

    ZQ::UI::IQueryObject* GetRaw() const { return m_menu.Get(); }

protected:
    using Action = ZQ::UI::IPopupMenuAction;

    ~CBasePopupMenu() = default;
    void _SetMenu(ZQ::UI::IQueryObject* menu) {
        m_menu = menu;
        m_action.Take(menu);
    }

    CControlActionT<Action> m_action{"IPopupMenuAction"};

private:
    CMiniComPointerT<ZQ::UI::IQueryObject> m_menu;
};

} // namespace Varnu::UI
