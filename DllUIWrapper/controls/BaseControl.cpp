#include "DllUIWrapper/controls/BaseControl.h"

#include "DllUIWrapper/controls/ControlEvents.h"
#include "DllUIWrapper/form/FormScreenUtils.h"
#include "platform/viewkit/Controls.h"

namespace Varnu::UI {

void CBaseControl::__SetEvent(ZQ::UI::GuiEvent event, const Callback& callback) {
    if (m_control)
        m_control->SetEvent(event, new CClickEventWrapper(_Guard(callback)));
}

void CBaseControl::SetOnLoseFocusCallback(const ControlCallback& callback) {
    if (m_control)
        m_control->SetEvent(ZQ::UI::GuiEvent::LostFocus,
                            callback ? new CClickEventWrapper2(_Guard(callback)) : nullptr);
}

ZQ::Types::ZQRect CBaseControl::GetScreenRect() const {
    return m_control ? CFormScreenUtils::GetScreenRect(m_control.Get()) : ZQ::Types::ZQRect();
}

void CBaseControl::ChangeLayoutWidth(int width) {
    ZQ::UI::layout_record_t layout = m_control(&ZQ::UI::IUIObject::GetLayout);
    if (!m_control || layout.width == width)
        return;
    layout.width = width;
    m_control->SetLayout(layout);
}

void CBaseControl::RemoveFromParent() {
    CControlActionT<ZQ::UI::IContainerAction> container("IContainerAction");
    container.Take(m_control(&ZQ::UI::IUIObject::GetParent));
    container(&ZQ::UI::IContainerAction::RemoveChild, m_control.Get());
}

} // namespace Varnu::UI
