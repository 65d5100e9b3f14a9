#pragma once

#include "DllUIWrapper/wrapper/ImageProcessor.h"
#include "platform/viewkit/Lists.h"

#include <boost/function.hpp>

namespace Varnu::UI {

// The built-in pictures as the tiles of a grid. UI thread.
struct CDefaultAvatarSection : ZQ::UI::IGridViewAdapter {
    using ClickCallback = boost::function<void(const CImageProcessor::Image&)>;

    int GetCellCount() override { return static_cast<int>(pictures.size()); }
    ZQ::UI::item_id_t GetItemId(int index) override { return index + 1; }
    int GetViewType(int) override { return 0; }
    ZQ::UI::IUIObject* GetView(int index, ZQ::UI::IUIObject* reused) override;

    std::vector<CImageProcessor::Image> pictures;
    ClickCallback onClick;
};

} // namespace Varnu::UI
