#pragma once

#include "DllUIWrapper/controls/menu/BasePopupMenu.h"

namespace Varnu::UI {

// A menu from a menu file.
class CPopupXmlMenuWrapper : public CBasePopupMenu {
public:
    void LoadMenu(const std::string& file);
    // Without a menu, or with one that has no items.
    bool IsNull() const { return m_action(&Action::GetItemCount) == 0; }

    using CBasePopupMenu::AddItem;
    void* AddItem(void* parent, const std::wstring& title, int id, const std::string& icon);
    void RemoveItem(void* parent, void* item) { m_action(&Action::RemoveItem, parent, item); }
    bool RemoveMenuItem(int id);

    // Positions count all items, nested ones too, in the order of the file.
    int GetIndexByHandle(void* item) const { return m_action ? m_action->GetPosition(item) : -1; }
    void ModifyTitle(int position, const std::wstring& title) {
        m_action(&Action::SetTitle, position, title.c_str());
    }
    void ModifyTitleByMenuId(int id, const std::wstring& title);
};

} // namespace Varnu::UI
