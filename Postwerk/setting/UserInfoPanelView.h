#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::UI {

// The name and the address of an account in the main window; a click opens its user form. UI thread.
class IUserInfoPanelViewAction : public CBaseContextObject {
public:
    static boost::shared_ptr<IUserInfoPanelViewAction> CreateNew();

    virtual void Attach(ZQ::UI::IUIObject* view) = 0;
};

} // namespace Varnu::UI
