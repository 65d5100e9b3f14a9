#pragma once

#include <boost/function.hpp>
#include <boost/shared_ptr.hpp>

#include <string>
#include <vector>

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::UI {

// A grid of the previews of themes, in which the current one is marked. UI thread.
class ISettingThemeBgPanelAction {
public:
    using ClickCallback = boost::function<void(const std::string& id)>;

    static boost::shared_ptr<ISettingThemeBgPanelAction> CreateNew();
    virtual ~ISettingThemeBgPanelAction() = default;

    // The view holds the grid "theme_panel".
    virtual void Attach(ZQ::UI::IUIObject* view, const std::vector<std::string>& ids) = 0;
    virtual void NotifySelectChanged() = 0;
    virtual void RefreshUI(const std::vector<std::string>& ids) = 0;
    virtual void SetOnThemeBgCellClicked(const ClickCallback& callback) = 0; // before Attach
};

} // namespace Varnu::UI
