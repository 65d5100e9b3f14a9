#pragma once

#include "DllUIWrapper/controls/menu/BasePopupMenu.h"

namespace Varnu::UI {

// A menu built item by item, after Create.
class CPopupMenuWrapper : public CBasePopupMenu {
public:
    void Create();

    using CBasePopupMenu::AddItem;
    // Without an icon, no room is kept for one.
    void* AddItem(const std::wstring& title, int id, ZQ::UI::INativeDrawable* icon = nullptr);
    void AddSeparator() { m_action(&Action::AddSeparator); }
    void SetIconVisable(void* item, bool visible) { m_action(&Action::SetIconVisible, item, visible); }
    // The check mark.
    void SetSelected(void* item, bool selected) { m_action(&Action::SetSelected, item, selected); }
    bool IsSelected(void* item) const { return m_action(&Action::IsSelected, item); }
    void Popup(int x, int y) { m_action(&Action::Popup, x, y); }
};

} // namespace Varnu::UI
