// The calendar's changes, which take their turns with the mail's.
#include "Postwerk/email/sync/writer/EMailSyncToDbLoopActionImpl.h"

#include "Postwerk/calendar/sync/CalendarChanges.h"
#include "Postwerk/email/sync/writer/Outcome.h"

namespace Varnu::PluginNS {

using namespace EMailNS;
using Writer = EMailSyncToDbLoopActionImpl;
using Calendar = CCalendarDatabaseManager;

// Capturing by value copies the whole bean into the task, so the caller may change or drop his own
// as soon as this returns. The other calendar operations pass on their arguments in the same way.
void Writer::ASyncCreateMeetingBean(const CEMailMeetingBean& meeting) {
    __PostToCalendar([=](Calendar& calendar) { calendar.CreateMeetingBean(meeting); });
}

void Writer::ASynCreateMeetingMember(const CEMailMeetingResponseBean& member) {
    __PostToCalendar([=](Calendar& calendar) { calendar.CreateMeetingMemberBean(member); });
}

// All the meetings get their reminder in one task. The false at the end is what sets this apart
// from snoozing, which passes true for its single meeting.
void Writer::ASyncUpdateMeetingTime(const std::set<std::string>& meetingIds, int alertTime, result_t done) {
    __PostToCalendar(
        [=](Calendar& calendar) { CalendarChanges::SetReminder(calendar, meetingIds, alertTime, false); },
        std::move(done));
}

void Writer::ASyncSnoozeMeeting(const std::string& meetingId, int alertTime) {
    __PostToCalendar(
        [=](Calendar& calendar) { CalendarChanges::SetReminder(calendar, {meetingId}, alertTime, true); });
}

void Writer::ASyncUpdateMeetingFlag(const std::string& meetingId, meeting_flag_t flag) {
    __PostToCalendar([=](Calendar& calendar) { CalendarChanges::SetFlag(calendar, meetingId, flag); });
}

void Writer::ASyncUpdateMeetingMethod(const std::string& meetingId, const std::string& method) {
    __PostToCalendar([=](Calendar& calendar) { CalendarChanges::SetMethod(calendar, meetingId, method); });
}

// Meeting and address together say whose answer is meant. ASyncUpdateMeetingResponseSync takes the
// same pair to change the state of that answer.
void Writer::ASyncUpdateMeetingResponse(const std::string& meetingId, const std::string& address,
                                        ical_response_type_t response) {
    __PostToCalendar(
        [=](Calendar& calendar) { CalendarChanges::SetAnswer(calendar, meetingId, address, response); });
}

void Writer::ASyncUpdateMeetingResponseSync(const std::string& meetingId, const std::string& address,
                                            response_syncflag_t flag) {
    __PostToCalendar(
        [=](Calendar& calendar) { CalendarChanges::SetAnswerState(calendar, meetingId, address, flag); });
}

// The 0 stands where a mail's id would be, since no mail brought this appointment. HandleCalendar
// gives back the meeting's id, and an empty one is told as false. If it throws, or the task is
// dropped, the outcome tells false when its last holder lets go of it.
void Writer::ASyncSaveAppointment(const std::string& ics, const CalendarContext& context, result_t done) {
    __SafePostEx(kUrgent, [=, outcome = COutcome::For(std::move(done))](write_task_t& task) {
        outcome->Tell(!task.HandleCalendar(ics, 0, context).empty());
    });
}

void Writer::ASyncDeleteAppointment(const std::string& meetingId) {
    __PostToCalendar([=](Calendar& calendar) { CalendarChanges::DeleteAppointment(calendar, meetingId); });
}

} // namespace Varnu::PluginNS
