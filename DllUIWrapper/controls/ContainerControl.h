#pragma once

#include "DllUIWrapper/controls/BaseControl.h"
#include "platform/viewkit/Controls.h"

namespace Varnu::UI {

// The base of the wrapper Control of something that holds other controls.
template <class Control>
class CBaseContainerControlT : public CBaseControlT<Control> {
public:
    using CBaseControlT<Control>::Attach;
    void Attach(ZQ::UI::IUIObject* control) override {
        m_container.Take(control);
        CBaseControlT<Control>::Attach(control);
    }

    // The container keeps the child alive from here on.
    void AddChild(ZQ::UI::IUIObject* child) { m_container(&ZQ::UI::IContainerAction::AddChild, child); }
    void RemoveChild(ZQ::UI::IUIObject* child) { m_container(&ZQ::UI::IContainerAction::RemoveChild, child); }
    ZQ::UI::IUIObject* GetChildAt(int index) const {
        return m_container(&ZQ::UI::IContainerAction::GetChildAt, index);
    }
    int GetChildCount() const { return m_container(&ZQ::UI::IContainerAction::GetChildCount); }

    void RemoveAndFreeAll() {
        for (int i = GetChildCount() - 1; i >= 0; --i)
            RemoveChild(GetChildAt(i));
    }

private:
    CControlActionT<ZQ::UI::IContainerAction> m_container{"IContainerAction"};
};

class CControlPanel : public CBaseContainerControlT<CControlPanel> {};

} // namespace Varnu::UI
