#pragma once

#include "Postwerk/calendar/ui/compose/EMailCalendarFormat.h"

// What may keep a filled draft from being sent. Each check tells or asks the person, and answers whether the
// draft may go on. UI thread.
namespace Varnu::PluginNS::SendChecks {

bool CheckFiles(CEMailDraftItemInfo& draft);
bool HasStoredParts(CEMailDraftItemInfo& draft); // those that are still on the server are asked for
bool CheckRecipientsAndSubject(const draft_ptr& draft);
bool AcceptMissingQuote(CEMailDraftItemInfo& draft);
bool AcceptMissingPicture(CEMailDraftItemInfo& draft);
// Large files that were to travel as links: their uploads that have not ended, and links that lead nowhere.
bool AcceptMissingLinks(CEMailDraftItemInfo& draft);
bool AcceptSecondDelivery(CEMailDraftItemInfo& draft, bool individually); // of what may have arrived before
bool AcceptMeeting(calendar_check_result_t::code_t result, bool isAppointment);
// Of what was changed elsewhere since the draft was written.
bool AcceptReplacement(const CEMailDraftItemInfo& draft, const CDraftAttachmentInfo& meeting, int writtenAt);

} // namespace Varnu::PluginNS::SendChecks
