#pragma once

#include "platform/viewkit/Window.h"

namespace ZQ::UI {

// Action "IPopoverAction" of an object of the class "popover": shows a window that closes when the mouse is
// pressed in another window or the program becomes inactive. Without activation the keyboard stays where it
// is.
struct ZORVAN_API IPopoverAction {
    virtual ~IPopoverAction() = default;
    virtual void Popup(INativeWindow* window, bool activate) = 0;
};

} // namespace ZQ::UI
