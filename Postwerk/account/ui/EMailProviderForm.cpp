#include "Postwerk/account/ui/EMailProviderForm.h"

#include "DllUIWrapper/controls/Checkbox.h"
#include "DllUIWrapper/controls/EditView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TabPage.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/form/FormScreenUtils.h"
#include "DllUIWrapper/form/PopupBaseForm.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/account/ui/Providers.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <boost/lexical_cast/try_lexical_convert.hpp>

#include <map>
#include <optional>

namespace Varnu::UI {
namespace {

constexpr int kGapBelowControl = 4;

// A server on the page where both are typed.
struct CCustomServer {
    void Attach(const CXmlForm& form, const std::string& protocol) {
        host.Attach(form.FindControl("txt_" + protocol));
        port.Attach(form.FindControl("txt_" + protocol + "_port"));
        ssl.Attach(form.FindControl("chk_" + protocol));
    }
    std::optional<int> GetPort() const {
        int number = 0;
        const std::string text = CCodecConvertHelper::UnicodeToUtf8(port.GetText());
        return boost::conversion::try_lexical_convert(text, number) ? std::optional(number) : std::nullopt;
    }
    std::string GetAddress() const {
        return CCodecConvertHelper::UnicodeToUtf8(host.GetText()) + ":" + std::to_string(*GetPort());
    }
    std::string GetFeature() const { return ssl.IsChecked() ? "ssl" : ""; }

    CEditView host, port;
    CCheckbox ssl;
};

class CEMailProviderForm : public CPopupBaseForm {
public:
    CEMailProviderForm(const std::wstring& notFound, const IEMailProviderFormAction::callback_t& callback)
        : CPopupBaseForm("login/choose_mail_form.xml")
        , m_notFound(notFound)
        , m_callback(callback) {}

    void BuildUI() override;
    void OnOpened() override { m_buttons[m_notFound.empty() ? "auto_detect" : "imap"].SetFocus(); }
    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override;

private:
    void __AddButton(const std::string& name, const CBaseControl::Callback& action);
    void __TellWhatWasNotFound();
    void __ShowPage(const std::string& page, const std::string& firstButton);
    void __Choose(int mode, const std::string& domainId);
    const char* __FindCustomError() const;
    void __OnCustomOk();

    const std::wstring m_notFound;
    IEMailProviderFormAction::callback_t m_callback;
    std::map<std::string, CButton> m_buttons;
    CBaseControl::Callback m_focusedAction;
    CTabPage m_pages;
    CCustomServer m_imap, m_smtp;
    CTextView m_customError;
};

void CEMailProviderForm::BuildUI() {
    CPopupBaseForm::BuildUI();
    m_pages.Attach(FindControl("provider_container"));
    m_imap.Attach(*this, "imap");
    m_smtp.Attach(*this, "smtp");
    m_customError.Attach(FindControl("txt_custom_error"));

    for (const offered_provider_t& provider : kOfferedProviders)
        __AddButton(provider.control, [this, &provider] { __Choose(LoginProvider, provider.domainId); });
    __AddButton("auto_detect", [this] { __Choose(LoginAutoDetect, ""); });
    __AddButton("imap", [this] { __Choose(LoginManual, ""); });
    __AddButton("other", [this] { __ShowPage("other_page", "btn_back"); });
    __AddButton("btn_customized", [this] { __ShowPage("custom_page", "btn_custom_ok"); });
    for (const char* back : {"btn_back", "btn_custom_back"})
        __AddButton(back, [this] { __ShowPage("provider_page", "other"); });
    __AddButton("btn_custom_ok", [this] { __OnCustomOk(); });
    if (!m_notFound.empty())
        __TellWhatWasNotFound();
}

// In the place of the entry for detection.
void CEMailProviderForm::__TellWhatWasNotFound() {
    ZQ::UI::IUIObject *const entry = FindControl("auto_detect"), *const text = FindControl("not_found");
    ZQ::UI::IUIObject* const page = FindControl("provider_page");
    const auto window = GetWindowRect();
    const auto room = text->GetLayout();
    const int growth = room.top + room.height + room.bottom - entry->GetLayout().height;
    auto layout = page->GetLayout();
    layout.height += growth;
    page->SetLayout(layout);
    text->SetText(m_notFound.c_str());
    text->SetVisible(1);
    entry->SetVisible(0);
    Resize(window.width, window.height + growth);
}

void CEMailProviderForm::__AddButton(const std::string& name, const CBaseControl::Callback& action) {
    CButton& button = m_buttons[name];
    button.Attach(FindControl(name), action);
    button.SetOnGotFocusCallback([this, action] { m_focusedAction = action; });
}

void CEMailProviderForm::KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) {
    handled = info.key == ZQ::Types::KeyEscape || info.key == ZQ::Types::KeyReturn;
    if (info.key == ZQ::Types::KeyEscape)
        Close();
    else if (handled)
        CallCopy(m_focusedAction);
}

// The window takes the height that the page states.
void CEMailProviderForm::__ShowPage(const std::string& page, const std::string& firstButton) {
    const int frame = GetWindowRect().height - m_pages.GetScreenRect().height;
    m_pages.ShowPage(page);
    Resize(GetWindowRect().width, FindControl(page)->GetLayout().height + frame);
    CFormScreenUtils::LimitInWorkSpace(this);
    m_buttons[firstButton].SetFocus();
}

void CEMailProviderForm::__Choose(int mode, const std::string& domainId) {
    // The callback may ask a question, which this window would cover.
    const auto callback = std::exchange(m_callback, {});
    Close();
    CallCopy(callback, mode, domainId);
}

const char* CEMailProviderForm::__FindCustomError() const {
    static constexpr char kImap[] = "Pls check imap settings", kSmtp[] = "Pls check smtp settings";
    if (!m_imap.GetPort() || !m_smtp.GetPort())
        return m_imap.GetPort() ? kSmtp : kImap;
    if (m_imap.host.GetText().empty())
        return kImap;
    return m_smtp.host.GetText().empty() ? kSmtp : nullptr;
}

void CEMailProviderForm::__OnCustomOk() {
    const char* const error = __FindCustomError();
    m_customError.SetText(error ? LangUtils::GetMText(error) : L"");
    if (error)
        return;
    G::GlobalNotificationManager()->loginEventSection.onCustomizedServerSet.Fire(
        m_imap.GetAddress(), m_imap.GetFeature(), m_smtp.GetAddress(), m_smtp.GetFeature());
    Close();
}

} // namespace

void IEMailProviderFormAction::ShowProviderForm(int x, int y, const std::wstring& notFound,
                                                const callback_t& callback) {
    auto* const form = new CEMailProviderForm(notFound, callback);
    form->BuildUI();
    form->MoveTo(x, y + kGapBelowControl);
    CFormScreenUtils::LimitInWorkSpace(form);
    form->Show();
}

} // namespace Varnu::UI
