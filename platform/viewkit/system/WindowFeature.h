#pragma once

#include "platform/viewkit/PlatformWindowFeature.h"
#include "platform/viewkit/input/Input.h"
#include "platform/viewkit/system/MenuBar.h"

#include <QPointer>

class QKeySequence;

namespace Viewkit {

class WindowFeature : public CBaseMiniComImplT<WindowFeature, ZQ::UI::IPlatformWindowFeature> {
public:
    void SetMainMenu(ZQ::UI::IQueryObject* menu) override;
    void SetDockMenu(ZQ::UI::IQueryObject* menu) override;
    ZQ::Types::ZQPoint GetPointerPosition() override;
    int GetIdleTime() override { return IdleSeconds(); }
    int CountPresses() override { return LastInput().presses; }

    // Chooses the main menu's item with this key, in whichever window it was pressed; false when there is no
    // such item, or none that may be chosen now. F10 opens the first menu of the main window.
    bool RunMenuKey(const QKeySequence& key);
    void Forget(); // at the end of the program

private:
    CMiniComPointerT<Menu> m_mainMenu, m_dockMenu;
    QPointer<MenuBar> m_bar;
};

} // namespace Viewkit
