#pragma once

#include "DllUIWrapper/controls/BaseControl.h"
#include "DllUIWrapper/controls/menu/BasePopupMenu.h"
#include "DllUIWrapper/helper/Callback.h"
#include "platform/viewkit/Lists.h"

#include <boost/function.hpp>

#include <vector>

namespace Varnu::UI {

// A button that shows the picked item of its menu.
class CPopupButtonWrapper : public CActionControlT<CPopupButtonWrapper, ZQ::UI::IPopupButtonAction> {
public:
    CPopupButtonWrapper() : CActionControlT("IPopupButtonAction") {}

    void SetMenu(const CBasePopupMenu* menu) { m_action(&Action::SetMenu, menu->GetRaw()); }
    // A menu of these titles. `picked` hears the index of the one that the person picks, unless the window
    // has closed meanwhile.
    void SetChoices(const std::vector<std::wstring>& titles, const boost::function<void(int)>& picked = {});
    // Nothing is picked when it is negative.
    void SetSelectedIndex(int index) { m_action(&Action::SetSelectedIndex, index); }
    int GetSelectedIndex() const { return m_action ? m_action->GetSelectedIndex() : -1; }
    std::wstring GetText() const { return m_action ? m_action->GetText() : L""; }

private:
    const CLifeToken m_life;
};

} // namespace Varnu::UI
