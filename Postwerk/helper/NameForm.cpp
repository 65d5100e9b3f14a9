/*
 * Runs a small window with one edit box and hands the typed name to the derived class.
 */
#include "Postwerk/helper/NameForm.h"

namespace Varnu::UI {

void CNameForm::Open(const char* field, const std::wstring& name) {
    // The controls can't be found before the window is built.
    BuildUI();
    m_name.Attach(FindControl(field));
    m_name.SetText(name);
    m_ok.Attach(FindControl("ok"), [this] { _OnConfirmed(m_name.GetText()); });
    m_cancel.Attach(FindControl("cancel"), [this] { Close(); });
    Show();
    m_name.SetFocus();
}

void CNameForm::KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) {
    // Other keys are reported as not handled.
    handled = info.key == ZQ::Types::KeyEscape || info.key == ZQ::Types::KeyReturn;
    if (info.key == ZQ::Types::KeyEscape)
        Close();
    else if (info.key == ZQ::Types::KeyReturn)
        _OnConfirmed(m_name.GetText());
}

} // namespace Varnu::UI
