#include "DllUIWrapper/controls/RichEditView.h"

namespace Varnu::UI {

namespace {

class CReturnKeyCallback : public CFunctionObjectT<CReturnKeyCallback, ZQ::UI::IUIRichEditCallback,
                                                   CRichEditView::ReturnCallback> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnReturnKey(bool ctrl) override { _Call(ctrl); }
};

} // namespace

void CRichEditView::OnAttach() {
    if (m_action)
        m_action->SetCallback(new CReturnKeyCallback(
            _Guard<ReturnCallback>([this](bool ctrl) { CallCopy(m_onReturn, ctrl); })));
}

} // namespace Varnu::UI
