#include "DllUIWrapper/controls/RadioBoxView.h"

namespace Varnu::UI {

void CRadioBoxView::SetupEvent() {
    m_close.Attach(FindControl("close"), [] {});
}

void CRadioBoxView::ShowBadge(bool show) {
    if (!m_badge.GetControl())
        m_badge.Attach(FindControl("badge"));
    m_badge.SetVisible(show);
}

} // namespace Varnu::UI
