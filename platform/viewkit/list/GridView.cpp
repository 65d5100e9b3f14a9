/*
 * Lays out an adapter's items as tiles of one size. ReadContent collects ids and types in m_read,
 * and TakeContent moves them into m_tiles, from which ContentHeight and CellsBetween compute. The
 * size is unknown until MakeView has received a view; up to then the height is 0 and the first
 * cell alone is offered. The keys move m_current and turn into click events on the tile it names.
 */
#include "platform/viewkit/list/GridView.h"

#include "platform/viewkit/input/Input.h"
#include "platform/viewkit/layout/ElementRegistry.h"

#include <QAbstractButton>

#include <algorithm>
#include <cstring>

namespace Viewkit {
namespace {

const Element<GridView> s_element("grid");

// What a click on the tile is for: itself or its picture. Its buttons are stops of the Tab key.
Control* FindClickable(Control& view) {
    // The view itself comes before its children, which are searched in depth. A button is skipped
    // together with all that lies in it.
    if (view.HasHandler(ZQ::UI::GuiEvent::Click))
        return &view;
    for (Control* const child : view.Children())
        if (!qobject_cast<QAbstractButton*>(child->Widget()))
            if (Control* const found = FindClickable(*child))
                return found;
    return nullptr;
}

bool ShowsAsChosen(Control& view) {
    return view.IsSelected() ||
           std::ranges::any_of(view.Children(), [](Control* child) { return ShowsAsChosen(*child); });
}

} // namespace

// Its tiles are buttons: a click leaves the keyboard in the field that was edited.
GridView::GridView() {
    Widget()->setFocusPolicy(Qt::TabFocus);
}

void* GridView::GetAction(const char* name) {
    if (std::strcmp(name, "IGridViewAction") == 0)
        return static_cast<ZQ::UI::IGridViewAction*>(this);
    return Control::GetAction(name);
}

void GridView::SetAdapter(ZQ::UI::IGridViewAdapter* adapter) {
    if (adapter == m_adapter)
        return;
    m_tiles.clear(); // the new one may not know the tiles of the former
    // An empty size makes MakeView measure again with the first view of the new adapter.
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
    // If 10 tiles shrink to 4, a current tile 7 becomes 3. With no tiles left it becomes -1, which
    // means none.
    m_current = std::min(m_current, static_cast<int>(m_tiles.size()) - 1);
}

int GridView::Columns(int width) const {
    // Callers must check first that the tile size is not empty. A width of 350 holds 3 tiles of
    // 100, and a width of 60 still counts as one column.
    return std::max(1, width / m_tileSize.width());
}

int GridView::ContentHeight(int width) {
    if (m_tileSize.isEmpty())
        return 0;
    const int columns = Columns(width);
    // Rounds up to full rows: 10 tiles in 4 columns give 13 / 4 = 3 rows.
    return (static_cast<int>(m_tiles.size()) + columns - 1) / columns * m_tileSize.height();
}

std::vector<CellList::Cell> GridView::CellsBetween(int top, int bottom, int width) {
    int first = 0, end = 1, columns = 1; // the first one alone, to learn its size
    if (!m_tileSize.isEmpty()) {
        // Kept for OnListKey, so that Up and Down step by the columns that were last laid out.
        m_columns = columns = Columns(width);
        // Whole rows are taken, also those cut by an edge. With 4 columns and a tile height of 50,
        // top 120 and bottom 230 give first = 8 and end = 20, which are the rows 2 to 4.
        first = top / m_tileSize.height() * columns;
        end = (bottom + m_tileSize.height() - 1) / m_tileSize.height() * columns;
    }
    std::vector<Cell> cells;
    for (int i = first; i < std::min(end, static_cast<int>(m_tiles.size())); ++i) {
        // In 4 columns, tile 9 stands in column 1 of row 2. The tile size includes the margins, so
        // they are taken off again for the view's own rectangle.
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
        // Used for a side that the layout leaves at 0 or less. A layout width of 80 with margins
        // of 5 left and right makes tiles 90 wide.
        const QSize natural = static_cast<Control*>(view)->Widget()->sizeHint();
        m_margins = {layout.left, layout.top, layout.right, layout.bottom};
        m_tileSize = QSize(layout.width > 0 ? layout.width : natural.width(),
                           layout.height > 0 ? layout.height : natural.height())
                         .expandedTo({1, 1})
                         .grownBy(m_margins);
        // The cells so far were computed without a size, so they have to be placed anew.
        Rearrange();
    }
    return view;
}

void GridView::ClickByKey() {
    const CMiniComPointerT<Control> tile(CurrentRow());
    if (!tile)
        return;
    const CMiniComPointerT<Control> clickable(FindClickable(*tile));
    // A tile that handles double clicks gets one even if something in it could be clicked. It also
    // gets one when nothing clickable is found.
    if (clickable && !tile->HasHandler(ZQ::UI::GuiEvent::DoubleClick))
        clickable->Fire(ZQ::UI::GuiEvent::Click);
    else
        tile->Fire(ZQ::UI::GuiEvent::DoubleClick);
}

void GridView::RightClickByKey() {
    const CMiniComPointerT<Control> tile(CurrentRow());
    if (!tile)
        return;
    // The real pointer may be elsewhere when a key is pressed, so the middle of the tile takes its
    // place.
    StandInForPointer(tile->Widget()->mapToGlobal(tile->Widget()->rect().center()));
    tile->Fire(ZQ::UI::GuiEvent::RightClick);
}

// The keys begin there.
void GridView::FindChosen() {
    // Looks just at cells that have a view. If several are chosen the last one wins, and if none
    // is, m_current stays as it was.
    for (const Cell& cell : Cells())
        if (cell.view && ShowsAsChosen(*cell.view))
            m_current = cell.path.row;
}

bool GridView::OnListKey(int qtKey, Qt::KeyboardModifiers modifiers) {
    if (m_current < 0)
        FindChosen();
    if (IsMenuKey(qtKey, modifiers))
        return RightClickByKey(), true;
    const int last = static_cast<int>(m_tiles.size()) - 1;
    int to = m_current;
    switch (qtKey) {
    case Qt::Key_Space:
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return ClickByKey(), true;
    case Qt::Key_Left:
        to -= 1;
        break;
    case Qt::Key_Right:
        to += 1;
        break;
    case Qt::Key_Up:
        to -= m_columns;
        break;
    case Qt::Key_Down:
        to += m_columns;
        break;
    case Qt::Key_Home:
        to = 0;
        break;
    case Qt::Key_End:
        to = last;
        break;
    default:
        return false;
    }
    // Without a current tile the first move goes to tile 0, whichever key it was. In an empty grid
    // last is -1, so the check below fails.
    if (m_current < 0)
        to = std::min(0, last);
    // A step beyond either end leaves the current tile in place, yet the key still counts as
    // handled.
    if (to >= 0 && to <= last) {
        m_current = to;
        ScrollIntoSight(to / m_columns * m_tileSize.height(), m_tileSize.height());
    }
    return true;
}

} // namespace Viewkit
