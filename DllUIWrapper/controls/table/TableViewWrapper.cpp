#include "DllUIWrapper/controls/table/TableViewWrapper.h"

namespace Varnu::UI {

bool CTableViewWrapper::GetVisibleCells(std::vector<ZQ::UI::index_path_t>& out) const {
    CMiniComPointerT<IDllPlainList> cells;
    m_action(&Action::GetVisibleCells, cells.Receive());
    for (int i = 0; cells && i < cells->GetCount(); ++i) {
        ZQ::UI::index_path_t path;
        if (GetIndexByVisibleCell(static_cast<ZQ::UI::IUIObject*>(cells->GetItem(i)), path))
            out.push_back(path);
    }
    return bool(cells);
}

} // namespace Varnu::UI
