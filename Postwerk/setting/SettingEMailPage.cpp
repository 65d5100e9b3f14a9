/*
 * Edits the signature, font and size of one account at a time and stores only what differs.
 * m_values holds the edits of the accounts that were shown, and m_shown tells whose values are in
 * the controls. A pick runs __TakeSignature, which brings the editor's text into m_values, and
 * then __ShowChosenAccount, which fills the controls; Save writes the entries between these two
 * steps. Asking the editor handles events, so m_waits and checks of m_shown guard against what
 * happens meanwhile. Attach comes first, Start when the page is seen, Stop last.
 */
#include "Postwerk/setting/SettingEMailPage.h"

#include "DllUIWrapper/controls/Controls.h"
#include "DllUIWrapper/controls/menu/PopupButtonWrapper.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/InstalledFonts.h"
#include "Postwerk/config/EMailSettingManager.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/send/reply/EMailEditContent.h"
#include "Postwerk/email/ui/editor/DllRichComposer.h"
#include "Postwerk/helper/TypedText.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <boost/algorithm/string/replace.hpp>

#include <algorithm>

namespace Varnu::UI {
namespace {

using context_t = boost::shared_ptr<CEMailContext>;
using names_t = std::vector<std::string>;
using PluginNS::IEMailSettingManager;

constexpr const char* kTypedSignature = "signature";
const names_t fontSizeInfo = {"8", "9", "10", "10.5", "11", "12", "14", "18", "24", "36"};

// What the page shows of one account.
struct mail_values_t {
    bool usingSignature = false;
    std::string signature, fontName, fontSize;
};

// The braces fill mail_values_t by position, so the calls must keep the order of its fields; two
// strings swapped would still compile.
mail_values_t Read(IEMailSettingManager& store) {
    return {store.IsEnabledSignature(), store.GetEMailSignature(), store.GetDefaultFontName(),
            store.GetDefaultFontSize()};
}

// What is unchanged stays as it is stored, and that may be "as the program likes".
bool Write(IEMailSettingManager& store, const mail_values_t& values) {
    const mail_values_t stored = Read(store);
    PluginNS::CEMailSettingConfig* config = nullptr;
    store.GetRawConfig(&config);
    // Copied before a field changes, so that a failed Save can put the whole config back and
    // memory doesn't run ahead of the file.
    const PluginNS::CEMailSettingConfig former = *config;
    const bool newSignature =
        values.usingSignature != stored.usingSignature || values.signature != stored.signature;
    const bool newName = values.fontName != stored.fontName, newSize = values.fontSize != stored.fontSize;
    // Text and switch are written together: a changed tick also stores the text, and changed text
    // also stores the switch, as 1 for on and 2 for off.
    if (newSignature) {
        config->signature = values.signature;
        config->usingSignature = values.usingSignature ? 1 : 2;
    }
    if (newName)
        config->fontname = values.fontName;
    if (newSize)
        config->fontsize = values.fontSize;
    if (!(newSignature || newName || newSize) || store.Save())
        return true;
    *config = former;
    return false;
}

names_t FontNames() {
    names_t names;
    for (const std::wstring& family : InstalledFonts())
        names.push_back(CCodecConvertHelper::UnicodeToUtf8(family));
    return names;
}

void Fill(CPopupButtonWrapper& button, const names_t& names, const boost::function<void(int)>& onPicked) {
    std::vector<std::wstring> titles;
    for (const std::string& name : names)
        titles.push_back(LangUtils::GetMText(name));
    button.SetChoices(titles, onPicked);
}

// The button also shows a name that its menu lacks.
void Select(CPopupButtonWrapper& button, const names_t& names, const std::string& name) {
    // The index is the position in names: "10.5" gives 3, while "13", which is none of the ten
    // sizes, gives 10, one past the last.
    button.SetSelectedIndex(static_cast<int>(std::ranges::find(names, name) - names.begin()));
    button.SetText(LangUtils::GetMText(name));
}

class CSettingEMailPage : public ISettingEMailPageAction,
                          public boost::enable_shared_from_this<CSettingEMailPage> {
public:
    void Attach(ZQ::UI::IUIObject* view);
    void Start() override;
    bool Save() override;
    bool HasTypedSignature() override;
    void Stop() override;

private:
    void SelectAccountIndex();
    void __SetAccountData();
    void __OnAccountPicked(int index);
    void __OnFontPicked(int index) { m_values[m_shown].fontName = m_fontNames.at(index); }
    void __OnSizePicked(int index) { m_values[m_shown].fontSize = fontSizeInfo.at(index); }
    void __TakeSignature();
    void __ShowChosenAccount();
    void __LoadSignature();
    void __KeepSignature();
    void __ForgetTyped();

    CControlPanel m_panel;
    PluginNS::CDllRichComposer m_editor;
    CCheckbox m_usingSignature;
    CPopupButtonWrapper m_sizeButton, m_fontButton, m_accountButton;
    const names_t m_fontNames = FontNames();
    std::vector<context_t> m_accounts;           // as the menu lists them
    std::map<context_t, mail_values_t> m_values; // of those that were shown, until Save or for nothing
    // Null while no account is shown. It can lag behind m_accountButton, whose index moves at once
    // even while the editor is being waited for.
    context_t m_shown;
    // The signature before the template was put around it. __TakeSignature goes back to it when
    // the editor reports no change, so the template's markup isn't taken for typed text.
    std::string m_loadedSignature;
    bool m_started = false;
    int m_waits = 0; // for the editor, which must keep its text meanwhile
    CDelayPostProxy m_keeping;
    CTypedNotifyWrapper m_listChanged;
};

void CSettingEMailPage::Attach(ZQ::UI::IUIObject* view) {
    m_panel.Attach(view);
    m_usingSignature.Attach(m_panel.FindControl("using_signature"));
    m_editor.Attach(m_panel.FindControl("full_editor_id"));
    m_editor.SetVisible(true);
    m_sizeButton.Attach(m_panel.FindControl("tb_default_font_size_edit"));
    Fill(m_sizeButton, fontSizeInfo, BindWeak(weak_from_this(), &CSettingEMailPage::__OnSizePicked));
    m_fontButton.Attach(m_panel.FindControl("tb_default_font_type_edit"));
    Fill(m_fontButton, m_fontNames, BindWeak(weak_from_this(), &CSettingEMailPage::__OnFontPicked));
    m_accountButton.Attach(m_panel.FindControl("combo_account"));
    // Comes after the other controls, because it shows an account at once and needs the tick box
    // and both font buttons for that.
    __SetAccountData();
    m_listChanged = G::GlobalNotificationManager()->onContextListChanged.Add(
        BindWeak(weak_from_this(), &CSettingEMailPage::__SetAccountData));
}

void CSettingEMailPage::Start() {
    if (!std::exchange(m_started, true) && m_shown)
        __LoadSignature();
}

bool CSettingEMailPage::Save() {
    // Events are handled while the editor is asked, and one of them could drop the last other
    // reference to the page.
    const auto held = shared_from_this();
    __TakeSignature();
    bool stored = true;
    // Goes by the manager's present list, so an account that was removed isn't written, nor is one
    // that was never shown. After a failure the remaining accounts still get their turn.
    for (const context_t& context : G::ContextManager()->GetList())
        if (const auto store = context->EMailSettingManager(); store && m_values.contains(context))
            stored &= Write(*store, m_values[context]);
    if (stored)
        __ForgetTyped();
    __ShowChosenAccount();
    return stored;
}

bool CSettingEMailPage::HasTypedSignature() {
    __TakeSignature(); // the page reports its last words a moment later
    return std::ranges::any_of(m_values, [](const auto& entry) {
        const auto store = entry.first->EMailSettingManager();
        return store && store->GetEMailSignature() != entry.second.signature;
    });
}

void CSettingEMailPage::Stop() {
    // The timer stops first, since a later tick would keep the text again that __ForgetTyped
    // drops.
    m_keeping.StopDelayPost();
    __ForgetTyped();
    m_editor.Close();
}

void CSettingEMailPage::__ForgetTyped() {
    for (const auto& [account, values] : m_values)
        CTypedText::Keep(account, kTypedSignature, {});
}

void CSettingEMailPage::__SetAccountData() {
    m_accounts = G::ContextManager()->GetList();
    names_t addresses;
    for (const context_t& context : m_accounts)
        addresses.push_back(context->EMailAccountManager()->GetAccount());
    Fill(m_accountButton, addresses, BindWeak(weak_from_this(), &CSettingEMailPage::__OnAccountPicked));
    // Also true on the first call, when m_shown is null and there is nothing to erase. An account
    // that is still listed keeps its controls and its unsaved values.
    if (std::ranges::find(m_accounts, m_shown) == m_accounts.end()) {
        m_values.erase(std::exchange(m_shown, nullptr));
        // The one whose mail is in sight is the one that is meant.
        if (const auto current = std::ranges::find(m_accounts, G::ContextManager()->GetCurrentContext());
            current != m_accounts.end())
            m_accountButton.SetSelectedIndex(static_cast<int>(current - m_accounts.begin()));
        __ShowChosenAccount();
    }
}

void CSettingEMailPage::__OnAccountPicked(int index) {
    m_accountButton.SetSelectedIndex(index);
    SelectAccountIndex();
}

void CSettingEMailPage::SelectAccountIndex() {
    if (m_waits > 0) // whoever waits shows the choice afterwards
        return;
    // The old text must be taken before the new account fills the controls. The index is read
    // after the wait, so the last pick wins: with account 0 shown, a pick of 1 and then of 2
    // during the wait shows 2.
    __TakeSignature();
    __ShowChosenAccount();
}

void CSettingEMailPage::__TakeSignature() {
    // Copied because an event during the wait can remove the shown account. The comparison
    // afterwards then drops the answer, which would otherwise create its erased entry again.
    const context_t account = m_shown;
    if (!account)
        return;
    m_values[account].usingSignature = m_usingSignature.IsChecked();
    PluginNS::html_info_t content;
    // A count and not a flag, since Save can begin while a pick still waits: it goes from 1 to 2
    // and back to 1, and the account doesn't change until the outer wait is over too.
    ++m_waits;
    const bool answered = m_started && m_editor.GetHtmlContent(content);
    --m_waits;
    if (account != m_shown)
        return;
    if (!answered) { // the page may have died, and has told of what was typed
        m_values[account].signature = m_editor.GetReportedHtml().value_or(m_values[account].signature);
        return;
    }
    m_values[account].signature = content.asLoaded ? m_loadedSignature : content.source;
    if (!content.asLoaded)
        CTypedText::Keep(account, kTypedSignature, content.source);
}

void CSettingEMailPage::__ShowChosenAccount() {
    const int index = m_accountButton.GetSelectedIndex();
    if (m_waits > 0 || index < 0 || index >= std::ssize(m_accounts) || m_accounts[index] == m_shown)
        return;
    const auto store = m_accounts[index]->EMailSettingManager();
    if (!store)
        return;
    m_shown = m_accounts[index];
    // An existing entry wins over the store, so unsaved changes come back when their account is
    // picked again. Only a new entry looks for text kept by an earlier run.
    const auto [entry, isNew] = m_values.try_emplace(m_shown, Read(*store));
    mail_values_t& values = entry->second;
    if (const auto kept = CTypedText::Find(m_shown, kTypedSignature); isNew && kept.is_string())
        values.signature = kept.string_value(); // the program was cut off
    m_usingSignature.SetChecked(values.usingSignature);
    Select(m_sizeButton, fontSizeInfo, values.fontSize);
    Select(m_fontButton, m_fontNames, values.fontName);
    if (m_started)
        __LoadSignature();
}

void CSettingEMailPage::__LoadSignature() {
    m_loadedSignature = m_values[m_shown].signature;
    std::string page;
    PluginNS::CEMailDraftTplContent(m_shown, boost::make_shared<std::string>(m_loadedSignature))
        .GetResult(page);
    m_editor.LoadHtml(boost::replace_first_copy(page, "<body", "<body data-signature"));
    __KeepSignature();
}

// Against a crash.
void CSettingEMailPage::__KeepSignature() {
    constexpr int kInterval = 20'000;
    m_keeping.SetDelay(kInterval);
    // Each run sets the timer again, so it goes on until Stop. It uses what the editor has already
    // reported instead of asking it.
    m_keeping.Restart([this] { __KeepSignature(); });
    if (const auto typed = m_editor.GetReportedHtml(); typed && m_shown)
        CTypedText::Keep(m_shown, kTypedSignature, *typed);
}

} // namespace

boost::shared_ptr<ISettingEMailPageAction> ISettingEMailPageAction::CreateNew(ZQ::UI::IUIObject* view) {
    const auto page = boost::make_shared<CSettingEMailPage>();
    // Not done in a constructor: weak_from_this is empty until a shared_ptr owns the page, and
    // Attach binds its callbacks to it.
    page->Attach(view);
    return page;
}

} // namespace Varnu::UI
