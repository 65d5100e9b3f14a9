/*
 * Wires the buttons of the status-bar panel to the program's actions. Writing and receiving start
 * their work and then close the panel. Whether they can be used is decided once, while the panel
 * is built, by whether there is an account.
 */
#include "Postwerk/desktop/trayicon/TrayPopupForm.h"

#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/desktop/VarnuApplication.h"
#include "Postwerk/desktop/WriteNewMail.h"
#include "Postwerk/email/sync/EMailAllNewEMail.h"

namespace Varnu::UI {

void CTrayPopupForm::BuildUI() {
    CPopupBaseForm::BuildUI();
    m_accountPanel.Attach(FindControl("account_panel"));
    m_exit.Attach(FindControl("btn_exit"));
    m_email.Attach(FindControl("btn_email"));
    m_collect.Attach(FindControl("btn_collect"));

    m_exit.SetOnClick([] { CVarnuApplication::GetInstance()->CloseApp(); });
    m_email.SetOnClick([this] { __CreateNewEMail(); });
    m_collect.SetOnClick([this] { __GetAllEmail(); });
    const bool hasAccount = !G::ContextManager()->GetList().empty();
    m_email.SetEnabled(hasAccount);
    m_collect.SetEnabled(hasAccount);
}

void CTrayPopupForm::__CreateNewEMail() {
    // Posted, so that WriteNewMail runs from the UI loop, after this click handler has returned.
    UILoop::Post(&WriteNewMail);
    Close();
}

void CTrayPopupForm::__GetAllEmail() {
    PluginNS::CEMailAllNewEMail::GetAllNewEMails();
    Close();
}

} // namespace Varnu::UI
