#pragma once

#include "DllUIWrapper/controls/Checkbox.h"
#include "DllUIWrapper/controls/RadioGroupWrapper.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/helper/NotifyItem.h"

#include <array>

namespace Varnu::UI {

// The page of the settings window with the switches that hold for all accounts, and the language. UI thread.
class CSettingCommonPage : public CBaseControlT<CSettingCommonPage> {
public:
    void OnAttach(); // shows what is stored
    bool Save();     // false when the file could not be written

private:
    void __ShowLanguage();
    bool __SaveLanguage();
    void __ShowGmail();
    void __SaveGmail();
    void __OnContextListChanged();

    std::array<CCheckbox, 5> m_switches;
    CCheckbox m_hideWhenClose;
    CPanelView m_notificationPanel, m_gmailPanel;
    CRadioGroupWrapper m_languages, m_gmailModes;
    CTypedNotifyWrapper m_listChanged;
};

} // namespace Varnu::UI
