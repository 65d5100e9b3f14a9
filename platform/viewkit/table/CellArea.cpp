#include "platform/viewkit/table/CellArea.h"

#include "platform/viewkit/table/CellList.h"

#include <QCoreApplication>
#include <QKeyEvent>

namespace Viewkit {

CellArea::CellArea(CellList* list) : m_list(list) {
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setFocusPolicy(Qt::StrongFocus);
    viewport()->setAutoFillBackground(false); // shows what lies below, or the style's ground
}

// Posted events run before the next drawing.
void CellArea::UpdateSoon() {
    QCoreApplication::postEvent(this, new QEvent(QEvent::LayoutRequest));
}

void CellArea::UpdateNow() {
    if (m_list)
        m_list->Update();
}

bool CellArea::event(QEvent* event) {
    if (event->type() == QEvent::LayoutRequest)
        UpdateNow();
    return QAbstractScrollArea::event(event);
}

void CellArea::resizeEvent(QResizeEvent*) {
    if (m_list)
        m_list->Rearrange();
}

void CellArea::showEvent(QShowEvent* event) {
    QAbstractScrollArea::showEvent(event);
    UpdateNow();
}

// The program may scroll just before it reloads, when it no longer has the rows that would come into sight.
void CellArea::scrollContentsBy(int, int dy) {
    viewport()->scroll(0, dy);
    if (m_list)
        m_list->Rearrange();
}

void CellArea::keyPressEvent(QKeyEvent* event) {
    if (!m_list || !m_list->OnArrowKey(event->key(), event->modifiers()))
        QAbstractScrollArea::keyPressEvent(event);
}

} // namespace Viewkit
