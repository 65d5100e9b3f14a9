/*
 * Fills the visible part of long content with views and uses those that scroll away for other
 * cells. Reload reads the content and Rearrange marks it stale; the update that follows runs
 * FillOnce, which keeps the views of cells still in sight and has FindView get the others from the
 * spares or the program. The program may reload or scroll from inside any of these calls, so they
 * only set flags (m_stale, m_refill, m_reloadWanted) that the running loop looks at before it
 * ends.
 */
#include "platform/viewkit/table/CellList.h"

#include "platform/viewkit/control/Scroll.h"
#include "platform/viewkit/layout/Arrange.h"
#include "platform/viewkit/layout/LayoutFile.h"
#include "platform/viewkit/look/Resources.h"
#include "platform/viewkit/table/CellArea.h"

#include <QAccessible>
#include <QApplication>
#include <QScrollBar>
#include <QTimer>

#include <algorithm>

namespace Viewkit {
namespace {

// For a program that asks for a reload whenever it is asked for something.
constexpr int kMostRounds = 5;
// A list that is as high as its rows shows all of them, however many. New views come in portions, between
// which the person is heard.
constexpr int kPortion = 40;

// Qt tells a row that the pointer is elsewhere only when that moves, and never if a click comes before.
void LeaveIfPassed(QWidget* row) {
    // underMouse is what Qt last told the row, the cursor is where the pointer really is; Leave is
    // sent only when the two disagree.
    if (!row->underMouse() || row->rect().contains(row->mapFromGlobal(QCursor::pos())))
        return;
    QEvent leave(QEvent::Leave);
    QCoreApplication::sendEvent(row, &leave);
}

} // namespace

CellList::CellList() : Control(new CellArea(this)) {}

CellList::~CellList() {
    // Detached first, because RemoveViews ends in Rearrange, which still posts an event to the
    // area.
    if (Area())
        Area()->Detach();
    RemoveViews();
}

CellArea* CellList::Area() const {
    return static_cast<CellArea*>(Widget());
}

bool CellList::SetAttribute(const QString& name, const QString& value) {
    if (name == "fit")
        Area()->fitsRows = value == "yes";
    else if (name == "empty")
        Area()->emptyText = TextOfId(value);
    else if (name == "empty_image" && DrawableOf(value))
        Area()->emptyPicture = value.toStdString();
    else
        return Control::SetAttribute(name, value);
    return true;
}

void CellList::BeforeMouse(const MouseAction&) {
    if (Area())
        Area()->SetSteeredByKeys(false);
}

std::vector<Control*> CellList::Rows() const {
    std::vector<Control*> rows;
    for (const Cell& cell : m_cells)
        if (cell.view)
            rows.push_back(cell.view.Get());
    return rows;
}

Control* CellList::CurrentRow() const {
    const auto found = std::ranges::find(m_cells, CurrentPath(), &Cell::path);
    return found == m_cells.end() ? nullptr : found->view.Get();
}

void CellList::ShowCurrentRow() {
    if (!Area())
        return;
    const auto cell = std::ranges::find(m_cells, CurrentPath(), &Cell::path);
    QWidget* const row = cell != m_cells.end() && cell->view ? cell->view->Widget() : nullptr;
    // Without keys there is no ring. With them it goes around the current row, around the whole
    // viewport when there is no current row, and away when that row is out of sight.
    if (!Area()->IsSteeredByKeys())
        Area()->ShowRing({});
    else if (row)
        Area()->ShowRing(row->contentsRect().translated(row->pos()));
    else
        Area()->ShowRing(CurrentPath().row < 0 ? Area()->viewport()->rect() : QRect());

    // Compared by id, so a row that a reload has only moved is not announced again. Losing the
    // focus resets it, and coming back announces the row anew.
    const auto current = row && Area()->hasFocus() ? std::optional(cell->id) : std::nullopt;
    if (std::exchange(m_announced, current) != current && current && QAccessible::isActive()) {
        QAccessibleEvent event(row, QAccessible::Focus);
        QAccessible::updateAccessibility(&event);
    }
}

void CellList::Rearrange() {
    m_stale = true;
    if (Area() && Area()->fitsRows)
        Area()->updateGeometry();
    // During an update no event is needed: the loop in Update sees m_stale and goes round again.
    if (Area() && !m_updating)
        Area()->UpdateSoon();
}

void CellList::Reload() {
    // The program is being asked just now; the loop below, or Ask, runs the reload once it has
    // answered.
    if (m_asking) {
        m_reloadWanted = true;
        return;
    }
    m_asking = true;
    for (int round = 0; round < kMostRounds; ++round) {
        m_reloadWanted = false;
        Call([this] { ReadContent(); });
        if (!m_reloadWanted)
            break;
    }
    // After the last round the content is taken as read, even if the program wanted yet another
    // reload.
    m_asking = m_reloadWanted = false;
    ++m_reloads;
    m_refill = true;
    Rearrange();
    TakeContent();
}

void CellList::Ask(const std::function<void()>& question) {
    m_asking = true;
    Call(question);
    m_asking = false;
    if (std::exchange(m_reloadWanted, false))
        Reload();
}

void CellList::PutViewsAside() {
    for (Cell& cell : std::exchange(m_cells, {}))
        KeepForLater(std::move(cell));
    m_refill = true;
    Rearrange();
}

void CellList::RemoveViews() {
    // Each list is emptied before its views are dropped, so whatever runs meanwhile does not find
    // them there.
    for (auto* cells : {&m_cells, &m_spares})
        for (Cell& cell : std::exchange(*cells, {}))
            Drop(cell.view);
    m_refill = true;
    Rearrange();
}

void CellList::TakeOut(const Control* view) {
    for (auto* cells : {&m_cells, &m_spares})
        for (Cell& cell : *cells)
            if (cell.view.Get() == view)
                Drop(cell.view);
}

void CellList::Drop(CMiniComPointerT<Control>& view) {
    // The program may still hold the view, so it must forget this container before the reference
    // goes.
    if (view)
        view->SetContainer(nullptr, nullptr);
    view.Reset();
}

// Right before the first showing too, when Qt has not told the scrolled part its size yet.
int CellList::PageHeight() const {
    return Area() ? Area()->maximumViewportSize().height() : 0;
}

int CellList::ScrollPosition() const {
    return Area() ? Area()->verticalScrollBar()->value() : 0;
}

void CellList::ScrollToPosition(int position) {
    if (!Area())
        return;
    // The range must fit the present content, or setValue cuts the position off. If content grew
    // from 300 to 900 on a page of 300, the old range of 0 would turn 500 into 0; the new one
    // reaches 600.
    ArrangeAround(Area());
    FitScrollBar();
    Area()->verticalScrollBar()->setValue(position);
}

void CellList::ScrollIntoSight(int top, int height) {
    if (!Area())
        return;
    ArrangeAround(Area());
    const int page = PageHeight();
    // With a page of 300 scrolled to 100, a row at 380 that is 40 high ends at 420, past 400, so
    // the position becomes 120. A row higher than the page shows its top.
    if (top < ScrollPosition() || height > page)
        ScrollToPosition(top);
    else if (top + height > ScrollPosition() + page)
        ScrollToPosition(top + height - page);
    BringIntoSight(*Area(), QRect(0, top - ScrollPosition(), 1, height));
}

QPoint CellList::ContentPoint(const QPoint& onScreen) const {
    return Area() ? Area()->viewport()->mapFromGlobal(onScreen) + QPoint(0, ScrollPosition()) : QPoint();
}

void CellList::FitScrollBar() {
    QScrollBar* const bar = Area()->verticalScrollBar();
    const int page = PageHeight();
    bar->setPageStep(page);
    bar->setSingleStep(std::max(10, page / 20));
    Area()->SetBarRange(std::max(0, ContentHeight(Area()->viewport()->width()) - page));
}

void CellList::Update() {
    if (!m_stale || m_updating || !Area() || !Area()->isVisible())
        return;
    const CMiniComPointerT<Control> held(this);
    m_updating = true;
    // FillOnce can make the list stale again, by a reload or by a bar that moves. What is left
    // after the last round waits for a posted event, so the event loop gets its turn.
    for (int round = 0; m_stale && round < kMostRounds; ++round) {
        m_stale = false;
        FillOnce();
    }
    m_updating = false;
    if (m_stale && Area())
        Area()->UpdateSoon();
    if (std::exchange(m_unfinished, false))
        QTimer::singleShot(0, this, [this] { Rearrange(); });
}

const std::vector<CellList::Cell>& CellList::VisibleCells() {
    static const std::vector<Cell> none;
    if (Area())
        ArrangeAround(Area());
    Update();
    // Still stale means that Update could not run or did not finish, so the cells may show former
    // content.
    return m_stale ? none : m_cells;
}

// Stops early when the program has changed the content from inside a call; the next round uses what is there.
void CellList::FillOnce() {
    // Comes before the position is read, as a smaller range can move the bar.
    FitScrollBar();
    QWidget* const place = Area()->viewport();
    const int top = ScrollPosition();
    std::vector<Cell> wanted = CellsBetween(top, top + place->height(), place->width());

    // Cleared before the program is asked, so that m_refill, if set further down, means a reload
    // during this very round.
    const bool refill = std::exchange(m_refill, false);
    std::vector<bool> ready(wanted.size());
    auto next = wanted.begin(); // both run from top to bottom
    // Scrolling from rows 3 to 8 to rows 5 to 10 sends the views of 3 and 4 to the spares, keeps 5
    // to 8, and lets 9 and 10 take the spares if the types match.
    for (Cell& former : std::exchange(m_cells, {})) {
        if (former.awaited)
            continue;
        const auto same =
            refill ? wanted.end() : std::ranges::find(next, wanted.end(), former.path, &Cell::path);
        if (same == wanted.end()) {
            KeepForLater(std::move(former));
            continue;
        }
        same->view = std::move(former.view);
        // Ready even if the view is null: a row for which the program gave none is not asked for
        // again until a refill.
        ready[same - wanted.begin()] = true;
        next = same;
    }
    int made = 0;
    for (std::size_t i = 0; i < wanted.size(); ++i) {
        Cell& cell = wanted[i];
        // Only views that must be made count towards the portion. A fitted list of 100 rows
        // without spares gets 40, 40 and 20 in three updates.
        const bool isNew = !ready[i] && !HasSpare(cell.type);
        made += isNew;
        if (isNew && made > kPortion && Area() && Area()->fitsRows) {
            cell.awaited = m_unfinished = true;
            m_cells.push_back(std::move(cell));
            continue;
        }
        if (!m_refill && (ready[i] || FindView(cell)) && cell.view) {
            // From content to viewport: a place at 500 with the list scrolled to 480 comes to 20.
            // The view gets its place before it is shown.
            cell.view->Widget()->setGeometry(cell.place.translated(0, -top));
            cell.view->SetSelected(cell.selected);
            cell.view->SetShownByContainer(true);
            LeaveIfPassed(cell.view->Widget());
        }
        m_cells.push_back(std::move(cell));
    }
    TidySpares();
    ShowCurrentRow();
    if (refill && Area())
        Area()->viewport()->update(); // the words of an empty list come or go
}

bool CellList::HasSpare(int type) const {
    return std::ranges::any_of(m_spares, [type](const Cell& spare) { return spare.type == type; });
}

bool CellList::FindView(Cell& cell) {
    // The same item's former view is preferred, then the longest unused one of the type.
    auto spare =
        std::ranges::find_if(m_spares, [&](const Cell& s) { return s.type == cell.type && s.id == cell.id; });
    if (spare == m_spares.end())
        spare = std::ranges::find(m_spares, cell.type, &Cell::type);
    CMiniComPointerT<Control> reused;
    if (spare != m_spares.end()) {
        reused = std::move(spare->view);
        // Taken out before the program is asked, since its answer may change the spares.
        m_spares.erase(spare);
    }
    cell.view = static_cast<Control*>(MakeView(cell, reused.Get()));
    if (reused && reused != cell.view)
        Drop(reused);
    if (!cell.view || !cell.view->Widget() || !Area())
        return false;
    // The offered view, when it comes back, is set up already. If another came, `reused` is null
    // by now and the new view is set up here.
    if (cell.view != reused) {
        for (auto* cells : {&m_cells, &m_spares}) // one that the program gives for another row now
            for (Cell& other : *cells)
                if (other.view == cell.view)
                    other.view.Reset();
        cell.view->SetShownByContainer(false); // it would pass under the pointer before it has its place
        cell.view->SetContainer(this, Area()->viewport());
        OnNewView(*cell.view);
    }
    return true;
}

void CellList::KeepForLater(Cell&& cell) {
    if (cell.view)
        m_spares.push_back(std::move(cell));
}

void CellList::TidySpares() {
    // The limit only grows. If 12 cells were the most so far, up to 12 spares stay and the longest
    // unused go first.
    m_mostCells = std::max(m_mostCells, m_cells.size()); // an empty list keeps the views for the next
    while (m_spares.size() > m_mostCells) {
        Drop(m_spares.front().view);
        m_spares.erase(m_spares.begin());
    }
    for (const Cell& spare : m_spares) {
        if (!spare.view)
            continue;
        if (spare.view->HasFocus()) // else Qt would hand it to a neighbour
            Area()->setFocus();
        spare.view->SetShownByContainer(false);
    }
}

} // namespace Viewkit
