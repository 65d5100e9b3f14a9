#pragma once

#include "DllUIWrapper/form/XmlForm.h"

// What hot keys and the main menu ask of the window in front. A form offers these through its QueryInterface.
namespace Varnu::UI {

// "IMainFormHotkeyAction": forms that show mails. Each acts on the selected ones.
class IMainFormHotkeyAction {
public:
    virtual ~IMainFormHotkeyAction() = default;
    virtual void DeleteMailInForm() = 0;
    virtual void ShiftDeleteMailInForm() = 0;
    virtual void FocusToSearch() = 0;
    virtual void ForwardSelectedMail() = 0;
    virtual void ReplyAllSelectedMail() = 0;
    virtual void ReplySelectedMail() = 0;
    virtual void PrintSelectedMail() = 0;
};

// "IEditorFormHotkeyAction": the compose window.
class IEditorFormHotkeyAction {
public:
    virtual ~IEditorFormHotkeyAction() = default;
    virtual void SendEMail() = 0;
};

inline const char* GetActionName(void (IMainFormHotkeyAction::*)()) {
    return "IMainFormHotkeyAction";
}
inline const char* GetActionName(void (IEditorFormHotkeyAction::*)()) {
    return "IEditorFormHotkeyAction";
}

// Nothing when the form, which may be null, doesn't offer it.
template <class Action>
void CallFormAction(CXmlForm* form, void (Action::*operation)()) {
    if (auto* const action =
            form ? static_cast<Action*>(form->QueryInterface(GetActionName(operation))) : nullptr)
        (action->*operation)();
}

} // namespace Varnu::UI
