#pragma once

#include "DllUIWrapper/controls/table/LayoutCell.h"

namespace Varnu::UI {

// The row at the end of a list that has more to show.
class CLoadingCellView : public CLayoutCellT<CLoadingCellView> {
public:
    static constexpr const char* kLayout = "email/email_loading_cell.xml";
};

} // namespace Varnu::UI
