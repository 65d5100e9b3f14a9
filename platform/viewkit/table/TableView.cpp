/*
 * Joins an adapter's rows to the cells that the base list shows. A reload has two halves:
 * ReadContent fills m_read from the adapter, and TakeContent compares it with m_model, which still
 * holds the former rows, before it puts it in place. Whatever alters the selected rows runs inside
 * ChangeSelection, which compares them before and after, then updates the views and tells the
 * listeners.
 */
#include "platform/viewkit/table/TableView.h"

#include "platform/viewkit/layout/ElementRegistry.h"

#include <cstring>

namespace Viewkit {
namespace {

const Element<TableView> s_element("table");

CMiniComPointerT<IDllPlainList> NewList() {
    CMiniComPointerT<IDllPlainList> list;
    list.Adopt(static_cast<IDllPlainList*>(CreateCommonData("IDllPlainList")));
    return list;
}

} // namespace

bool TableView::SetAttribute(const QString& name, const QString& value) {
    if (name != "fold")
        return CellList::SetAttribute(name, value);
    // A value other than "yes" and "no" is refused, but it still switches folding by click off.
    m_foldsOnClick = value == "yes";
    return m_foldsOnClick || value == "no";
}

// The casts come before the pointer turns into void*, because each base lies at its own address
// within the object.
void* TableView::GetAction(const char* name) {
    if (std::strcmp(name, "ITableViewAction") == 0)
        return static_cast<ZQ::UI::ITableViewAction*>(this);
    if (std::strcmp(name, "ITableViewSelectModel") == 0)
        return static_cast<ZQ::UI::ITableViewSelectModel*>(this);
    return Control::GetAction(name);
}

void TableView::SetAdapter(ZQ::UI::ITableViewAdapter* adapter) {
    if (adapter == m_adapter)
        return;
    ResetAll(); // the new one may not know the rows of the former
    m_adapter = adapter;
}

void TableView::ReadContent() {
    m_read = {}; // what a failing adapter leaves
    if (m_adapter)
        m_read = TableModel::Read(*m_adapter, m_folded);
}

void TableView::TakeContent() {
    m_loaded = true;
    // What is in sight stays where it is. But a list that shows its newest rows goes on showing them, also
    // where a turn of the wheel has just hidden the first.
    const int top = ScrollPosition(), bottom = top + PageHeight(), turn = PageHeight() / 6;
    // With a page of 600 pixels, first rows count from 100 pixels above the top. At a position of
    // 0 the result is 0 as well, so the list stays at its start.
    const auto news = top > 0 ? m_read.TopOfNews(m_model, top - turn, bottom) : top;
    // From 300, news that begin at 240 lead to 240, and news that begin at 400 leave 300. Without
    // news, rows that moved down by 40 lead to 340.
    const int position = news ? std::min(top, *news) : top + m_read.ShiftOf(m_model, top, bottom);
    // The pressed item and the selection are followed first, while both models exist. The
    // scrolling comes after the exchange, since ContentHeight and CellsBetween answer from
    // m_model. Selected rows that have only changed their places count as a change too, and
    // listeners hear of it as not made by the user.
    ChangeSelection(false, [&] {
        m_pressed = m_read.Follow(m_model, {m_pressed}).front();
        m_selection.Follow(m_read, m_model);
        m_model = std::exchange(m_read, {});
        if (position != top)
            ScrollToPosition(position);
    });
}

// Until the next TakeContent, m_loaded keeps IsEmpty from calling the table empty, though its
// model has no height.
void TableView::Reset() {
    m_folded.clear();
    m_loaded = false;
    ChangeSelection(false, [&] {
        m_model = {};
        m_pressed = {};
        m_selection.Set(m_model, {});
        PutViewsAside();
        ScrollToPosition(0);
    });
}

void TableView::ResetAll() {
    Reset();
    RemoveViews();
}

std::vector<CellList::Cell> TableView::CellsBetween(int top, int bottom, int width) {
    std::vector<Cell> cells;
    for (const TableModel::Item& item : m_model.Between(top, bottom))
        cells.push_back({item.path,
                         item.id,
                         item.type,
                         QRect(0, item.top, width, item.height),
                         m_selection.Contains(item.path),
                         {}});
    return cells;
}

// The adapter hears of the display only once it has delivered a view. If it gives none, the result
// is null.
ZQ::UI::IUIObject* TableView::MakeView(const Cell& cell, ZQ::UI::IUIObject* reused) {
    ZQ::UI::IUIObject* view = nullptr;
    Ask([&] {
        view = m_adapter->GetView(cell.path, reused);
        if (view)
            m_adapter->OnWillDisplayCell(cell.path);
    });
    return view;
}

void TableView::ScrollTo(index_path_t path) {
    if (m_model.Has(path))
        ScrollToPosition(m_model.At(path).top);
}

void TableView::MakeItemShowFully(index_path_t path) {
    if (!m_model.Has(path))
        return;
    const TableModel::Item item = m_model.At(path);
    ScrollIntoSight(item.top, item.height);
}

void TableView::ShowSection(int section, bool show) {
    // Has goes first, as IsFolded indexes the sections unchecked. A section that is already as
    // wanted is left alone: an open one has IsFolded false, which differs from a show of true.
    if (!m_model.Has({section, -1}) || m_model.IsFolded(section) != show)
        return;
    // The folding is remembered by the header's id, so the next Read finds the section again even
    // if its number has changed.
    const item_id_t id = m_model.At({section, -1}).id;
    if (show)
        m_folded.erase(id);
    else
        m_folded.insert(id);
    m_model.SetFolded(section, !show);
    Rearrange();
}

bool TableView::GetFirstVisibleItem(index_path_t* out) {
    const auto& cells = VisibleCells();
    // Headers have a negative row and are passed over.
    const auto row = std::ranges::find_if(cells, [](const Cell& cell) { return cell.path.row >= 0; });
    if (row == cells.end())
        return false;
    *out = row->path;
    return true;
}

bool TableView::GetVisibleCells(IDllPlainList** out) {
    auto list = NewList();
    for (const Cell& cell : VisibleCells())
        if (cell.view)
            list->Add(static_cast<ZQ::UI::IUIObject*>(cell.view.Get()));
    *out = list.Detach();
    return true;
}

bool TableView::GetIndexByVisibleCell(ZQ::UI::IUIObject* cell, index_path_t* out) {
    const auto& cells = VisibleCells();
    // A visible cell may have no view; without the check for null, a null argument would match it.
    const auto found =
        std::ranges::find_if(cells, [&](const Cell& c) { return cell && c.view.Get() == cell; });
    if (found == cells.end())
        return false;
    *out = found->path;
    return true;
}

ZQ::UI::IUIObject* TableView::GetVisibleCellByIndex(index_path_t path) {
    const auto& cells = VisibleCells();
    const auto found = std::ranges::find(cells, path, &Cell::path);
    return found == cells.end() ? nullptr : found->view.Get();
}

void TableView::ChangeSelection(bool byUser, const std::function<void()>& change) {
    const std::vector<index_path_t> former = m_selection.Paths();
    change();
    // A change of the anchor alone ends here, and no listener hears of it.
    if (m_selection.Paths() == former)
        return;
    for (const Cell& cell : Cells())
        if (cell.view)
            cell.view->SetSelected(m_selection.Contains(cell.path));
    ShowCurrentRow();
    TellSelection(byUser);
}

void TableView::TellSelection(bool byUser) {
    // Both the paths and the list of listeners are copies, so a listener may select other rows or
    // add a listener without upsetting the loop or the pointer it was given.
    const std::vector<index_path_t> paths = m_selection.Paths();
    for (const auto& listener : std::vector(m_selectListeners))
        Call([&] { listener->OnItemSelectedChanged(paths.data(), static_cast<int>(paths.size()), byUser); });
}

void TableView::EnableMultiSelect(bool enable) {
    ChangeSelection(false, [&] {
        m_selection.multiple = enable;
        // Setting the same rows again cuts them down to the first one when multiple selection has
        // been switched off.
        m_selection.Set(m_model, m_selection.Paths());
    });
}

bool TableView::GetSelectedIndex(index_path_t* out) {
    if (m_selection.Paths().empty())
        return false;
    *out = m_selection.Paths().front();
    return true;
}

void TableView::SelectItem(index_path_t path) {
    SelectIndexList(&path, 1);
}

bool TableView::GetSelectedIndexList(IDllPlainList** out) {
    // The list gets pointers to the elements of m_returned, so these hold only until the next call
    // replaces them.
    m_returned = m_selection.Paths();
    auto list = NewList();
    for (index_path_t& path : m_returned)
        list->Add(&path);
    *out = list.Detach();
    return true;
}

void TableView::SelectIndexList(const index_path_t* paths, int count) {
    ChangeSelection(false, [&] { m_selection.Set(m_model, {paths, paths + count}); });
}

void TableView::AddSelectListener(ZQ::UI::ITableViewSelectListener* listener) {
    if (listener)
        m_selectListeners.emplace_back(listener);
}

void TableView::Step(index_path_t to) {
    // At either end there is no further row, and the selection stays as it is.
    if (to.row < 0)
        return;
    ChangeSelection(true, [&] { m_selection.Set(m_model, {to}); });
    ShowStep(to);
}

// No key selects what stands below the last row, such as the header that loads more: it comes along.
void TableView::ShowStep(index_path_t to) {
    if (to == m_model.LastRow())
        ScrollIntoSight(m_model.Height() - 1, 1);
    // Comes second, so that the row itself has the last word on the position.
    MakeItemShowFully(to);
}

void TableView::SelectNext() {
    Step(m_model.Below(m_selection.Last()));
}

void TableView::SelectPrevious() {
    const index_path_t last = m_selection.Last();
    // With nothing selected, a step up also leads to the first row, as SelectNext does.
    Step(last.row < 0 ? m_model.Below(last) : m_model.Above(last));
}

} // namespace Viewkit
