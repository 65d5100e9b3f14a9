#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "DllUIWrapper/wrapper/OSCallManager.h"
#include "Postwerk/account/AddrAuthQueue.h"
#include "Postwerk/account/EMailDomainManager.h"
#include "Postwerk/account/MxLookup.h"
#include "Postwerk/account/oauth/EMailProxyConfig.h"
#include "Postwerk/account/ui/CheckAddressForm.h"
#include "Postwerk/account/ui/LoginForm.h"
#include "Postwerk/account/ui/LoginModePanel.h"
#include "Postwerk/account/ui/LoginTexts.h"
#include "Postwerk/config/AppSettingManager.h"
#include "Postwerk/context/AccountFolder.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/helper/Questions.h"
#include "Postwerk/notify/AppActions.h"

#include <algorithm>

// What the login form does from the press of its button to the new account. The person may close the window
// whenever a step waits, for a question too.
namespace Varnu::UI {
namespace {

using namespace PluginNS;
using LangUtils::GetMText;

constexpr int kLookAgain = 300; // milliseconds
constexpr char kIllegalAddress[] = "%1%: the email address format is illegal";

void Toast(const std::wstring& text) {
    if (!text.empty())
        Dlg::CToastDialog::ShowMessage(text);
}

// Empty for an address that can become an account, whose folder is named after it.
std::wstring FindAddressError(const std::string& address) {
    if (!CAccountFolder::IsUsableName(address))
        return LoginTexts::WithAddress(kIllegalAddress, address);
    return CNewAccount::IsListed(address) ? LoginTexts::WithAddress("Account:%1% has already login!", address)
                                          : L"";
}

bool IsAnotherInFront(const ZQ::UI::INativeWindow* own) {
    return std::ranges::any_of(CDllApplication::GetWindows(), [own](const auto& window) {
        return window.Get() != own && window->IsForeground();
    });
}

void OfferRelayOnce() {
    const auto* const relays = CEMailProxyConfigManager::GetInstance();
    auto* const settings = ConfigNS::CAppSettingManager::GetInstance();
    if ((relays->GetOAuth2Proxy().empty() && relays->GetGoogleApiProxy().empty()) ||
        !std::exchange(settings->setting.bFirstTimeGmailLogin, false))
        return;
    settings->setting.bEnableGmailCustomize =
        Confirm("Do You want to enable Gmail boost? You can change this later in system preference.");
    settings->Save();
}

} // namespace

void CLoginForm::__OnLoginButton() {
    if (!__IsReady())
        return;
    const std::string address = GetAccountStr();
    const std::string password = PlainName(CCodecConvertHelper::UnicodeToUtf8(m_password.GetText()));
    std::wstring error = __FindInputError(address, password);
    if (!error.empty())
        return Toast(error);
    if (m_modePanel->GetLoginMode() == LoginAutoDetect)
        return __DetectProvider(address, password);

    record_ptr servers;
    if (!m_modePanel->GetDomainInfo(servers, error))
        return Toast(error);
    if (address.find('@') == address.npos && !Confirm(LoginTexts::WithAddress("name_without_host", address)))
        return;
    const auto login = [=, this] {
        if (!__IsReady())
            return;
        m_account.Identity().SetInfo({address, password, servers->domainId});
        __TryLogin(servers);
    };
    if (!servers->domainId.empty())
        return login();
    __CheckServer(servers->imapAddress, "IMAP address connect failed.",
                  [=, this] { __CheckServer(servers->smtpAddress, "SMTP address connect failed.", login); });
}

std::wstring CLoginForm::__FindInputError(const std::string& address, const std::string& password) const {
    if (address.empty())
        return GetMText("Account is empty!");
    if (m_modePanel->GetLoginMode() != LoginManual && address.find('@') == address.npos)
        return LoginTexts::WithAddress(kIllegalAddress, address);
    return password.empty() ? GetMText("Password is empty!") : FindAddressError(address);
}

void CLoginForm::__DetectProvider(const std::string& address, const std::string& password) {
    const std::string domain = address.substr(address.rfind('@') + 1);
    const std::string domainId = G::EMailDomainManager()->GetDomainId(domain);
    m_account.Identity().SetInfo({address, password, domainId});
    if (!domainId.empty())
        return __OnContinueLogin(domainId);
    __ShowProgress("Looking for your provider…");
    LoopNS::CDbLoop::GetInstance()->Check().Post([form = weak_from_this(), domain] {
        UILoop::Post(BindWeak(form, &CLoginForm::__OnProviderDetected, FindProviderByMx(domain)));
    });
}

void CLoginForm::__OnProviderDetected(const std::string& domainId) {
    if (!IsOpen())
        return;
    // The question would take the keys from the window in which the person has gone on.
    if (domainId.empty() && !IsForegroundWindow()) {
        UILoop::DelayPost(BindWeak(weak_from_this(), &CLoginForm::__OnProviderDetected, domainId),
                          kLookAgain);
        return;
    }
    __ShowProgress(nullptr);
    if (!domainId.empty())
        return __OnContinueLogin(domainId);
    m_modePanel->PopupModeSelectForm(BindWeak(weak_from_this(), &CLoginForm::__OnContinueLogin));
}

void CLoginForm::__CheckServer(const std::string& address, const char* errorTextId,
                               const boost::function<void()>& next) {
    if (!IsOpen())
        return;
    PopupCheckAddressForm(this, address, [form = weak_from_this(), errorTextId, next](int result) {
        if (const auto self = form.lock())
            result == AddrReached ? next() : Toast(LoginTexts::ForUnreachableServer(errorTextId, result));
    });
}

void CLoginForm::__OnContinueLogin(const std::string& domainId) {
    if (!__IsReady())
        return;
    m_account.Identity().UpdateDomainId(domainId);
    __TryLogin(G::EMailDomainManager()->GetDomainInfoByDomainId(domainId));
}

void CLoginForm::__TryLogin(const record_ptr& servers) {
    if (!servers)
        return Toast(GetMText("Domain info error."));
    __ShowProgress(servers->domainId == kOAuthDomainId ? "Go on in your browser…" : "Signing in…");
    if (servers->domainId == kGmailDomainId)
        OfferRelayOnce();
    if (IsOpen())
        m_account.Login(servers, BindWeak(weak_from_this(), &CLoginForm::__OnLoginResult, servers));
}

void CLoginForm::__OnLoginResult(const record_ptr& servers, const mail_result_t& result) {
    if (IsOpen())
        result->IsSuccess() ? __OnLogined() : __OnFirstEmailLoginError(servers, *result);
}

void CLoginForm::__OnLogined() {
    if (!IsOpen())
        return;
    m_account.TakeOverLogin();
    if (const std::wstring error = FindAddressError(m_account.Identity().GetAccount()); !error.empty()) {
        // The next try shall ask the browser again, not take this address's stored token.
        m_account.Identity().SetInfo({});
        __ShowProgress(nullptr);
        return Toast(error);
    }
    // What a deleted account of this address has left, unsent mail too, must not become the new one's.
    if (G::ContextManager()->IsBeingDeleted(m_account.Identity().GetAccount())) {
        UILoop::DelayPost(BindWeak(weak_from_this(), &CLoginForm::__OnLogined), kLookAgain);
        return;
    }
    m_account.Adopt(m_defaultAccount.IsChecked());
    Close();
}

void CLoginForm::__OnFirstEmailLoginError(const record_ptr& servers, IEMailErrorInfoWrapper& error) {
    __ShowProgress(nullptr);
    m_account.RecordFailure(error.What());
    // Many type the servers that a provider's instructions name.
    const auto provider = servers->domainId.empty()
                              ? G::EMailDomainManager()->FindByImapAddress(servers->imapAddress)
                              : servers;
    const std::wstring text = LoginTexts::ForFailedLogin(error, provider.get());
    // The message box and the browser would take the keys from the window in which the person has gone on.
    if (IsAnotherInFront(GetNativeWindow()))
        return CAppActions::Table().showError(text);
    IMessageBoxAction::ShowMessage(text);
    if (provider && !provider->helpUrl.empty())
        COSCallManager::GetInstance()->OpenUrl(
            CCodecConvertHelper::Utf8ToUnicode(provider->helpUrl + "?lang="));
}

} // namespace Varnu::UI
