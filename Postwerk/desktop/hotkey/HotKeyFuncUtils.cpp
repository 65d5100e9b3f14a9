#include "Postwerk/desktop/hotkey/HotKeyFuncUtils.h"

#include "DllUIWrapper/helper/Callback.h"
#include "Postwerk/desktop/WriteNewMail.h"
#include "Postwerk/desktop/hotkey/FormHotkeyActions.h"
#include "Postwerk/email/sync/EMailAllNewEMail.h"

namespace Varnu::HotKeyNS {
namespace {

using UI::IEditorFormHotkeyAction;
using UI::IMainFormHotkeyAction;
using ZQ::UI::INativeWindow;
using ZQ::UI::IQueryObject;

class CCommonCallbackHotkey
    : public CFunctionObjectT<CCommonCallbackHotkey, ZQ::Services::INativeHotKeyCallback,
                              boost::function<void(IQueryObject*)>> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnKey(IQueryObject* object) override { _Call(object); }
};

CHotKeyFuncUtils::callback_ptr Run(void (*action)()) {
    return new CCommonCallbackHotkey([action](IQueryObject*) { action(); });
}

// With the window in which the key was pressed.
CHotKeyFuncUtils::callback_ptr ForWindow(const boost::function<void(INativeWindow&)>& action) {
    return new CCommonCallbackHotkey([action](IQueryObject* object) {
        if (auto* const window =
                object ? static_cast<INativeWindow*>(object->GetAction("INativeWindow")) : nullptr)
            action(*window);
    });
}

// Asks the window's form.
template <class Action>
CHotKeyFuncUtils::callback_ptr Ask(void (Action::*operation)()) {
    return ForWindow([operation](INativeWindow& window) {
        UI::CallFormAction(static_cast<UI::CXmlForm*>(window.GetOwner()), operation);
    });
}

} // namespace

CHotKeyFuncUtils::CHotKeyFuncUtils()
    : m_callbacks{
          {"CreateNewEditor", Run(&UI::WriteNewMail)},
          {"ReceiveAllEMail", Run(&PluginNS::CEMailAllNewEMail::GetAllNewEMails)},
          {"ReplySelectedMail", Ask(&IMainFormHotkeyAction::ReplySelectedMail)},
          {"ReplyAllSelectedMail", Ask(&IMainFormHotkeyAction::ReplyAllSelectedMail)},
          {"ForwardSelectedMail", Ask(&IMainFormHotkeyAction::ForwardSelectedMail)},
          {"PrintSelectedMail", Ask(&IMainFormHotkeyAction::PrintSelectedMail)},
          {"DeleteMailInForm", Ask(&IMainFormHotkeyAction::DeleteMailInForm)},
          {"ShiftDeleteMailInForm", Ask(&IMainFormHotkeyAction::ShiftDeleteMailInForm)},
          {"SendMailInEditor", Ask(&IEditorFormHotkeyAction::SendEMail)},
          {"FocusToSearch", Ask(&IMainFormHotkeyAction::FocusToSearch)},
          {"CloseWindow", ForWindow([](INativeWindow& window) { window.Close(0); })},
      } {}

CHotKeyFuncUtils::callback_ptr CHotKeyFuncUtils::Get(const std::string& name) const {
    const auto found = m_callbacks.find(name);
    return found == m_callbacks.end() ? callback_ptr() : found->second;
}

} // namespace Varnu::HotKeyNS
