#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"

namespace Varnu::UI {

// The page of the settings window that leads to the program's web pages. UI thread.
class CSettingAboutPage : public CBaseControlT<CSettingAboutPage> {
public:
    void OnAttach();

private:
    CButton m_webSite, m_changes, m_introduction, m_help;
};

} // namespace Varnu::UI
