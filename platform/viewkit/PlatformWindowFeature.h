#pragma once

#include "platform/viewkit/Object.h"

namespace ZQ::UI {

// The application object answers the name "IPlatformWindowFeature" with it. The menus are menu objects; where
// the desktop has no such place for them, they are kept and never show.
struct ZORVAN_API IPlatformWindowFeature : IMiniComBase {
    virtual void SetMainMenu(IQueryObject* menu) = 0;
    virtual void SetDockMenu(IQueryObject* menu) = 0;
    // On the screen.
    virtual Types::ZQPoint GetPointerPosition() = 0;
    // For how many seconds nobody has touched a key, or the mouse over a window of the program, or come to
    // one.
    virtual int GetIdleTime() = 0;
    // How many keys and buttons of the mouse have gone down since the start.
    virtual int CountPresses() = 0;
};

} // namespace ZQ::UI
