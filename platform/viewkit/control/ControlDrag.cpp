#include "platform/viewkit/control/Control.h"

namespace Viewkit {

void Control::SetDragSite(ZQ::UI::IDragSiteCallback* source) {
    m_dragSite = source;
}

void Control::SetDropTarget(ZQ::UI::IDragDropCallback* target) {
    m_dropTarget = target;
}

void Control::StartDrag() {}

bool Control::HandleDrag(QEvent*) {
    return false;
}

} // namespace Viewkit
