#include "Postwerk/account/ui/LoginModePanel.h"

#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/account/EMailDomainManager.h"
#include "Postwerk/account/ui/EMailProviderForm.h"
#include "Postwerk/account/ui/IMAPConfigPanel.h"
#include "Postwerk/account/ui/LoginFormAction.h"
#include "Postwerk/account/ui/LoginTexts.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {
namespace {

class CLoginModePanel : public ILoginModePanelAction, public boost::enable_shared_from_this<CLoginModePanel> {
public:
    using provider_callback_t = boost::function<void(const std::string&)>;

    CLoginModePanel(CXmlForm* parent, ILoginFormAction* loginForm);

    int GetLoginMode() override { return m_mode; }
    bool GetDomainInfo(boost::shared_ptr<PluginNS::EMailDomainInfo>& record,
                       std::wstring& errorText) override;
    void PopupModeSelectForm(const provider_callback_t& callback) override;

private:
    void __OnChosen(const provider_callback_t& callback, int mode, const std::string& domainId);
    void __PopupFormCb(int mode, const std::string& domainId);
    void __ShowManualPanel(bool show);
    void __ShowMode(const std::string& textId, const char* logo = nullptr);

    CXmlForm* const m_parent;
    ILoginFormAction* const m_loginForm;
    const boost::shared_ptr<IMAPConfigPanelAction> m_manualPanel;
    CPanelView m_panel;
    CImageView m_logo;
    CTextView m_text;
    CButton m_chooseButton;
    std::string m_domainId; // with LoginProvider
    int m_mode = LoginAutoDetect;
};

CLoginModePanel::CLoginModePanel(CXmlForm* parent, ILoginFormAction* loginForm)
    : m_parent(parent)
    , m_loginForm(loginForm)
    , m_manualPanel(IMAPConfigPanelAction::CreateNew(parent->FindControl("config_panel"))) {
    m_panel.Attach(parent->FindControl("login_mode_panel"), [this] { PopupModeSelectForm({}); });
    m_logo.Attach(m_panel.FindControl("img_login_mode"));
    m_text.Attach(m_panel.FindControl("text_login_mode"));
    m_chooseButton.Attach(m_panel.FindControl("choose_login_mode"),
                          [this] { PopupModeSelectForm({}); }); // the keyboard's way there
}

bool CLoginModePanel::GetDomainInfo(boost::shared_ptr<PluginNS::EMailDomainInfo>& record,
                                    std::wstring& errorText) {
    if (m_mode != LoginProvider)
        return m_mode == LoginManual && m_manualPanel->GetDomainInfo(record, errorText);
    record = G::EMailDomainManager()->GetDomainInfoByDomainId(m_domainId);
    return record != nullptr;
}

void CLoginModePanel::PopupModeSelectForm(const provider_callback_t& callback) {
    const auto rect = m_panel.GetScreenRect();
    IEMailProviderFormAction::ShowProviderForm(
        rect.x, rect.y + rect.height,
        callback ? LoginTexts::WithAddress("no_servers_found", m_loginForm->GetAccountStr()) : L"",
        BindWeak(weak_from_this(), &CLoginModePanel::__OnChosen, callback));
}

void CLoginModePanel::__OnChosen(const provider_callback_t& callback, int mode, const std::string& domainId) {
    __PopupFormCb(mode, domainId);
    if (mode == LoginProvider)
        CallCopy(callback, domainId);
}

void CLoginModePanel::__PopupFormCb(int mode, const std::string& domainId) {
    if (mode == m_mode && domainId == m_domainId)
        return;
    m_mode = mode;
    m_domainId = domainId;
    __ShowManualPanel(mode == LoginManual);
    if (mode == LoginAutoDetect) {
        __ShowMode("Auto Detect");
    } else if (mode == LoginManual) {
        __ShowMode("IMAP");
        const std::string address = m_loginForm->GetAccountStr();
        if (const std::size_t at = address.rfind('@'); at != address.npos) {
            m_manualPanel->SetDomainText(address.substr(at + 1));
            m_manualPanel->SetFocus(); // what the person has to look at next
        }
    } else {
        const auto* const provider =
            std::ranges::find(kOfferedProviders, domainId, &offered_provider_t::domainId);
        if (provider == std::end(kOfferedProviders))
            __ShowMode(domainId);
        else
            __ShowMode(provider->textId, provider->logo);
    }
}

void CLoginModePanel::__ShowManualPanel(bool show) {
    if (show == m_manualPanel->IsVisible())
        return;
    const auto window = m_parent->GetWindowRect();
    m_manualPanel->SetVisible(show);
    m_parent->Resize(window.width, window.height + (show ? 1 : -1) * m_manualPanel->GetHeight());
}

void CLoginModePanel::__ShowMode(const std::string& textId, const char* logo) {
    m_text.SetText(LangUtils::GetMText(textId));
    m_logo.SetVisible(logo != nullptr);
    if (logo)
        m_logo.SetResourceDrawable(logo);
}

} // namespace

boost::shared_ptr<ILoginModePanelAction> ILoginModePanelAction::CreateNew(CXmlForm* parent,
                                                                          ILoginFormAction* loginForm) {
    return boost::make_shared<CLoginModePanel>(parent, loginForm);
}

} // namespace Varnu::UI
