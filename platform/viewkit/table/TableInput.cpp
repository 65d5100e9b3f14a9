#include "platform/viewkit/table/TableView.h"

// What the person does with a table.

namespace Viewkit {

void TableView::BeforeMouse(const MouseAction&) {
    m_reloadsBefore = ReloadCount();
}

void TableView::OnMouse(MouseAction& action) {
    const bool forCell = action.taken;
    Control::OnMouse(action);
    if (action.kind == MouseAction::Press) {
        m_pressed = m_model.PathAt(ContentPoint(action.position).y());
        m_pressTaken = action.taken;
        return;
    }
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
    if (const EventListener held = listener)
        Call([&, path = m_pressed] { held->OnFire(path); });
}

bool TableView::OnKeyDown(int key, bool) {
    bool handled = false;
    if (const auto callback = m_callback)
        Call([&] { callback->OnKeyDown(key, &handled); });
    return handled;
}

bool TableView::OnArrowKey(int qtKey, Qt::KeyboardModifiers modifiers) {
    if (qtKey != Qt::Key_Up && qtKey != Qt::Key_Down)
        return false;
    const bool down = qtKey == Qt::Key_Down;
    if (!m_selection.multiple || !(modifiers & Qt::ShiftModifier)) {
        down ? SelectNext() : SelectPrevious();
        return true;
    }
    const index_path_t from = m_selection.Moving();
    const index_path_t to = down || from.row < 0 ? m_model.Below(from) : m_model.Above(from);
    if (to.row >= 0) {
        ChangeSelection(true, [&] { m_selection.ExtendTo(m_model, to); });
        MakeItemShowFully(to);
    }
    return true;
}

} // namespace Viewkit
