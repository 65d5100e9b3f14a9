#pragma once

#include "DllUIWrapper/controls/BaseControl.h"
#include "platform/viewkit/Controls.h"

namespace Varnu::UI {

class CCheckbox : public CActionControlT<CCheckbox, ZQ::UI::ICheckableAction> {
public:
    using CheckedCallback = boost::function<void(bool checked)>;

    CCheckbox() : CActionControlT("ICheckableAction") {}

    bool IsChecked() const { return m_action(&Action::IsChecked); }
    void SetChecked(bool checked) { m_action(&Action::SetChecked, checked); }
    void SetTooltip(const wchar_t* text) { m_action(&Action::SetToolTip, text); }
    // For what the user changes. Set it after attaching.
    void SetOnCheckChanged(const CheckedCallback& callback);

    virtual void OnCheckedChanged(bool checked) { CallCopy(m_onChecked, checked); }

private:
    CheckedCallback m_onChecked;
};

} // namespace Varnu::UI
