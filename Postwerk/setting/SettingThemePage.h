#pragma once

#include <boost/shared_ptr.hpp>

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::UI {

// The page of the settings window that shows the current theme. UI thread.
class ISettingThemePageAction {
public:
    static boost::shared_ptr<ISettingThemePageAction> CreateNew(ZQ::UI::IUIObject* view);
    virtual ~ISettingThemePageAction() = default;

    virtual void Init() = 0;
    // A theme holds as soon as it is chosen, so nothing is left to do for these.
    void Save() {}
    void Cancel() {}
    void RefreshBgThemesList() {}
};

} // namespace Varnu::UI
