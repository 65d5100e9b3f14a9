#include "platform/viewkit/list/GridView.h"

#include "platform/viewkit/layout/ElementRegistry.h"

#include <algorithm>
#include <cstring>

namespace Viewkit {
namespace {

const Element<GridView> s_element("grid");

} // namespace

void* GridView::GetAction(const char* name) {
    if (std::strcmp(name, "IGridViewAction") == 0)
        return static_cast<ZQ::UI::IGridViewAction*>(this);
    return Control::GetAction(name);
}

void GridView::SetAdapter(ZQ::UI::IGridViewAdapter* adapter) {
    if (adapter == m_adapter)
        return;
    m_tiles.clear(); // the new one may not know the tiles of the former
    m_tileSize = {};
    RemoveViews();
    m_adapter = adapter;
}

void GridView::ReadContent() {
    m_read.clear();
    const int count = m_adapter ? m_adapter->GetCellCount() : 0;
    for (int i = 0; i < count; ++i) {
        const item_id_t id = m_adapter->GetItemId(i);
        m_read.push_back({id, m_adapter->GetViewType(i)});
    }
}

void GridView::TakeContent() {
    m_tiles = std::exchange(m_read, {});
}

int GridView::Columns(int width) const {
    return std::max(1, width / m_tileSize.width());
}

int GridView::ContentHeight(int width) {
    if (m_tileSize.isEmpty())
        return 0;
    const int columns = Columns(width);
    return (static_cast<int>(m_tiles.size()) + columns - 1) / columns * m_tileSize.height();
}

std::vector<CellList::Cell> GridView::CellsBetween(int top, int bottom, int width) {
    int first = 0, end = 1, columns = 1; // the first one alone, to learn its size
    if (!m_tileSize.isEmpty()) {
        columns = Columns(width);
        first = top / m_tileSize.height() * columns;
        end = (bottom + m_tileSize.height() - 1) / m_tileSize.height() * columns;
    }
    std::vector<Cell> cells;
    for (int i = first; i < std::min(end, static_cast<int>(m_tiles.size())); ++i) {
        const QPoint corner(i % columns * m_tileSize.width(), i / columns * m_tileSize.height());
        cells.push_back({{0, i},
                         m_tiles[i].id,
                         m_tiles[i].type,
                         QRect(corner, m_tileSize).marginsRemoved(m_margins),
                         false,
                         {}});
    }
    return cells;
}

ZQ::UI::IUIObject* GridView::MakeView(const Cell& cell, ZQ::UI::IUIObject* reused) {
    ZQ::UI::IUIObject* view = nullptr;
    Ask([&] { view = m_adapter->GetView(cell.path.row, reused); });
    if (view && m_tileSize.isEmpty()) {
        const ZQ::UI::layout_record_t layout = view->GetLayout();
        const QSize natural = static_cast<Control*>(view)->Widget()->sizeHint();
        m_margins = {layout.left, layout.top, layout.right, layout.bottom};
        m_tileSize = QSize(layout.width > 0 ? layout.width : natural.width(),
                           layout.height > 0 ? layout.height : natural.height())
                         .expandedTo({1, 1})
                         .grownBy(m_margins);
        Rearrange();
    }
    return view;
}

} // namespace Viewkit
