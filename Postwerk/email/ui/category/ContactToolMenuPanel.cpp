/*
 * Opens the contact menu for an account and carries out the chosen command: filtering the senders
 * or opening the window for a new category.
 */
#include "Postwerk/email/ui/category/ContactToolMenuPanel.h"

#include "Postwerk/email/model/address/SmartFilterUtils.h"
#include "Postwerk/email/ui/category/ContactCategoryForm.h"
#include "Postwerk/email/ui/menu/AccountMenu.h"

namespace Varnu::PluginNS {

void CContactToolMenuPanel::DoMenuPopup(const boost::shared_ptr<CEMailContext>& context) {
    enum command_t { kSort = 1, kNewCategory }; // as in the menu's file
    if (!context)
        return;
    // The callback holds its own copy of context, independent of the caller's reference.
    CAccountMenu(context, "menu/contact_menu_tool.xml").Popup([context](CApplicationResource&, int command) {
        if (command == kSort)
            CSmartFilterUtils::DoFilter(context);
        else if (command == kNewCategory)
            IContactCategryFormAction::Popup(context, 0);
    });
}

} // namespace Varnu::PluginNS
