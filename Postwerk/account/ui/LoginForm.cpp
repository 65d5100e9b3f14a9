#include "Postwerk/account/ui/LoginForm.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/account/oauth/GMailoAuthWrapperAction.h"
#include "Postwerk/account/ui/LoginModePanel.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "platform/mailwire/record/AddressLook.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {

using LangUtils::GetMText;
using namespace ZQ::Types;

void ILoginFormAction::LoginNewAccount() {
    static boost::weak_ptr<CLoginForm> last;
    if (const auto form = last.lock(); form && form->IsOpen())
        return form->BringWindowToTop();
    const auto form = boost::make_shared<CLoginForm>();
    form->BuildUI();
    form->Show();
    last = form;
}

void CLoginForm::BuildUI() {
    CXmlFormT::BuildUI();
    m_loginButton.Attach(FindControl("btn_login"));
    m_oauthButton.Attach(FindControl("btn_oauth"));
    m_address.Attach(FindControl("account_id"));
    m_password.Attach(FindControl("password_id"));
    m_defaultAccount.Attach(FindControl("defalut_account"));
    m_defaultAccount.SetChecked(G::ContextManager()->GetList().empty());
    m_formPanel.Attach(FindControl("form_panel"));
    m_progressPanel.Attach(FindControl("logining_panel"));
    m_spinner.Attach(FindControl("logining_spinner"));
    m_progressText.Attach(FindControl("logining_text"));
    m_captionBar.Attach(FindControl("captionbar"));
    m_modePanel = ILoginModePanelAction::CreateNew(this, this);
    if (!IGMailoAuthWrapperAction::IsAvailable()) {
        ZQ::UI::IUIObject* const panel = FindControl("oauth_panel");
        panel->SetVisible(0);
        Resize(GetWindowRect().width, GetWindowRect().height - panel->GetLayout().height);
    }

    m_loginButton.SetOnClick([this] { __OnLoginButton(); });
    m_oauthButton.SetOnClick([this] { __OnContinueLogin(PluginNS::kOAuthDomainId); });
    m_address.SetOnKeyDownCallback([this](int key, bool* handled) {
        if ((*handled = key == KeyTab || key == KeyReturn))
            m_password.SetFocus();
    });

    const auto hub = G::GlobalNotificationManager();
    m_languageChanged = hub->onLanguageChanged.Add([this] { __OnLanguageChanged(); });
    m_continueLogin = hub->loginEventSection.onContinueLogin.Add(
        BindWeak(weak_from_this(), &CLoginForm::__OnContinueLogin));
}

void CLoginForm::KeyDown(const NativeWindowKeyInfo& info, bool& handled) {
    if (handled)
        return;
    handled = info.key == KeyReturn || info.key == KeyEscape;
    if (info.key == KeyReturn)
        UILoop::Post(BindWeak(weak_from_this(), &CLoginForm::__OnLoginButton));
    else if (handled)
        Close();
}

// With the host as mail servers know it, and as mails and invitations name the person.
std::string CLoginForm::GetAccountStr() {
    const std::string address = PlainName(CCodecConvertHelper::UnicodeToUtf8(m_address.GetText()));
    return Mailwire::WithPlainHost(AsciiText::Lower(address));
}

void CLoginForm::__OnLanguageChanged() {
    static constexpr std::pair<const char*, const char*> kTexts[] = {
        {"btn_login", "Login"},
        {"btn_oauth", "Gmail"},
        {"defalut_account", "Set to Default Login Account"},
        {"text_account", "email_account"},
        {"text_password", "account_password"},
        {"text_zorvan_login", "Zorvan Login"},
        {"add_your_account", "Add you email account"},
    };
    if (!IsOpen())
        return;
    for (const auto& [control, textId] : kTexts)
        FindControl(control)->SetText(GetMText(textId));
    m_address.SetHint(GetMText("email account"));
    m_password.SetHint(GetMText("password"));
    SetWindowsText(GetMText("Zorvan Login"), true);
}

void CLoginForm::__ShowProgress(const char* textId) {
    m_formPanel.SetVisible(!textId);
    m_progressPanel.SetVisible(textId != nullptr);
    if (textId) {
        m_progressText.SetText(GetMText(textId));
        m_spinner.Start();
    } else {
        m_spinner.Stop();
        m_password.SetFocus();
    }
}

} // namespace Varnu::UI
