#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/form/PopupBaseForm.h"

namespace Varnu::UI {

// The panel of the status-bar icon: write, receive, quit. UI thread.
class CTrayPopupForm : public CPopupBaseForm {
public:
    CTrayPopupForm() : CPopupBaseForm("tray_menu.xml") {}
    void BuildUI() override;

private:
    void __CreateNewEMail();
    void __GetAllEmail();

    CPanelView m_accountPanel; // the layout fills it
    CButton m_exit;
    CButton m_email;
    CButton m_collect;
};

} // namespace Varnu::UI
