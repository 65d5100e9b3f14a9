#pragma once

#include "DllUIWrapper/helper/SingletonSupport.h"

namespace Varnu::ConfigNS {

struct AppSetting {
    bool bDefaultEMailClient = false;
    bool bAutoStart = false;
    int bHideWhenClose = -1;  // until the person has chosen, then 0 or 1
    bool bHideWhenMin = true; // true: the minimised main window stays where it is, false: it hides
    bool bSoundNotifyWhenNewEMail = true; // this one and the next last as long as the process
    bool bWinNotifyWhenNewEMail = true;
    bool bEnableGmailCustomize = true;
    bool bFirstTimeGmailLogin = true;
};

// The switches that hold for all accounts, read from the file "setting" when they are first asked for.
// Whoever changes them saves them. UI thread; other threads only read.
class CAppSettingManager : public CSingletonSupportT<CAppSettingManager> {
public:
    CAppSettingManager();
    virtual ~CAppSettingManager() = default;

    bool Save() const;
    // Takes over what the desktop says about starting with it.
    void ConfirmSetting();

    AppSetting setting;
};

} // namespace Varnu::ConfigNS
