/*
 * Turns clicks and keys into selection, folding and calls to the program's listeners. A press
 * stores the path under the pointer in m_pressed, and the click, double click or right click that
 * follows acts on that path; ClickByKey sets it from the current row instead. BeforeMouse has to
 * run before the cell's own handlers, since OnMouse compares the reload count it stored.
 */
#include "platform/viewkit/table/TableView.h"

#include "platform/viewkit/input/Input.h"

// What the person does with a table.

namespace Viewkit {

void TableView::BeforeMouse(const MouseAction& action) {
    CellList::BeforeMouse(action);
    m_reloadsBefore = ReloadCount();
}

void TableView::OnMouse(MouseAction& action) {
    // Read before Control::OnMouse, which may set it too: a click that the cell took neither
    // selects nor folds.
    const bool forCell = action.taken;
    Control::OnMouse(action);
    if (action.kind == MouseAction::Press) {
        if (!action.again) // else it means the same row, which may have moved since
            m_pressed = m_model.PathAt(ContentPoint(action.position).y());
        m_pressTaken = action.taken;
        return;
    }
    // After a reload m_pressed may name another row, so nothing more is done with it. A right
    // click counts even where the press was taken.
    if ((m_pressTaken && action.kind != MouseAction::RightClick) ||
        ReloadCount() != m_reloadsBefore) // the cell's own handler has reloaded the table
        return;
    if (action.kind == MouseAction::RightClick)
        Tell(m_rightClick);
    else if (action.kind == MouseAction::DoubleClick)
        Tell(m_doubleClick);
    else if (!forCell)
        Clicked(action.modifiers);
    // Two quick clicks on a header fold and unfold it.
    action.taken |= action.kind != MouseAction::DoubleClick || m_pressed.row >= 0;
}

void TableView::Clicked(Qt::KeyboardModifiers modifiers) {
    const index_path_t path = m_pressed;
    if (path.row >= 0)
        ChangeSelection(true, [&] {
            if (m_selection.multiple && modifiers & Qt::ShiftModifier)
                m_selection.ExtendTo(m_model, path);
            else if (m_selection.multiple && modifiers & Qt::ControlModifier)
                m_selection.Toggle(m_model, path);
            else
                m_selection.Set(m_model, {path});
        });
    else if (path.section >= 0 && m_foldsOnClick)
        ShowSection(path.section, m_model.IsFolded(path.section));
    Tell(m_click);
}

void TableView::Tell(const EventListener& listener) {
    // Both the listener and the path are copied, as the program may replace the one, or cause the
    // other to change, during the call.
    if (const EventListener held = listener)
        Call([&, path = m_pressed] { held->OnFire(path); });
}

bool TableView::OnKeyDown(int key, bool) {
    bool handled = false;
    if (const auto callback = m_callback)
        Call([&] { callback->OnKeyDown(key, &handled); });
    return handled;
}

// The table is one stop of the Tab key.
void TableView::OnNewView(Control& view) {
    QWidgetList widgets = view.Widget()->findChildren<QWidget*>();
    widgets << view.Widget();
    // Text fields can still be clicked into; other widgets give up the focus, so that the keys
    // stay with the table.
    for (QWidget* const widget : widgets)
        if (widget->focusPolicy() & Qt::TabFocus)
            widget->setFocusPolicy(widget->testAttribute(Qt::WA_InputMethodEnabled) ? Qt::ClickFocus
                                                                                    : Qt::NoFocus);
}

index_path_t TableView::CurrentPath() const {
    return m_selection.Contains(m_selection.Moving()) ? m_selection.Moving() : m_selection.Last();
}

index_path_t TableView::KeyTarget(int qtKey, index_path_t from) const {
    if (qtKey == Qt::Key_End)
        return m_model.LastRow();
    // Without a current row, the keys other than End start at the first row.
    if (qtKey == Qt::Key_Home || from.row < 0)
        return m_model.Below({});
    if (qtKey == Qt::Key_Up || qtKey == Qt::Key_Down)
        return qtKey == Qt::Key_Up ? m_model.Above(from) : m_model.Below(from);
    // A page of 300 with a row of 40 moves by up to 260, so the current row stays in sight. The
    // least is 1, for rows higher than the page.
    const int page = std::max(PageHeight() - m_model.At(from).height, 1);
    return m_model.Within(from, qtKey == Qt::Key_PageUp ? -page : page);
}

// A menu that opens at the pointer opens at the row.
void TableView::ClickByKey(const EventListener& listener) {
    m_pressed = CurrentPath();
    if (m_pressed.row < 0)
        return;
    // Scrolls first, since the point below depends on the position: a row at 500, 40 high, in a
    // list scrolled to 400 has its middle at 120.
    MakeItemShowFully(m_pressed);
    const TableModel::Item row = m_model.At(m_pressed);
    StandInForPointer(
        Widget()->mapToGlobal(QPoint(Widget()->width() / 4, row.top - ScrollPosition() + row.height / 2)));
    Tell(listener);
}

bool TableView::OnListKey(int qtKey, Qt::KeyboardModifiers modifiers) {
    const bool shift = modifiers & Qt::ShiftModifier;
    if (IsMenuKey(qtKey, modifiers))
        return ClickByKey(m_rightClick), true;
    if (qtKey == Qt::Key_Return || qtKey == Qt::Key_Enter)
        return ClickByKey(m_doubleClick), true;
    constexpr int kMoves[] = {Qt::Key_Up,  Qt::Key_Down,   Qt::Key_Home,
                              Qt::Key_End, Qt::Key_PageUp, Qt::Key_PageDown};
    if (std::ranges::find(kMoves, qtKey) == std::end(kMoves))
        return false;
    const index_path_t to = KeyTarget(qtKey, CurrentPath());
    if (!m_selection.multiple || !shift) {
        Step(to);
    } else if (to.row >= 0) {
        ChangeSelection(true, [&] { m_selection.ExtendTo(m_model, to); });
        ShowStep(to);
    }
    // Also true when there was nowhere to go, else the scroll area would use the key to scroll.
    return true;
}

} // namespace Viewkit
