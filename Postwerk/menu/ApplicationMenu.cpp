/*
 * Ties the numbered commands of the application menu and the dock menu to functions. SetMainMenu
 * and SetDockerMenu each load a menu together with a table from number to function and hand it to
 * the platform, if that offers the interface. Commands on mails go to the main form through
 * CallFormAction, and CMainMenuStateCB enables them only while the main window is the key window.
 */
#include "Postwerk/menu/ApplicationMenu.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/SystemSettings.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/wrapper/OSCallManager.h"
#include "Postwerk/app/AppActions.h"
#include "Postwerk/hotkey/FormHotkeyActions.h"
#include "Postwerk/menu/WindowMenu.h"
#include "platform/viewkit/PlatformWindowFeature.h"

#include <string_view>

namespace Varnu::UI {
namespace {

using ZQ::UI::INativeApplication;
using ZQ::UI::INativeWindow;
using ZQ::UI::IPlatformWindowFeature;

// The commands that act on the selected mails.
constexpr int kFirstMailCommand = 306, kLastMailCommand = 399;

class CMainMenuStateCB : public CBaseMiniComImplT<CMainMenuStateCB, ZQ::UI::IMenuItemStateCallback> {
public:
    // With another key window, or none, 309 is disabled, while 401 lies outside the range and
    // keeps its state.
    int CheckItemEnabled(int id) override {
        enum { Enabled, Disabled, AsItIs };
        if (id < kFirstMailCommand || id > kLastMailCommand)
            return AsItIs;
        INativeWindow* const window = CDllApplication::GetApplication()->GetKeyWindow();
        // The string_view makes this a comparison of text and not of addresses.
        return window && window->GetId() == std::string_view("main") ? Enabled : Disabled;
    }
};

// The pages bring their own leading slash, so the setting should not end in one.
void OpenWebSite(const std::string& page) {
    const std::string address = CSystemSettings::Get("webSite").string_value() + page;
    COSCallManager::GetInstance()->OpenUrl(CCodecConvertHelper::Utf8ToUnicode(address));
}

void HideMainWindow() {
    if (INativeWindow* const window = CDllApplication::GetApplication()->GetMainWindow())
        window->Hide();
}

// The actions keep form as a bare pointer, so it must stay valid as long as the menu can call
// them. A new command on mails needs a number from 306 to 399, or CheckItemEnabled won't disable
// it.
CWindowMenu::action_map_t MainMenuActions(CXmlForm* form) {
    using Action = IMainFormHotkeyAction;
    return {
        {1, [] { CAppActions::ShowSetting(SettingPage::About); }},
        {2, [] { CAppActions::ShowSetting(SettingPage::Account); }},
        {3, &HideMainWindow},
        {6, [] { CDllApplication::GetApplication()->Quit(); }},
        {101, &CAppActions::CreateNewEditor},
        {301, &CAppActions::ReceiveAllEMail},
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

// Null where the application doesn't offer the interface; both callers then leave the menus as
// they are.
CMiniComPointerT<IPlatformWindowFeature> Feature(const CMiniComPointerT<INativeApplication>& application) {
    CMiniComPointerT<IPlatformWindowFeature> feature;
    application->QueryInterface("IPlatformWindowFeature", feature.ReceiveVoid());
    return feature;
}

} // namespace

void SetMainMenu(const CMiniComPointerT<INativeApplication>& application, CXmlForm* mainForm,
                 const std::string& menuPath) {
    // Static, because the actions are called long after this function has returned.
    static CWindowMenu menu;
    const auto feature = Feature(application);
    if (!feature)
        return;
    // If loading gives null, the platform keeps the menu it had.
    if (auto* const action = menu.Load(menuPath, MainMenuActions(mainForm))) {
        action->SetStateCallback(new CMainMenuStateCB);
        feature->SetMainMenu(menu.GetRaw());
    }
}

// No state callback is set, since neither 101 nor 301 is in the range of mail commands.
void SetDockerMenu(const CMiniComPointerT<INativeApplication>& application, const std::string& menuPath) {
    static CWindowMenu menu;
    const auto feature = Feature(application);
    if (feature &&
        menu.Load(menuPath, {{101, &CAppActions::CreateNewEditor}, {301, &CAppActions::ReceiveAllEMail}}))
        feature->SetDockMenu(menu.GetRaw());
}

} // namespace Varnu::UI
