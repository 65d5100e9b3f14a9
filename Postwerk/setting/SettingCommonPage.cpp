#include "Postwerk/setting/SettingCommonPage.h"

#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/config/AppSettingManager.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/helper/ProgramLanguage.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

namespace Varnu::UI {
namespace {

using ConfigNS::AppSetting;
using LangUtils::GetMText;

constexpr std::pair<const char*, bool AppSetting::*> kSwitches[] = {
    {"default_client", &AppSetting::bDefaultEMailClient},
    {"auto_start", &AppSetting::bAutoStart},
    {"hide_when_min", &AppSetting::bHideWhenMin},
    {"win_notify_when_newemail", &AppSetting::bWinNotifyWhenNewEMail},
    {"sound_notify_when_newemail", &AppSetting::bSoundNotifyWhenNewEMail},
};

// A language's code, and its radio item.
constexpr std::pair<const char*, const char*> lang_id_map[] = {{"en", "lang_en"}, {"cn", "lang_cn"}};

AppSetting& Setting() {
    return ConfigNS::CAppSettingManager::GetInstance()->setting;
}

std::string CheckedName(const CRadioGroupWrapper& group) {
    auto* const item = group.GetCheckedItem();
    return item ? item->GetName() : "";
}

} // namespace

void CSettingCommonPage::OnAttach() {
    static_assert(std::size(kSwitches) == std::tuple_size_v<decltype(m_switches)>);
    for (auto box = m_switches.begin(); const auto& [name, flag] : kSwitches) {
        box->Attach(FindControl(name));
        box++->SetChecked(Setting().*flag);
    }
    m_hideWhenClose.Attach(FindControl("hide_when_close"));
    if (Setting().bHideWhenClose != -1)
        m_hideWhenClose.SetChecked(Setting().bHideWhenClose != 0);
    __ShowLanguage();
    __ShowGmail();
    m_notificationPanel.Attach(FindControl("notification_panel"));
    m_listChanged =
        G::GlobalNotificationManager()->onContextListChanged.Add([this] { __OnContextListChanged(); });
    __OnContextListChanged();
}

bool CSettingCommonPage::Save() {
    for (auto box = m_switches.begin(); const auto& [name, flag] : kSwitches)
        Setting().*flag = box++->IsChecked();
    Setting().bHideWhenClose = m_hideWhenClose.IsChecked();
    __SaveGmail();
    const bool stored = ConfigNS::CAppSettingManager::GetInstance()->Save();
    return __SaveLanguage() && stored;
}

void CSettingCommonPage::__ShowLanguage() {
    m_languages.Attach(FindControl("language_group"));
    m_languages.SetCheckedItem("lang_en");
    for (const auto& [code, item] : lang_id_map)
        if (code == LangUtils::GetCurrentLanguage())
            m_languages.SetCheckedItem(item);
}

bool CSettingCommonPage::__SaveLanguage() {
    for (const auto& [code, item] : lang_id_map) {
        if (item != CheckedName(m_languages) || code == LangUtils::GetCurrentLanguage())
            continue;
        if (!ProgramLanguage::Choose(code))
            return false;
        Dlg::CToastDialog::ShowMessage(
            GetMText("Please restart Zorvan so that Language changes can take effect."));
        return true;
    }
    return true;
}

void CSettingCommonPage::__ShowGmail() {
    m_gmailPanel.Attach(FindControl("gmail_panel"));
    if (!Setting().bFirstTimeGmailLogin)
        m_gmailPanel.SetVisible(1);
    m_gmailModes.Attach(FindControl("gmail_customize_group"));
    m_gmailModes.SetCheckedItem(Setting().bEnableGmailCustomize ? "gmail_customize" : "gmail_origin");
}

void CSettingCommonPage::__SaveGmail() {
    const std::string mode = CheckedName(m_gmailModes);
    if (m_gmailPanel.GetVisible() != 1 || mode.empty())
        return;
    const bool customize = mode == "gmail_customize";
    if (std::exchange(Setting().bEnableGmailCustomize, customize) != customize)
        Dlg::CToastDialog::ShowMessage(GetMText("Please restart Zorvan to apply Gmail changes."));
}

void CSettingCommonPage::__OnContextListChanged() {
    m_notificationPanel.SetVisible(!G::ContextManager()->GetList().empty());
}

} // namespace Varnu::UI
