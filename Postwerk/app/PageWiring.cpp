/*
 * Connects the actions that pages can ask for to the menus, windows and address book that carry
 * them out. Installing only fills the table; the lambdas do their work when an action is called,
 * with the account's context as an argument.
 */
#include "Postwerk/app/Wiring.h"

#include "Postwerk/addrbook/ui/ABModuleMain.h"
#include "Postwerk/calendar/ui/ConflictMeetingForm.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/page/PageActions.h"
#include "Postwerk/email/ui/correspondent/DialogaManager.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/email/ui/reading/EMailDisplayForm.h"

namespace Varnu {

using namespace PluginNS;

void InstallPageActions() {
    auto& actions = UI::CPageActions::Table();
    actions.popupForEMail = CEMailMenuUtils::PopupForEMail;
    actions.popupForAddress = CEMailMenuUtils::PopupForEMailAddress;
    actions.popupForAttachments = CEMailMenuUtils::PopupForEMailAttchment;
    actions.popupForEventAttachments = CEMailMenuUtils::PopupForEventAttachment;
    // Copies the addresses into a std::set of its own, so the caller gets them sorted and without
    // duplicates.
    actions.contactAddresses = [](const auto& context) {
        const auto all =
            IABModuleMain::GetOrCreateABModule()->GetABModuleDataPart()->GetAddressExtInfoSet(context);
        return std::set(all.begin(), all.end());
    };
    actions.displayGroup = DisplayEMailInFormEx;
    actions.closeGroupForm = ClosePopedForm;
    actions.closeSingleEMailForm = ClosePopedSingleEmailForm;
    actions.showConflicts = [](const auto& context, const std::string& id) {
        UI::IConflictMeetingFormAction::ShowForm(context, id);
    };
    actions.popupSingleChat = [](const auto& context, int addressId) {
        // An account may have no services at this moment; the request then does nothing.
        if (const auto services = context->AppRes())
            services->DialogaManager()->popupSingleChat(addressId);
    };
}

} // namespace Varnu
