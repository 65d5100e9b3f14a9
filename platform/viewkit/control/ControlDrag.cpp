#include "platform/viewkit/control/Control.h"

#include "platform/viewkit/exchange/ForeignDrag.h"

#include <QApplication>
#include <QDrag>
#include <QDropEvent>
#include <QMouseEvent>

namespace Viewkit {

void Control::SetDragSite(ZQ::UI::IDragSiteCallback* source) {
    m_dragSite = source;
}

void Control::SetDropTarget(ZQ::UI::IDragDropCallback* target) {
    m_dropTarget = target;
    if (m_widget && target)
        m_widget->setAcceptDrops(true);
}

// Returns when the drag is over.
void Control::StartDrag() {
    const auto source = m_dragSite;
    if (!source || !m_widget)
        return;
    const CallScope scope(this);
    const CMiniComPointerT<ExchangeData> data = new ExchangeData;
    Call([&] { source->OnStartDrag(this, data.Get()); });
    bool dropped = false;
    if (!data->IsEmpty() && m_widget) {
        auto* drag = new QDrag(m_widget); // Qt deletes it
        drag->setMimeData(data->ToMime().release());
        if (!data->HasFiles()) // those come from a page, which would be too large
            drag->setPixmap(m_widget->grab());
        dropped = drag->exec(Qt::CopyAction) != Qt::IgnoreAction;
    }
    Call([&] { dropped ? source->OnDragSourceDrop(this) : source->OnDragSourceCancel(this); });
}

bool Control::HandleDrag(QEvent* event) {
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseMove:
        return HandleDragStart(*static_cast<QMouseEvent*>(event));
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::Drop:
        return HandleDrop(*static_cast<QDropEvent*>(event));
    default:
        return false;
    }
}

// The left button goes down on the control and the mouse moves away with it.
bool Control::HandleDragStart(const QMouseEvent& event) {
    if (!m_dragSite)
        return false;
    const QPoint position = event.globalPosition().toPoint();
    if (event.type() == QEvent::MouseButtonPress)
        m_dragStart = event.button() == Qt::LeftButton ? std::optional(position) : std::nullopt;
    if (event.type() != QEvent::MouseMove || !m_dragStart || !(event.buttons() & Qt::LeftButton) ||
        (position - *m_dragStart).manhattanLength() < QApplication::startDragDistance())
        return false;
    m_dragStart.reset();
    StartDrag();
    return true;
}

// What is dragged over a control belongs to the nearest target around it, also over an edit field, which
// would take it as typed text.
bool Control::HandleDrop(QDropEvent& event) {
    Control* control = this;
    while (control && !control->m_dropTarget)
        control = control->m_container;
    if (!control)
        return false;
    const auto target = control->m_dropTarget;
    const CMiniComPointerT<DropParam> param = new DropParam(DataOf(event));
    bool taken = false;
    control->Call([&] {
        taken = event.type() == QEvent::Drop ? target->OnDrop(param.Get()) : target->OnDragOver(param.Get());
    });
    param->Expire();
    if (event.possibleActions() & Qt::CopyAction)
        event.setDropAction(Qt::CopyAction); // else a file manager may delete what it gave
    event.setAccepted(taken);
    return true;
}

} // namespace Viewkit
