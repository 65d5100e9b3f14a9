#pragma once

#include "Postwerk/setting/SystemThemeBgPanel.h"
#include "platform/viewkit/Lists.h"

namespace Varnu::UI {

// The themes as the tiles of a grid. UI thread.
struct CSystemThemeBgSection : ZQ::UI::IGridViewAdapter {
    int GetCellCount() override { return static_cast<int>(ids.size()); }
    ZQ::UI::item_id_t GetItemId(int index) override { return std::hash<std::string>()(ids.at(index)); }
    int GetViewType(int) override { return 0; }
    ZQ::UI::IUIObject* GetView(int index, ZQ::UI::IUIObject* reused) override;

    std::vector<std::string> ids;
    ISettingThemeBgPanelAction::ClickCallback onClick;
};

} // namespace Varnu::UI
