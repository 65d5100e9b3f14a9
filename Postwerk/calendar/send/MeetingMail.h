#pragma once

#include "Postwerk/calendar/model/EMailMeetingInfo.h"
#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"
#include "VCalendarLib/CalNode.h"

// The mails about a stored meeting, and what all mails with a meeting have in common. UI thread.
namespace Varnu::PluginNS::MeetingMail {

CCalNode NewCalendar(const std::string& method);

// The attachment in which a meeting travels with a draft: `record` is its JSON for the compose window, `text`
// its iCalendar text.
boost::shared_ptr<CDraftAttachmentInfo> NewPart(const std::string& meetingId, int fileType,
                                                const std::string& record, const std::string& text = {});

// The invitation's text for one of those who are not to know of one another.
std::string TextFor(const std::string& address, const std::string& text);

// Records the account's answer and sends it to the organizer, if there is one. Nothing for an own meeting.
void SendReply(CEMailMeetingInfo& meeting, ical_response_type_t answer);

// The draft of an update or a cancellation, with the attendees, the text and the files of the invitation.
draft_ptr DraftChange(CEMailMeetingInfo& meeting, draft_file_type_t kind, const std::string& record);

// The person's own that are still to go, newest first. The calendar doesn't know of them yet.
std::vector<draft_ptr> ListUnsentChanges(const CEMailMeetingInfo& meeting, draft_file_type_t kind);

// Before the meeting is cancelled by this mail: drops the person's updates that have not gone yet. Whom only
// they invite gets neither them nor the cancellation.
void DropUnsentUpdates(CEMailDraftItemInfo& cancellation);

// Cancels the meeting for those attendees whom a sent update no longer invites, as long as the calendar still
// has them.
void TellWhoIsLeftOut(const draft_ptr& update);
bool IsForLeftOut(const CDraftAttachmentInfo& part); // of the mail that tells them

// Of a draft that changes a meeting or an appointment.
std::string NewChangeId();

} // namespace Varnu::PluginNS::MeetingMail
