/*
 * Joins a grid control to the section that supplies its tiles. New ids go into the section first,
 * and the grid is then told to ask it again.
 */
#include "Postwerk/setting/SystemThemeBgPanel.h"

#include "DllUIWrapper/controls/SimpleControls.h"
#include "Postwerk/setting/SystemThemeBgSection.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {
namespace {

class CSystemThemeBgPanel : public ISettingThemeBgPanelAction {
public:
    // The grid has a bare pointer to m_section, which is destroyed before m_grid because it is
    // declared after it, so the link is cut first.
    ~CSystemThemeBgPanel() override { m_grid.SetAdapter(nullptr); }

    void Attach(ZQ::UI::IUIObject* view, const std::vector<std::string>& ids) override {
        m_grid.Attach(view->FindChild("theme_panel"));
        m_grid.SetAdapter(&m_section);
        RefreshUI(ids);
        m_grid.SetFocus();
    }
    void NotifySelectChanged() override { m_grid.NotifyDataSetChanged(); }
    void RefreshUI(const std::vector<std::string>& ids) override {
        m_section.ids = ids;
        NotifySelectChanged();
    }
    void SetOnThemeBgCellClicked(const ClickCallback& callback) override { m_section.onClick = callback; }

private:
    CPagerViewWrapper m_grid;
    CSystemThemeBgSection m_section;
};

} // namespace

boost::shared_ptr<ISettingThemeBgPanelAction> ISettingThemeBgPanelAction::CreateNew() {
    return boost::make_shared<CSystemThemeBgPanel>();
}

} // namespace Varnu::UI
