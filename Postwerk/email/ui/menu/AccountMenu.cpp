/*
 * Loads a menu from a file, lets callers remove items that don't apply, and hands the chosen
 * command to a handler along with the account's services.
 */
#include "Postwerk/email/ui/menu/AccountMenu.h"

#include "DllUIWrapper/controls/menu/MenuCallback.h"

namespace Varnu::PluginNS {

CAccountMenu::CAccountMenu(const boost::shared_ptr<CEMailContext>& context, const std::string& file)
    : m_context(context) {
    LoadMenu(file);
}

void CAccountMenu::KeepOnlyIf(bool kept, int commandId) {
    if (!kept)
        RemoveMenuItem(commandId);
}

void CAccountMenu::Popup(const handler_t& handler, const boost::function<void()>& closed) {
    SetEventCallback(new UI::CMenuClosed(closed));
    // Holds the context itself, so the command doesn't depend on this menu object still being
    // there.
    SetCallback(new UI::CMenuFunction([context = m_context, handler](int commandId) {
        if (const auto services = context->AppRes())
            handler(*services, commandId);
    }));
    PopupAtClick();
}

} // namespace Varnu::PluginNS
