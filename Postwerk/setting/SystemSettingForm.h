#pragma once

namespace Varnu::UI {

enum eSettingFormPage_t {
    setting_page_account,
    setting_page_common,
    setting_page_email,
    setting_page_theme,
    setting_page_about
};

class ISystemSettingFormAction {
public:
    // Opens the settings window on that page. One that is open comes to the front as it is. UI thread.
    static void ShowSetting(eSettingFormPage_t page);
};

} // namespace Varnu::UI
