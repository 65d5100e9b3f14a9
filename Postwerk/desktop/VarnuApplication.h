#pragma once

#include "DllUIWrapper/helper/SingletonSupport.h"
#include "platform/viewkit/Application.h"

#include <map>
#include <string>

namespace Varnu::UI {

class CXmlForm;

// What the main form offers to the application.
class IMainFormAction {
public:
    virtual ~IMainFormAction() = default;
    virtual void ForceClose() = 0; // also when closing would only hide it
};

// The program as the desktop sees it: main window, badge, all windows. UI thread.
class CVarnuApplication : public CSingletonSupportT<CVarnuApplication> {
public:
    CVarnuApplication();

    void Init(void* host);
    // Ends the application loop and lets go of the toolkit.
    void Free();

    void SetMainWindow(CXmlForm* form);
    // From menu files.
    void SetMainMenu(CXmlForm* form, const std::string& path);
    void SetDockMenu(const std::string& path);
    // Returns when the program ends.
    void Run(CXmlForm* form, ZQ::UI::INativeApplicationLife* life);
    void CloseApp();

    // The badge shows the sum over all keys.
    void UpdateBadgeCount(const std::string& key, int count);

    void HideAllWindow();
    void ShowAllWindow(); // compose windows in front
    // None is minimized or hidden, and one of them is in front.
    bool IsAllVisible();

private:
    CMiniComPointerT<ZQ::UI::INativeApplication> m_application;
    CXmlForm* m_mainForm = nullptr;
    std::map<std::string, int> m_badgeCounts;
};

} // namespace Varnu::UI
