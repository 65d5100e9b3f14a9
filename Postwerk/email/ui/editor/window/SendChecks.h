#pragma once

#include "Postwerk/email/ui/editor/EditorNeighbours.h"

// What may keep a filled draft from being sent. Each check tells or asks the person, and answers whether the
// draft may go on. UI thread.
namespace Varnu::PluginNS::SendChecks {

bool CheckFiles(CEMailDraftItemInfo& draft);
bool CheckRecipientsAndSubject(const draft_ptr& draft);
// `result` is the meeting panel's.
bool AcceptMeeting(int result, bool isAppointment);

} // namespace Varnu::PluginNS::SendChecks
