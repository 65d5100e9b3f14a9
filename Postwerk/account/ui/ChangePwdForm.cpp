#include "Postwerk/account/ui/ChangePwdForm.h"

#include "DllUIWrapper/controls/EditView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/account/ui/LoginTexts.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/BaseAppXmlForm.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/sync/connection/EMailInfoConfig.h"
#include "Postwerk/email/sync/connection/EMailNetworkManager.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "platform/viewkit/PlatformWindowFeature.h"

#include <algorithm>
#include <chrono>

namespace Varnu::UI {
namespace {

class CChangePwdForm;

int CountPresses() {
    CMiniComPointerT<ZQ::UI::IPlatformWindowFeature> windows;
    CDllApplication::GetApplication()->QueryInterface("IPlatformWindowFeature", windows.ReceiveVoid());
    return windows ? windows->CountPresses() : 0;
}

// When the person has typed the last password, by the accounts' ids, and how much had been pressed by then.
struct answer_t {
    std::chrono::steady_clock::time_point time;
    int presses = 0;
};
std::map<int, answer_t> s_answered;

// The open forms by their accounts' ids.
using CSettingMap = CSingletonSupportT<std::map<int, boost::weak_ptr<CChangePwdForm>>>;

class CChangePwdForm : public CBaseAppXmlFormT<CChangePwdForm> {
public:
    explicit CChangePwdForm(const boost::shared_ptr<CEMailContext>& context)
        : CBaseAppXmlFormT("login/changepwd.xml", context)
        , m_address(context->EMailAccountManager()->GetAccount()) {}

    void BuildUI() override;
    void OnOpened() override { m_password.SetFocus(); }
    void OnClosed() override { CSettingMap::GetInstance()->erase(GetContext()->GetContextId()); }
    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override;
    void _OnFormDestroy() override {
        CBaseAppXmlFormT::_OnFormDestroy();
        CallCopy(m_callback, m_confirmed);
    }

    void SetData(const std::wstring& errorText, bool receive) {
        if (m_isTried)
            m_password.SetText(L"");
        __SetTried(false);
        // They may ask for another account's password, above the field whose text this server gets.
        m_error.SetText(
            errorText.empty() ? L"" : AnyFormatString(LangUtils::GetMText("refused_by_server"), errorText));
        SetWindowsText(
            LoginTexts::WithAddress(receive ? "Receive error - %1%" : "Send error - %1%", m_address), true);
        const auto signals = GetContext()->UINotifyManager();
        m_isForSending = !receive;
        m_accepted = receive
                         ? signals->onAccountLineChanged.Add([this] { __CloseIfSignedIn(); })
                         : signals->onEMailDraftBeanDbChanged.Add([this](const auto&) { __CloseIfSent(); });
    }
    void SetCallback(const boost::function<void(bool)>& callback) { m_callback = callback; }

private:
    void __BtnOk();
    void __SetTried(bool isTried);
    void __GoOnToNext();
    void __CloseIfSignedIn();
    void __CloseIfSent();

    const std::string m_address;
    CTextView m_error;
    CEditView m_addressField;
    CEditView m_password;
    CButton m_ok;
    CButton m_cancel;
    boost::function<void(bool)> m_callback;
    bool m_confirmed = false;
    bool m_isForSending = false;
    std::vector<std::string> m_unsent; // drafts
    CTypedNotifyWrapper m_accepted;
    bool m_isTried = false; // by the server, which hasn't answered yet
    UIPostScope m_patience;
};

void CChangePwdForm::BuildUI() {
    CBaseAppXmlFormT::BuildUI();
    m_error.Attach(FindControl("error_info"));
    m_addressField.Attach(FindControl("account_id"));
    m_password.Attach(FindControl("password_id"));
    m_ok.Attach(FindControl("ok"));
    m_cancel.Attach(FindControl("cancel"));
    m_addressField.SetText(CCodecConvertHelper::Utf8ToUnicode(m_address));
    m_addressField.SetReadOnly(true);
    m_ok.SetOnClick([this] { __BtnOk(); });
    m_cancel.SetOnClick([this] { Close(); });
}

void CChangePwdForm::KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) {
    if (handled)
        return;
    handled = info.key == ZQ::Types::KeyReturn || info.key == ZQ::Types::KeyEscape;
    if (handled)
        info.key == ZQ::Types::KeyReturn ? __BtnOk() : Close();
}

void CChangePwdForm::__BtnOk() {
    if (m_isTried)
        return;
    m_confirmed = true;
    const auto account = GetContext()->EMailAccountManager();
    const auto network = IEMailNetworkManager::Of(GetContext());
    if (m_callback || !account || !network)
        return Close();
    const std::string password = PlainName(CCodecConvertHelper::UnicodeToUtf8(m_password.GetText()));
    if (password.empty())
        return Dlg::CToastDialog::ShowMessage(LangUtils::GetMText("Password is empty!"));
    // Those of this session: what was changed in the settings is for the next start.
    auto servers = network->GetCurrentConfig()->GetOriginDomainInfo();
    if (!servers)
        servers = account->GetDomainInfo();
    if (!servers)
        return;
    s_answered[GetContext()->GetContextId()] = {std::chrono::steady_clock::now(), CountPresses()};
    account->SetPassword(password);
    network->SetConfig(m_address, password, servers);
    const auto services = GetContext()->AppRes();
    m_unsent = services ? services->EMailSendLoop()->GetJournal()->ListWaiting() : std::vector<std::string>();
    if (m_isForSending ? !m_unsent.empty() : GetContext()->NetworkSolution()->GetLine().IsDown())
        __SetTried(true);
    else
        __GoOnToNext();
    if (!account->Save()) // SetPassword doesn't tell how its own write went
        Dlg::CToastDialog::ShowMessage(LangUtils::GetMText("The settings could not be saved."));
}

// A mistyped password is typed again, and would go to another account's server if its window came before the
// answer.
void CChangePwdForm::__SetTried(bool isTried) {
    constexpr int kPatience = 10'000;
    m_isTried = isTried;
    m_password.SetReadOnly(isTried);
    m_ok.SetEnabled(!isTried);
    if (isTried)
        m_error.SetText(L"");
    m_patience.Reset(isTried ? UILoop::DelayPost([this] { __GoOnToNext(); }, kPatience) : nullptr);
}

// Whoever has typed one password types the next one blindly into the window that now lies in front. While the
// server took its time, the person may have gone on to something else.
void CChangePwdForm::__GoOnToNext() {
    const bool isLeft = m_isTried && !IsForegroundWindow();
    Close();
    if (isLeft)
        return;
    for (const auto& [id, open] : *CSettingMap::GetInstance())
        if (const auto form = open.lock(); form && form.get() != this) {
            form->BringWindowToTop();
            return form->m_password.SetFocus();
        }
}

// The server may have been unwell when it refused the right password.
void CChangePwdForm::__CloseIfSignedIn() {
    const auto network = GetContext()->NetworkSolution();
    if (!network || network->GetLine().state != account_line_t::SignedIn)
        return;
    if (m_isTried)
        __GoOnToNext();
    else if (m_password.GetText().empty())
        Close();
}

void CChangePwdForm::__CloseIfSent() {
    const auto services = GetContext()->AppRes();
    if (m_isTried && services && std::ranges::any_of(m_unsent, [&](const std::string& draftId) {
            return services->EMailSendLoop()->HasGone(draftId);
        }))
        __GoOnToNext();
}

} // namespace

void IChangePwdFormAction::ShowForm(int contextId, const std::wstring& errorText, bool receive,
                                    const boost::function<void(bool)>& callback) {
    const auto context = G::ContextManager()->GetContext(contextId);
    if (!context || !context->EMailAccountManager())
        return;
    auto& open = (*CSettingMap::GetInstance())[contextId];
    auto form = open.lock();
    if (!form) {
        open = form = boost::make_shared<CChangePwdForm>(context);
        form->BuildUI();
    }
    form->SetData(errorText, receive);
    if (callback)
        form->SetCallback(callback);
    // It comes by itself: what the person is typing into another window is no password. But whoever waits for
    // the answer to one types it again, unless they have gone on to something else, or to another program. At
    // once, no window may have the keyboard yet.
    const answer_t& last = s_answered[contextId];
    const auto passed = std::chrono::steady_clock::now() - last.time;
    const bool isHere = passed < std::chrono::seconds(1) ||
                        std::ranges::any_of(CDllApplication::GetWindows(),
                                            [](const auto& one) { return one->IsForeground(); });
    const bool isAwaited = passed < std::chrono::seconds(10) && CountPresses() == last.presses && isHere;
    // Another account's password may be in hand by then. Its window stays in front, and leads here next.
    boost::shared_ptr<CChangePwdForm> inHand;
    for (const auto& [id, shown] : *CSettingMap::GetInstance())
        if (const auto other = shown.lock(); other && other != form && other->IsForegroundWindow())
            inHand = other;
    isAwaited && !inHand ? form->Show() : form->ShowNoActive();
    if (inHand)
        inHand->BringWindowToTop();
}

} // namespace Varnu::UI
