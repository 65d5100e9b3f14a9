#pragma once

#include "DllUIWrapper/controls/Checkbox.h"
#include "DllUIWrapper/controls/EditView.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "Postwerk/account/ui/LoginFormAction.h"
#include "Postwerk/account/ui/MiniToolbarView.h"
#include "Postwerk/account/ui/NewAccount.h"

namespace Varnu::UI {

class ILoginModePanelAction;

// The window in which an account is added: it finds the servers, signs in and closes. UI thread.
class CLoginForm : public CXmlFormT<CLoginForm>, public ILoginFormAction {
public:
    CLoginForm() : CXmlFormT("login/login.xml") {}

    void BuildUI() override;
    void OnOpened() override { m_address.SetFocus(); }
    void OnClosed() override { m_account.GiveUp(); }
    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override;
    std::string GetAccountStr() override;
    bool IsOpen() const { return m_account.IsOpen(); }

private:
    using record_ptr = boost::shared_ptr<PluginNS::EMailDomainInfo>;

    void __OnLanguageChanged();
    void __ShowProgress(const char* textId); // null: the fields again
    bool __IsReady() const { return IsOpen() && m_progressPanel.GetVisible() != 1; }

    // The steps of a sign-in, in their order; see LoginSteps.cpp.
    void __OnLoginButton();
    std::wstring __FindInputError(const std::string& address, const std::string& password) const;
    void __DetectProvider(const std::string& address, const std::string& password);
    void __OnProviderDetected(const std::string& domainId);
    void __CheckServer(const std::string& address, const char* errorTextId,
                       const boost::function<void()>& next);
    void __OnContinueLogin(const std::string& domainId);
    void __TryLogin(const record_ptr& servers);
    void __OnLoginResult(const record_ptr& servers, const mail_result_t& result);
    void __OnLogined();
    void __OnFirstEmailLoginError(const record_ptr& servers, PluginNS::IEMailErrorInfoWrapper& error);

    CNewAccount m_account;
    CButton m_loginButton;
    CButton m_oauthButton;
    CEditView m_address;
    CEditView m_password;
    CCheckbox m_defaultAccount;
    CPanelView m_formPanel;
    CPanelView m_progressPanel;
    CIndicatorViewWrapper m_spinner;
    CTextView m_progressText;
    boost::shared_ptr<ILoginModePanelAction> m_modePanel;
    CMiniToolbarView m_captionBar;
    CTypedNotifyWrapper m_languageChanged;
    CTypedNotifyWrapper m_continueLogin;
};

} // namespace Varnu::UI
