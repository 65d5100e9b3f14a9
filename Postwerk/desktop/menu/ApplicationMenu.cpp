#include "Postwerk/desktop/menu/ApplicationMenu.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/SystemSettings.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/wrapper/OSCallManager.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/desktop/WriteNewMail.h"
#include "Postwerk/desktop/hotkey/FormHotkeyActions.h"
#include "Postwerk/desktop/menu/WindowMenu.h"
#include "Postwerk/email/sync/EMailAllNewEMail.h"
#include "Postwerk/setting/SystemSettingForm.h"
#include "platform/viewkit/PlatformWindowFeature.h"

#include <string_view>

namespace Varnu::UI {
namespace {

using ZQ::UI::INativeApplication;
using ZQ::UI::INativeWindow;
using ZQ::UI::IPlatformWindowFeature;

constexpr int kAbout = 1, kSettings = 2, kNewMail = 101, kReceiveMail = 301;
// The commands that act on the selected mails.
constexpr int kFirstMailCommand = 306, kLastMailCommand = 399;

bool ShowsMails(INativeWindow* window) {
    const auto form = window ? static_cast<CXmlForm*>(window->GetOwner()) : nullptr;
    return form && window->GetId() == std::string_view("main") &&
           form->QueryInterface("IMainFormHotkeyAction");
}

// What would do nothing can't be chosen.
class CMainMenuStateCB : public CBaseMiniComImplT<CMainMenuStateCB, ZQ::UI::IMenuItemStateCallback> {
public:
    int CheckItemEnabled(int id) override {
        enum { Enabled, Disabled, AsItIs };
        const bool hasAccount = G::ContextManager()->GetCurrentContext() != nullptr;
        const auto when = [](bool enabled) { return enabled ? Enabled : Disabled; };
        if (id == kNewMail || id == kReceiveMail)
            return when(hasAccount);
        if (id >= kFirstMailCommand && id <= kLastMailCommand)
            return when(ShowsMails(CDllApplication::GetApplication()->GetKeyWindow()));
        return AsItIs;
    }
};

void OpenWebSite(const std::string& page) {
    const std::string address = CSystemSettings::Get("webSite").string_value() + page;
    COSCallManager::GetInstance()->OpenUrl(CCodecConvertHelper::Utf8ToUnicode(address));
}

void HideMainWindow() {
    if (INativeWindow* const window = CDllApplication::GetApplication()->GetMainWindow())
        window->Hide();
}

CWindowMenu::action_map_t MainMenuActions(CXmlForm* form) {
    using Action = IMainFormHotkeyAction;
    return {
        {kAbout, [] { ISystemSettingFormAction::ShowSetting(setting_page_about); }},
        {kSettings, [] { ISystemSettingFormAction::ShowSetting(setting_page_account); }},
        {3, &HideMainWindow},
        {6, [] { CDllApplication::GetApplication()->Quit(); }},
        {kNewMail, &WriteNewMail},
        {kReceiveMail, &PluginNS::CEMailAllNewEMail::GetAllNewEMails},
        {306, [form] { CallFormAction(form, &Action::FocusToSearch); }},
        {307, [form] { CallFormAction(form, &Action::ReplySelectedMail); }},
        {308, [form] { CallFormAction(form, &Action::ReplyAllSelectedMail); }},
        {309, [form] { CallFormAction(form, &Action::ForwardSelectedMail); }},
        {310, [form] { CallFormAction(form, &Action::PrintSelectedMail); }},
        {401, [] { OpenWebSite("/"); }},
        {402, [] { OpenWebSite("/changelog.html"); }},
        {403, [] { OpenWebSite("/community/?/help/"); }},
    };
}

CMiniComPointerT<IPlatformWindowFeature> Feature(const CMiniComPointerT<INativeApplication>& application) {
    CMiniComPointerT<IPlatformWindowFeature> feature;
    application->QueryInterface("IPlatformWindowFeature", feature.ReceiveVoid());
    return feature;
}

} // namespace

void SetMainMenu(const CMiniComPointerT<INativeApplication>& application, CXmlForm* mainForm,
                 const std::string& menuPath) {
    static CWindowMenu menu;
    const auto feature = Feature(application);
    if (!feature)
        return;
    if (auto* const action = menu.Load(menuPath, MainMenuActions(mainForm))) {
        action->SetStateCallback(new CMainMenuStateCB);
        feature->SetMainMenu(menu.GetRaw());
    }
}

void SetDockerMenu(const CMiniComPointerT<INativeApplication>& application, const std::string& menuPath) {
    static CWindowMenu menu;
    const auto feature = Feature(application);
    if (feature && menu.Load(menuPath, {{kNewMail, &WriteNewMail},
                                        {kReceiveMail, &PluginNS::CEMailAllNewEMail::GetAllNewEMails}}))
        feature->SetDockMenu(menu.GetRaw());
}

} // namespace Varnu::UI
