#include "Postwerk/app/Wiring.h"

#include "Postwerk/email/page/PageActions.h"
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
    actions.displayGroup = DisplayEMailInFormEx;
    actions.displaySingleEMail = DisplaySingleEMailInForm;
    actions.closeGroupForm = ClosePopedForm;
    actions.closeSingleEMailForm = ClosePopedSingleEmailForm;
}

} // namespace Varnu
