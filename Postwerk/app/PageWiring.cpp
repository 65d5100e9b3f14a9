#include "Postwerk/app/Wiring.h"

#include "Postwerk/addrbook/ui/ABModuleMain.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/page/EMailMeetingRender.h"
#include "Postwerk/calendar/ui/ConflictMeetingForm.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/page/PageActions.h"
#include "Postwerk/email/ui/correspondent/DialogaManager.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/email/ui/reading/EMailDisplayForm.h"

namespace Varnu {

using namespace PluginNS;

template <void (CMeetingManager::*Operation)(const std::string&)>
static void ForMeeting(const boost::shared_ptr<CEMailContext>& context, const std::string& id) {
    if (const auto meetings = CMeetingManager::Of(context))
        (*meetings.*Operation)(id);
}

static void InstallMeetingActions(UI::page_actions_t& actions) {
    actions.meetingCard = [](const auto& context, int mailId, const std::string& id) {
        json11::Json::object card;
        CEMailMeetingRender(context, mailId, id).GetJson(card);
        return card.empty() ? std::nullopt : std::optional<json11::Json>(std::move(card));
    };
    actions.meetingHtml = [](const auto& context, int mailId, const std::string& id) -> std::string {
        return CEMailMeetingRender(context, mailId, id).GetHtml();
    };
    actions.replyMeeting = [](const auto& context, const std::string& id, int answer) {
        if (const auto meetings = CMeetingManager::Of(context))
            meetings->ReplyMeeting(id, ical_response_type_t(answer));
    };
    actions.updateMeeting = ForMeeting<&CMeetingManager::UpdateMeeting>;
    actions.cancelMeeting = ForMeeting<&CMeetingManager::CancelMeeting>;
    actions.deleteCancelledMeeting = ForMeeting<&CMeetingManager::DeleteCancelledMeeting>;
    actions.updateAppointment = ForMeeting<&CMeetingManager::UpdateAppointment>;
    actions.removeAppointment = ForMeeting<&CMeetingManager::RemoveAppointment>;
    actions.showConflicts = [](const auto& context, const std::string& id) {
        UI::IConflictMeetingFormAction::ShowForm(context, id);
    };
}

void InstallPageActions() {
    auto& actions = UI::CPageActions::Table();
    InstallMeetingActions(actions);
    actions.popupForEMail = CEMailMenuUtils::PopupForEMail;
    actions.popupForAddress = CEMailMenuUtils::PopupForEMailAddress;
    actions.popupForAttachments = CEMailMenuUtils::PopupForEMailAttchment;
    actions.popupForEventAttachments = CEMailMenuUtils::PopupForEventAttachment;
    actions.contactAddresses = [](const auto& context) {
        const auto all =
            IABModuleMain::GetOrCreateABModule()->GetABModuleDataPart()->GetAddressExtInfoSet(context);
        return std::set(all.begin(), all.end());
    };
    actions.displayGroup = DisplayEMailInFormEx;
    actions.displaySingleEMail = DisplaySingleEMailInForm;
    actions.closeGroupForm = ClosePopedForm;
    actions.closeSingleEMailForm = ClosePopedSingleEmailForm;
    actions.popupSingleChat = [](const auto& context, int addressId) {
        if (const auto services = context->AppRes())
            services->DialogaManager()->popupSingleChat(addressId);
    };
}

} // namespace Varnu
