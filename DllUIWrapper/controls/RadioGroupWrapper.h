#pragma once

#include "DllUIWrapper/controls/ContainerControl.h"

namespace Varnu::UI {

// Hands the newly checked item of a radio group to a function.
class CItemCheckedListener : public CFunctionObjectT<CItemCheckedListener, ZQ::UI::IItemCheckedListener,
                                                     CBaseControl::ControlCallback> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnItemChecked(ZQ::UI::IUIObject*, ZQ::UI::IUIObject* item) override { _Call(item); }
};

// A radio group whose items stand in the layout.
class CRadioGroupWrapper : public CActionControlT<CRadioGroupWrapper, ZQ::UI::IRadioGroupAction,
                                                  CBaseContainerControlT<CRadioGroupWrapper>> {
public:
    CRadioGroupWrapper() : CActionControlT("IRadioGroupAction") {}

    ZQ::UI::IUIObject* GetCheckedItem() const { return m_action(&Action::GetCheckedItem); }
    void SetCheckedItem(const std::string& name) {
        if (m_action)
            m_action->CheckItem(name.c_str());
    }
    void ClearChecked() { m_action(&Action::ClearChecked); }
    // Also runs when SetCheckedItem checks another item.
    void SetCallback(const ControlCallback& callback) {
        if (m_action)
            m_action->SetListener(new CItemCheckedListener(_Guard(callback)));
    }
};

} // namespace Varnu::UI
