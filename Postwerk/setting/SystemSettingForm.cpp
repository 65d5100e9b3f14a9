/*
 * Runs the settings window: five tabs with their pages, and the buttons that apply, accept or
 * cancel. ShowSetting builds the form, and __OnTabChanged shows the page that belongs to a tab.
 * OK, Apply, closing and quitting all go through __Save, which passes the work to the pages.
 * Saving handles events while the mail page asks its editor, so m_saving makes the other ways to
 * save or close hold off until it is done.
 */
#include "Postwerk/setting/SystemSettingForm.h"

#include "DllUIWrapper/controls/TabPage.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/config/AppSettingManager.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/helper/PlatformCalls.h"
#include "Postwerk/helper/Questions.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "Postwerk/setting/AccountSettingPanel.h"
#include "Postwerk/setting/SettingAboutPage.h"
#include "Postwerk/setting/SettingCommonPage.h"
#include "Postwerk/setting/SettingEMailPage.h"
#include "Postwerk/setting/SettingThemePage.h"

#include <boost/make_shared.hpp>
#include <boost/scope_exit.hpp>

namespace Varnu::UI {
namespace {

// A page and its tab have the same name.
constexpr const char* kPages[] = {"account_pager", "common_pager", "email_pager", "theme_pager",
                                  "about_pager"};

class CSystemSettingForm : public CXmlFormT<CSystemSettingForm> {
public:
    CSystemSettingForm() : CXmlFormT("setting/system_setting.xml") {}

    void BuildUI() override;
    void Closing(bool& cancel) override;
    void OnClosed() override;
    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override;
    void ShowPage(eSettingFormPage_t page);

private:
    void __BuildPages();
    void __OnTabChanged(const std::string& name);
    void __OnContextListChanged();
    bool __Save();
    bool __OnBtnApply();
    void __OnBtnOk();
    void __OnBtnCancel();
    void __AskThenClose();
    void __FocusTab() { m_tabs.GetCheckedItem()->SetFocus(); }

    boost::shared_ptr<CSettingCommonPage> m_commonPage;
    CSettingAboutPage m_aboutPage;
    boost::shared_ptr<ISettingEMailPageAction> m_mailPage;
    boost::shared_ptr<ISettingThemePageAction> m_themePage;
    boost::shared_ptr<IAccountSettingPanelAction> m_accountPage;
    CButton m_apply, m_ok, m_cancel, m_mailTab;
    CTextView m_caption;
    CTabPage m_pages;
    CRadioGroupWrapper m_tabs;
    CTypedNotifyWrapper m_listChanged, m_quitQuestion, m_forcedQuit;
    // Closing the window saves by default; __OnBtnCancel clears this so that Closing lets the
    // window go without a save.
    bool m_saveOnClose = true;
    bool m_isAsking = false;
    bool m_saving = false; // events are handled while the editor is asked for the signature
};

// Weak, so that it doesn't keep a closed window alive. OnClosed resets it, and the next
// ShowSetting builds a new form even if the old one is still held somewhere.
boost::weak_ptr<CSystemSettingForm> g_form;

void CSystemSettingForm::BuildUI() {
    CXmlFormT::BuildUI();
    // The pages come before the tabs, whose callback uses m_pages and m_mailPage.
    __BuildPages();
    m_apply.Attach(FindControl("btn_apply"), [this] { __OnBtnApply(); });
    m_ok.Attach(FindControl("btn_ok"), [this] { __OnBtnOk(); });
    m_cancel.Attach(FindControl("btn_cancel"), [this] { __OnBtnCancel(); });
    m_caption.Attach(FindControl("caption_tex"));
    SetWindowsText(m_caption.GetText(), true);
    m_tabs.Attach(FindControl("tabs"));
    m_tabs.SetCallback([this](ZQ::UI::IUIObject* item) { __OnTabChanged(item->GetName()); });
    // Looked up within the tabs, since the page has the same name.
    m_mailTab.Attach(m_tabs.FindControl("email_pager"));
    m_listChanged =
        G::GlobalNotificationManager()->onContextListChanged.Add([this] { __OnContextListChanged(); });
    __OnContextListChanged();
    // The order matters: if another listener has refused, nothing is saved or asked, and a running
    // save refuses the quit. Only a failed save leads to the question, and a yes lets the program
    // quit without it.
    m_quitQuestion = G::GlobalNotificationManager()->onAppCloseQuery.Add([this](bool* cancel) {
        *cancel = *cancel || m_saving ||
                  !(__Save() || Confirm("The settings could not be saved. Quit all the same?"));
    });
    m_forcedQuit = G::GlobalNotificationManager()->onAppMustClose.Add([this] {
        if (!m_saving)
            __Save();
    });
}

void CSystemSettingForm::__BuildPages() {
    m_pages.Attach(FindControl("pages"));
    if (auto* const view = m_pages.FindControl("common_pager")) {
        m_commonPage = boost::make_shared<CSettingCommonPage>();
        m_commonPage->Attach(view);
    }
    m_mailPage = ISettingEMailPageAction::CreateNew(m_pages.FindControl("email_pager"));
    m_accountPage = IAccountSettingPanelAction::CreateNew(m_pages.FindControl("account_pager"));
    m_aboutPage.Attach(m_pages.FindControl("about_pager"));
    m_themePage = ISettingThemePageAction::CreateNew(m_pages.FindControl("theme_pager"));
    m_themePage->Init();
}

void CSystemSettingForm::ShowPage(eSettingFormPage_t page) {
    // kPages must keep the order of eSettingFormPage_t: setting_page_email is 2 and gives
    // "email_pager". A value past the last page leaves the checked tab as it is.
    if (page <= setting_page_about)
        m_tabs.SetCheckedItem(kPages[page]);
    __FocusTab();
    Show();
}

void CSystemSettingForm::__OnTabChanged(const std::string& name) {
    m_pages.ShowPage(name);
    // The focus falls to one of these from the page that went.
    const char* const firstTab = kPages[setting_page_account];
    // Moves the focus on to the checked tab. On the first tab itself the focus is right when that
    // tab is the chosen one, hence the comparison of names.
    if (m_cancel.GetControl()->HasFocus() || (name != firstTab && m_tabs.FindControl(firstTab)->HasFocus()))
        __FocusTab();
    if (name == kPages[setting_page_email])
        m_mailPage->Start();
}

void CSystemSettingForm::__OnContextListChanged() {
    const bool hasAccount = !G::ContextManager()->GetList().empty();
    m_mailTab.SetVisible(hasAccount);
    if (!hasAccount && m_tabs.GetCheckedItem() == m_mailTab.GetControl())
        m_tabs.SetCheckedItem(kPages[setting_page_account]);
}

bool CSystemSettingForm::__Save() {
    m_saving = true;
    BOOST_SCOPE_EXIT_ALL(this) {
        m_saving = false;
    };
    // A missing common page counts as stored. With &= the mail page is saved even when the common
    // page has failed.
    bool stored = !m_commonPage || m_commonPage->Save();
    stored &= m_mailPage->Save();
    m_themePage->Save();
    if (!stored)
        Dlg::CToastDialog::ShowMessage(LangUtils::GetMText("The settings could not be saved."));
    return stored;
}

bool CSystemSettingForm::__OnBtnApply() {
    if (m_saving || !__Save())
        return false;
    const auto& setting = ConfigNS::CAppSettingManager::GetInstance()->setting;
    ConfigNS::CAppConfigFunction::SetAutoStart(setting.bAutoStart);
    ConfigNS::CAppConfigFunction::SetDefaultEmailClient(setting.bDefaultEMailClient);
    return true;
}

void CSystemSettingForm::__OnBtnOk() {
    // Saving handles events and closing may release the form, so a reference is held until both
    // calls are done.
    const auto held = shared_from_this();
    if (__OnBtnApply())
        __OnBtnCancel(); // nothing is left to save
}

void CSystemSettingForm::__OnBtnCancel() {
    if (m_saving)
        return;
    m_saveOnClose = false;
    Close();
}

void CSystemSettingForm::KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) {
    if (info.key == ZQ::Types::KeyEscape) {
        handled = true;
        // Posted so that the question doesn't open inside the key event, and bound weakly because
        // the form may be gone by then.
        UILoop::Post(BindWeak(weak_from_this(), &CSystemSettingForm::__AskThenClose));
    }
    CXmlFormT::KeyDown(info, handled);
}

// The key may have been meant for a menu.
void CSystemSettingForm::__AskThenClose() {
    enum { Yes = 1, Cancel, No };
    // The exchange stands last, so m_isAsking is set only when the other checks have passed. A
    // second Escape then finds it set and opens no second question.
    if (m_saving || !GetNativeWindow() || std::exchange(m_isAsking, true))
        return;
    if (!m_mailPage->HasTypedSignature()) {
        m_isAsking = false;
        return __OnBtnCancel();
    }
    const int answer =
        IMessageBoxAction::ShowModalMessageYesNoCancel(LangUtils::GetMText("Want to save your changes?"));
    m_isAsking = false;
    // The window may have been closed while the question was open. Yes takes the way of OK, so a
    // failed save leaves the window open.
    if (answer != Cancel && GetNativeWindow())
        answer == Yes ? __OnBtnOk() : __OnBtnCancel();
}

void CSystemSettingForm::Closing(bool& cancel) {
    // A running save or a failed one keeps the window open. After __OnBtnCancel nothing is saved
    // here.
    cancel = m_saving || (m_saveOnClose && !__Save());
}

// Not earlier: the last save needs the editor.
void CSystemSettingForm::OnClosed() {
    g_form.reset();
    // Also drops the kept copies of the signatures, so that words given up with Cancel don't
    // return later.
    m_mailPage->Stop();
}

} // namespace

void ISystemSettingFormAction::ShowSetting(eSettingFormPage_t page) {
    if (const auto open = g_form.lock())
        return open->BringWindowToTop();
    const auto form = boost::make_shared<CSystemSettingForm>();
    ConfigNS::CAppSettingManager::GetInstance()->ConfirmSetting();
    form->BuildUI();
    form->ShowPage(page);
    g_form = form;
}

} // namespace Varnu::UI
