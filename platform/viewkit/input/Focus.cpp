#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/control/Control.h"
#include "platform/viewkit/control/Scroll.h"

#include <QApplication>

namespace Viewkit {
namespace {

void Follow(QWidget* former, QWidget* now) {
    for (const QWidget* const end : {former, now})
        for (Control* control = Control::Of(end); control; control = control->Container())
            control->ShowFocus();
    // What the mouse goes down on stays where it is, and so does a window that the person comes back to.
    if (now && former && former->window() == now->window() && QApplication::mouseButtons() == Qt::NoButton)
        BringIntoSight(*now, now->rect());
}

const RunsIn install(Phase::WithQt, [] { QObject::connect(qApp, &QApplication::focusChanged, &Follow); });

} // namespace
} // namespace Viewkit
