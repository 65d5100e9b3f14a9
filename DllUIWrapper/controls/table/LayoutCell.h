#pragma once

#include "DllUIWrapper/controls/table/ControlCell.h"
#include "DllUIWrapper/form/XmlUIHelper.h"

namespace Varnu::UI {

// A cell whose view is the layout Cell::kLayout, and as high as that says.
template <class Cell>
class CLayoutCellT : public CBaseControlCellT<Cell> {
public:
    static int GetHeight() {
        static const int height = UIHelper::ReadXmlHeight(Cell::kLayout);
        return height;
    }
    void DoInit() { this->Attach(CXmlUIHelper::CreateXmlViewFromFile(Cell::kLayout)); }
};

} // namespace Varnu::UI
