#include "Postwerk/setting/SettingAboutPage.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/SystemSettings.h"
#include "DllUIWrapper/wrapper/OSCallManager.h"

namespace Varnu::UI {

void CSettingAboutPage::OnAttach() {
    const auto link = [this](CButton& label, const char* name, const std::wstring& url) {
        label.Attach(FindControl(name), [url] { COSCallManager::GetInstance()->OpenUrl(url); });
    };
    const auto webSite = CCodecConvertHelper::Utf8ToUnicode(CSystemSettings::Get("webSite").string_value());
    link(m_webSite, "link_value", webSite);
    m_webSite.SetText(webSite);
    link(m_changes, "update_log", LangUtils::GetMText("log"));
    link(m_introduction, "introduce", LangUtils::GetMText("introduce"));
    link(m_help, "help", LangUtils::GetMText("help"));
}

} // namespace Varnu::UI
