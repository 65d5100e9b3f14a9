#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TabPage.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "Postwerk/desktop/VarnuApplication.h"

class ICalendarPlugin;

namespace Varnu::PluginNS {
class IEMailUIFormAction;
}

namespace Varnu::UI {

class IAccountManagerPanelAction;
class IUserInfoPanelViewAction;

// The main window. It shows the current account, or the start page while there is none, and hides instead of
// closing unless the settings say otherwise. UI thread only.
class CMainForm : public CXmlFormT<CMainForm>, public CBaseContextObject, public IMainFormAction {
public:
    CMainForm() : CXmlFormT("main_host.xml") {}

    void* QueryInterface(const std::string& name) override;
    void BuildUI() override;
    void Closing(bool& cancel) override;
    void OnMinimized() override;
    void ForceClose() override;

private:
    void _OnFormDestroy() override;
    void _OnContextChanged() override;
    void __RequestIcon();

    bool m_forceClose = false;
    CTabPage m_mainTabHost;
    CButton m_startButton;
    boost::shared_ptr<IAccountManagerPanelAction> m_accountPanel;
    boost::shared_ptr<IUserInfoPanelViewAction> m_userPanel;
    CButton m_themeButton;
    CTextView m_captionAddress;
    CTextView m_captionLabel;
    CPanelView m_emptyCaptionPanel;
    CPanelView m_accountCaptionPanel;
    CTypedNotifyWrapper m_captionChanged;
    CTypedNotifyWrapper m_currentContextChanged;
    CTypedNotifyWrapper m_needBringTop;
    CTypedNotifyWrapper m_avatarChanged;
    boost::shared_ptr<PluginNS::IEMailUIFormAction> m_mailForm;
    boost::shared_ptr<ICalendarPlugin> m_calendar;
};

// Builds the main window and shows it. It owns itself.
CMainForm* CreateMailForm();

} // namespace Varnu::UI
