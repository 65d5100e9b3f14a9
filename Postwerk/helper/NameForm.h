#pragma once

#include "DllUIWrapper/controls/EditView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "Postwerk/context/BaseAppXmlForm.h"

namespace Varnu::UI {

// A window that asks for a name. "ok" and Return confirm it, "cancel" and Escape close the window.
class CNameForm : public CBaseAppXmlFormT<CNameForm> {
public:
    using CBaseAppXmlFormT::CBaseAppXmlFormT;

    // Shows the window with the name in the edit box `field`.
    void Open(const char* field, const std::wstring& name);
    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override;

protected:
    virtual void _OnConfirmed(const std::wstring& typed) = 0;

private:
    CEditView m_name;
    CButton m_ok, m_cancel;
};

} // namespace Varnu::UI
