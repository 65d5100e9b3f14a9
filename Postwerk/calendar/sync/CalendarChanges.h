#pragma once

#include "Postwerk/calendar/store/CalendarDatabaseManager.h"

#include <set>

// What the person does to an account's calendar. A meeting that isn't stored stays out of it; addresses match
// in any case. Write loop, within a transaction.
namespace Varnu::PluginNS::CalendarChanges {

using calendar_t = EMailNS::CCalendarDatabaseManager;

// Reminds at that time, though it was shown already; 0: not any more. A snoozed time is the person's own
// choice, which a journey doesn't move.
void SetReminder(calendar_t& calendar, const std::set<std::string>& meetingIds, int time, bool isSnoozed);
// To "reminded" only from "normal", and never back.
void SetFlag(calendar_t& calendar, const std::string& meetingId, EMailNS::meeting_flag_t flag);
// Takes off what that mail has invited to, unless the person has said yes or maybe, or has invited
// themselves.
void PutInJunk(calendar_t& calendar, const std::string& meetingId, int mailId, const std::string& ownAddress);
// Takes off what nobody has known before its mail was thrown away, unless the person has said yes or maybe.
void PutInTrash(calendar_t& calendar, const std::string& meetingId, const std::string& ownAddress);
void TakeFromBin(calendar_t& calendar, const std::string& meetingId); // from Junk or the trash
void SetMethod(calendar_t& calendar, const std::string& meetingId, const std::string& method);
// Of the account itself.
void SetAnswer(calendar_t& calendar, const std::string& meetingId, const std::string& address,
               ical_response_type_t answer);
void SetAnswerState(calendar_t& calendar, const std::string& meetingId, const std::string& address,
                    EMailNS::response_syncflag_t state);
bool IsYes(const std::string& answer); // or "maybe"
// A meeting is off for who has declined it.
void FollowAnswer(EMailNS::meeting_ptr_t& meeting, const std::string& answer);
// The row of that id, which is no meeting and never shown, but can keep attendees.
EMailNS::meeting_ptr_t GetUnseen(calendar_t& calendar, const std::string& id);
void DeleteAppointment(calendar_t& calendar, const std::string& meetingId);

} // namespace Varnu::PluginNS::CalendarChanges
