#include "Postwerk/calendar/ui/MeetingManagerImpl.h"

#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/calendar/send/MeetingMail.h"
#include "Postwerk/calendar/ui/EventForm.h"
#include "Postwerk/calendar/ui/compose/EMailCalendarFormat.h"
#include "Postwerk/calendar/ui/compose/EditAppointmentPanel.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/email/ui/editor/EMailEditorAction.h"
#include "Postwerk/helper/Questions.h"

namespace Varnu::PluginNS {

void CMeetingManagerImpl::ReplyMeeting(const std::string& id, ical_response_type_t answer) {
    if (const auto meeting = GetMeeting(id))
        MeetingMail::SendReply(*meeting, answer);
}

void CMeetingManagerImpl::UpdateMeeting(const std::string& id) {
    __UpdateOrCancelMeeting(id, draft_file_meeting_update);
}

// What each guest has got may be a mail of its own, and only the Sent folder tells of all that the person has
// written. Another folder may have been read before it.
bool CMeetingManagerImpl::__AwaitsSentFolder(const CEMailMeetingInfo& meeting) const {
    constexpr int kSoonRead = 60; // in seconds, as all folders are looked at again and again
    const auto services = GetContext()->AppRes();
    const auto invitation = meeting.GetInvitation();
    if (!services || !invitation || meeting.GetInviter() != EMailNS::kSomebody ||
        invitation->GetAddressList().size() > 2) // the person and one guest
        return false;
    const int sentId = services->EMailFolderMapping()->GetFolderId(folder_sent);
    const auto sent = services->EMailFolderManager()->GetFolderByRecordId(sentId);
    if (!sent || (sent->IsAllSynced() && !invitation->HasLinkItemFor(sentId) &&
                  invitation->GetCreateDate() < TimeHelper::Now() - kSoonRead))
        return false;
    services->EMailFolderSyncManager()->SyncSentbox();
    return true;
}

// Nobody needs to be told that it is cancelled. Whole days have begun before anybody comes.
bool CMeetingManagerImpl::__HasBegun(CEMailMeetingInfo& meeting) {
    const int time = meeting.LastsDays() ? meeting.GetEndTime() : meeting.GetStartTime();
    return !meeting.GetRule() && time < TimeHelper::Now();
}

void CMeetingManagerImpl::CancelMeeting(const std::string& id) {
    const auto meeting = GetMeeting(id);
    // It may have been moved by an update that waits to be sent.
    if (!meeting || !__HasBegun(*meeting) ||
        !MeetingMail::ListUnsentChanges(*meeting, draft_file_meeting_update).empty())
        return __UpdateOrCancelMeeting(id, draft_file_meeting_cancel);
    if (const auto services = GetContext()->AppRes())
        services->EMailSyncToDbLoop()->ASyncUpdateMeetingMethod(id, "CANCEL");
    UpdateMeetingFlag(id, EMailNS::meeting_flag_deleted);
}

// Without its record the window would propose a new time, and an update would move the meeting there. Other
// programs write series that a record can't hold: an update would take days from them.
void CMeetingManagerImpl::__UpdateOrCancelMeeting(const std::string& id, draft_file_type_t kind) {
    const auto meeting = GetMeeting(id);
    if (!meeting || !meeting->IsOwn() || IEMailEditorAction::OpenExistsMeetingForm(GetContext(), id, kind))
        return;
    // One that starts from the calendar would undo what waits to be sent.
    if (const auto unsent = MeetingMail::ListUnsentChanges(*meeting, kind); !unsent.empty())
        return IEMailEditorAction::ShowEditorForDraft(GetContext(), unsent.front());
    if (__AwaitsSentFolder(*meeting))
        return Inform(
            "The Sent folder, which tells to whom this invitation has gone, is still being read. Try "
            "again in a moment.");
    std::string record;
    const bool isWhole = IEMailCalendarFormat::ConvertMeeting2Json(GetContext(), id, record) &&
                         IEMailCalendarFormat::KeepsSeries(*meeting, record);
    if (!isWhole && kind == draft_file_meeting_update)
        return Inform("This series recurs in a way that can't be edited here. Change it in the program in "
                      "which it was made.");
    IEMailEditorAction::ShowEditorForCalendarDraft(GetContext(),
                                                   MeetingMail::DraftChange(*meeting, kind, record));
}

void CMeetingManagerImpl::UpdateAppointment(const std::string& id) {
    const auto meeting = GetMeeting(id);
    draft_ptr draft;
    if (IEMailEditorAction::OpenExistsMeetingForm(GetContext(), id, draft_file_invitation))
        return;
    if (meeting && meeting->IsAppointment() &&
        IAppointmentUtils::ConvertAppointment2Draft(GetContext(), meeting, draft))
        IEMailEditorAction::ShowEditorForAppointment(GetContext(), meeting->GetLinkEmailId(), draft);
}

void CMeetingManagerImpl::AskAndDelete(const std::string& id) {
    const auto meeting = GetMeeting(id);
    if (!meeting)
        return;
    const bool isSeries = meeting->GetRule() != nullptr;
    // Whom a stranger has named as guests have never heard of it.
    const bool isOwn = meeting->IsOwn() && !meeting->MayBeForged();
    const bool isAnnounced = !meeting->IsAppointment() && isOwn && !__HasBegun(*meeting);
    const char* question = isSeries ? "Delete %1% with all its occurrences?" : "Delete %1%?";
    if (isAnnounced)
        question = isSeries ? "Cancel %1% with all its occurrences?" : "Cancel %1%?";
    else if (meeting->MayBeForged()) // or come from another program of the person's
        question = isSeries ? "Delete %1% with all its occurrences? No guest will be told."
                            : "Delete %1%? No guest will be told.";
    else if (!meeting->IsAppointment() && !isOwn)
        question = isSeries ? "Delete %1% with all its occurrences? The organizer will not be told."
                            : "Delete %1%? The organizer will not be told.";
    const auto self = Of(GetContext()); // over the question
    if (!Confirm(MeetingTexts::Text(question, MeetingTexts::Subject(*meeting))))
        return;
    if (meeting->IsAppointment())
        RemoveAppointment(id);
    else if (isOwn)
        CancelMeeting(id);
    else
        DeleteMeeting(id);
}

void CMeetingManagerImpl::UpdateIfExists(const ids_t& ids) {
    CMeetingManager::UpdateIfExists(ids);
    for (const std::string& id : ids)
        UI::NotifyEventChange(GetContext(), id);
}

void CMeetingManagerImpl::UpdateMembersIfExists(const ids_t& ids) {
    CMeetingManager::UpdateMembersIfExists(ids);
    for (const std::string& id : ids)
        UI::NotifyEventChange(GetContext(), id);
}

void CMeetingManagerImpl::RemoveFromCache(const ids_t& ids) {
    CMeetingManager::RemoveFromCache(ids);
    for (const std::string& id : ids)
        UI::CloseEventForm(GetContext(), id);
}

} // namespace Varnu::PluginNS
