#include "DllUIWrapper/controls/Checkbox.h"

namespace Varnu::UI {

namespace {

class CCheckedListener : public CFunctionObjectT<CCheckedListener, ZQ::UI::IOnCheckedChangeListener,
                                                 CCheckbox::CheckedCallback> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnCheckedChanged(ZQ::UI::IUIObject*, bool checked) override { _Call(checked); }
    void OnUICheckedChanged(ZQ::UI::IUIObject*, bool) override {}
};

} // namespace

void CCheckbox::SetOnCheckChanged(const CheckedCallback& callback) {
    m_onChecked = callback;
    if (m_action)
        m_action->SetListener(new CCheckedListener(
            _Guard<CheckedCallback>([this](bool checked) { OnCheckedChanged(checked); })));
}

} // namespace Varnu::UI
