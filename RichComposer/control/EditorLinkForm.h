#pragma once

#include "DllUIWrapper/controls/EditView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/form/XmlForm.h"

#include <optional>

namespace Varnu::UI {

// Asks for the address of a link.
class CEditorLinkForm : public CXmlFormT<CEditorLinkForm> {
public:
    // Once, when the form has closed: nothing for "as it was", the empty text for "no link".
    using Callback = boost::function<void(const std::optional<std::wstring>&)>;

    static void Open(ZQ::UI::INativeWindow* owner, const std::wstring& link, const Callback& callback);

    CEditorLinkForm(std::wstring link, Callback callback);
    void BuildUI() override;
    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override;
    void OnClosed() override;

private:
    void __OnOK();

    const std::wstring m_link;
    const Callback m_callback;
    std::optional<std::wstring> m_chosen;
    CEditView m_address;
    CButton m_ok, m_cancel;
};

} // namespace Varnu::UI
