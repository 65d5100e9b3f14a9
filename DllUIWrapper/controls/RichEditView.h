#pragma once

#include "DllUIWrapper/controls/BaseControl.h"
#include "platform/viewkit/Controls.h"

namespace Varnu::UI {

// An edit field of several lines.
class CRichEditView : public CActionControlT<CRichEditView, ZQ::UI::IUIRichEditAction> {
public:
    using ReturnCallback = boost::function<void(bool ctrl)>;

    CRichEditView() : CActionControlT("IUIRichEditAction") {}
    void OnAttach();

    // For the Return keys that the field doesn't want itself.
    void SetCallback(const ReturnCallback& callback) { m_onReturn = callback; }

    // Whether Return, and Ctrl+Return, begin a new line.
    void SetEditWantReturn(bool want) { m_action(&Action::SetWantReturn, want); }
    void SetEditWantCtrlReturn(bool want) { m_action(&Action::SetWantCtrlReturn, want); }
    bool GetWantReturn() const { return !m_action || m_action->GetWantReturn(); }
    bool GetWantCtrlReturn() const { return !m_action || m_action->GetWantCtrlReturn(); }
    void SetReadOnly(bool readOnly) { m_action(&Action::SetReadOnly, readOnly); }

private:
    ReturnCallback m_onReturn;
};

} // namespace Varnu::UI
