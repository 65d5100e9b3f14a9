#include "DllUIWrapper/form/PopupBaseForm.h"

#include "DllUIWrapper/form/XmlUIHelper.h"
#include "platform/viewkit/Popover.h"

namespace Varnu::UI {

CPopHookHelper::CPopHookHelper() : m_popover(CXmlUIHelper::CreateObject("popover")) {
    if (m_popover)
        m_action = static_cast<ZQ::UI::IPopoverAction*>(m_popover->GetAction("IPopoverAction"));
}

void CPopHookHelper::Popup(CXmlForm* form, bool activate) {
    if (m_action)
        m_action->Popup(form->GetNativeWindow(), activate);
}

void CPopupBaseForm::BuildUI() {
    CXmlForm::BuildUI();
    TopMost();
    SetNoTaskBar(true);
}

} // namespace Varnu::UI
