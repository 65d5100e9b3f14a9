#pragma once

#include <boost/shared_ptr.hpp>

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::UI {

// The page of the settings window on which accounts are added, removed, ordered and made the default. Each
// change holds at once. UI thread.
class IAccountSettingPanelAction {
public:
    static boost::shared_ptr<IAccountSettingPanelAction> CreateNew(ZQ::UI::IUIObject* page);
    virtual ~IAccountSettingPanelAction() = default;
};

} // namespace Varnu::UI
