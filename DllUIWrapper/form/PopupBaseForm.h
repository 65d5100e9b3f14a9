#pragma once

#include "DllUIWrapper/form/XmlForm.h"

namespace ZQ::UI {
struct IPopoverAction;
}

namespace Varnu::UI {

// Shows a form as a popover, which closes when the user clicks on another window.
class CPopHookHelper {
public:
    CPopHookHelper();
    void Popup(CXmlForm* form, bool activate);

private:
    ZQ::UI::IPopoverAction* m_action = nullptr;
    CMiniComPointerT<ZQ::UI::IQueryObject> m_popover;
};

// A form above all other windows and without a task-bar entry, shown as a popover.
class CPopupBaseForm : public CXmlForm {
public:
    explicit CPopupBaseForm(const std::string& layout) : CXmlForm(layout) {}

    void BuildUI() override;
    void ShowNoActive() override { m_hook.Popup(this, false); }
    void Show() override { m_hook.Popup(this, true); }

private:
    CPopHookHelper m_hook;
};

// The same, held by shared pointers like CXmlFormT.
template <class Form>
class CPopupBaseFormT : public CXmlFormT<Form, CPopupBaseForm> {
public:
    using CXmlFormT<Form, CPopupBaseForm>::CXmlFormT;
};

} // namespace Varnu::UI
