/*
 * Builds the main window and hands the current account to the parts in it. BuildUI attaches the
 * parts to controls found by name and subscribes to the global notifications. One of these
 * announces another current account; it goes into SetContext, and _OnContextChanged then turns the
 * pages and passes the account on. Closing may hide the window instead of letting it go, unless
 * ForceClose has set the flag that they share. _OnFormDestroy takes the mail area and the calendar
 * down while the window object is still there.
 */
#include "Postwerk/main/MainForm.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/helper/SingletonSupport.h"
#include "DllUIWrapper/platform/PlatformUINotificationServiceWrapper.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/account/ui/AccountManagerPanel.h"
#include "Postwerk/account/ui/LoginFormAction.h"
#include "Postwerk/addrbook/ui/ABModuleMain.h"
#include "Postwerk/addrbook/ui/Zorvan2ABExport.h"
#include "Postwerk/avatar/GAvatarManager.h"
#include "Postwerk/calendar/ui/page/CalendarPlugin.h"
#include "Postwerk/config/AppSettingManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/helper/PlatformCalls.h"
#include "Postwerk/main/EMailUIForm.h"
#include "Postwerk/main/MainUISwitchMonitor.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "Postwerk/notify/TipMessagePanel.h"
#include "Postwerk/setting/SystemThemeForm.h"
#include "Postwerk/setting/UserInfoPanelView.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {
namespace {

// Empty without an account, so the call that fills the caption also clears it.
std::string AddressOf(const boost::shared_ptr<CEMailContext>& context) {
    return context ? GetOwnAddress(*context) : "";
}

} // namespace

// The cast to the named interface comes before the pointer becomes void*, since a caller can only
// turn it back into that same type and the bases of one object may lie at different addresses. The
// answer is null for another name, and also before BuildUI and after _OnFormDestroy, when
// m_mailForm is empty.
void* CMainForm::QueryInterface(const std::string& name) {
    return name == "IMainFormHotkeyAction" ? static_cast<IMainFormHotkeyAction*>(m_mailForm.get()) : nullptr;
}

// The window must already be held by a shared pointer, or weak_from_this below has nothing to
// point to. The base call comes first because the rest looks up controls of the window by name.
void CMainForm::BuildUI() {
    CXmlFormT::BuildUI();
    SetWindowsText(L"Zorvan", false);
    m_themeButton.Attach(FindControl("btn_theme"), ISystemThemeFormAction::ShowThemeSetting);
    G::TipMessagePanel()->Attach(FindControl("app_msg_panel"));
    CMainUISwitchMonitor::SetMainForm(this);
    m_mailForm = PluginNS::CreateEMailUIForm();
    m_mailForm->Attach(this);
    m_calendar = ICalendarPlugin::CreateNew();
    m_calendar->InitUI(GetNativeWindow());
    IABModuleMain::GetOrCreateABModule()->Init(GetNativeWindow());

    m_mainTabHost.Attach(FindControl("main_tab_host"));
    // Stays until _OnContextChanged is given an account and turns to form_page.
    m_mainTabHost.ShowPage("loading_page");
    m_startButton.Attach(FindControl("btn_start"), ILoginFormAction::LoginNewAccount);
    m_startButton.SetFocus(); // for the Return key
    m_accountPanel = IAccountManagerPanelAction::CreateNew();
    m_accountPanel->Attach(FindControl("account_panel_id"));
    m_userPanel = IUserInfoPanelViewAction::CreateNew();
    m_userPanel->Attach(FindControl("me_panel"));
    m_captionAddress.Attach(FindControl("caption_address"));
    m_captionLabel.Attach(FindControl("caption_lab"));
    m_emptyCaptionPanel.Attach(FindControl("empty_caption_panel"));
    m_accountCaptionPanel.Attach(FindControl("account_caption_panel"));

    const auto hub = G::GlobalNotificationManager();
    // The handlers hold a bare this, so the subscriptions are kept in members and must not outlive
    // the window.
    m_captionChanged =
        hub->onCaptionChanged.Add([this](const std::wstring& caption) { m_captionLabel.SetText(caption); });
    m_currentContextChanged =
        hub->onCurrentContextChanged.Add([this] { SetContext(G::ContextManager()->GetCurrentContext()); });
    m_needBringTop = hub->onAppNeedBringTop.Add([this] { BringWindowToTop(); });
    m_avatarChanged = hub->onAvatarChanged.Add([this](const std::string& address) {
        if (address == AddressOf(GetContext()))
            __RequestIcon();
    });

    // Plug-ins attach to the window once it is whole.
    UILoop::Post([form = weak_from_this()] {
        // The window may be gone when the loop gets here; lock then gives null and nothing is
        // fired.
        if (const auto self = form.lock())
            CSingletonSupportT<CPlatformUINotificationServiceWrapper>::GetInstance()->Fire(
                "core.ui.mainform", self->GetNativeWindow());
    });
    CFormDisplayUtils::AdjustFormProperty(this);
}

// Runs for a null account too: the start page and the empty caption come back, and the parts are
// handed the null so that they let go of the former account.
void CMainForm::_OnContextChanged() {
    const auto context = GetContext();
    m_mainTabHost.ShowPage(context ? "form_page" : "loading_page");
    m_emptyCaptionPanel.SetVisible(context ? 0 : 1);
    m_accountCaptionPanel.SetVisible(context ? 1 : 0);
    m_captionAddress.SetText(CCodecConvertHelper::Utf8ToUnicode(AddressOf(context)));
    // One of them may fail on a damaged database; the others must not stay with the former account.
    const auto hand = [&](const auto& part) {
        // The test is needed because _OnFormDestroy empties m_mailForm and m_calendar while the
        // subscription to account changes is still held.
        GuardedCall([&] {
            if (part)
                part->SetContext(context);
        });
    };
    hand(IZorvan2ABExport::GetOrCreateZorvanExport());
    hand(IABModuleMain::GetOrCreateABModule());
    hand(m_calendar);
    hand(m_mailForm);
    hand(m_userPanel);
    // The keyboard may have been in a mail of the former account. Who goes through the accounts by keys goes
    // on.
    if (context && !FindControl("account_list_panel")->HasFocus())
        FindControl("email_list")->SetFocus();
    // Guarded apart from the parts, so that a failing picture request doesn't reach whoever
    // changed the account.
    GuardedCall([this] { __RequestIcon(); });
}

// Without an account or its services the window keeps the icon it has.
void CMainForm::__RequestIcon() {
    const auto services = GetContext() ? GetContext()->AppRes() : nullptr;
    const auto avatars = services ? services->GAvatarManager() : nullptr;
    if (!avatars)
        return;
    const std::string address = AddressOf(GetContext());
    avatars->AsyncGetAvatarImage(CCodecConvertHelper::Utf8ToUnicode(address), address,
                                 [form = weak_from_this()](int code, const IGAvatarManager::image_t& image) {
                                     // Any code but 0 leaves the icon alone. The window is held
                                     // weakly, so a late picture doesn't keep it alive.
                                     if (const auto self = code == 0 ? form.lock() : nullptr)
                                         self->SetWindowIcon(image.Get());
                                 });
}

// The mail area is released here and not left to the destructor, because the window must outlive
// it. The monitor is given null so that a later Show only remembers its number.
void CMainForm::_OnFormDestroy() {
    CXmlFormT::_OnFormDestroy();
    G::TipMessagePanel()->Release();
    CMainUISwitchMonitor::SetMainForm(nullptr);
    m_mailForm.reset();
    m_calendar.reset();
}

// When cancel is left as it came, closing goes on. Otherwise the window is only hidden, and it
// leaves full screen before that.
void CMainForm::Closing(bool& cancel) {
    if (m_forceClose || ConfigNS::CAppSettingManager::GetInstance()->setting.bHideWhenClose == 0)
        return;
    cancel = true;
    if (IsFullScreen())
        SetFullScreen(false);
    Hide();
}

void CMainForm::OnMinimized() {
    if (!ConfigNS::CAppSettingManager::GetInstance()->setting.bHideWhenMin)
        Hide();
}

// Closing reads the flag while Close runs, and then doesn't hide the window whatever the settings
// say. If the flag stayed set after a refusal, the next ordinary closing would end the window
// instead of hiding it.
void CMainForm::ForceClose() {
    m_forceClose = true;
    GetNativeWindow()->Close(1);
    m_forceClose = false; // the person may have refused
}

// make_shared comes before BuildUI, which needs weak_from_this. The local pointer ends with this
// function, so the returned one is good only as long as the window holds itself.
CMainForm* CreateMailForm() {
    const auto form = boost::make_shared<CMainForm>();
    form->BuildUI();
    form->Show();
    return form.get();
}

} // namespace Varnu::UI
