#include "Postwerk/email/sync/writer/EMailSyncToDbLoopActionImpl.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "Postwerk/calendar/store/CalendarDatabaseManager.h"

namespace Varnu::PluginNS {

using namespace EMailNS;
using Writer = EMailSyncToDbLoopActionImpl;
using Calendar = CCalendarDatabaseManager;

namespace {

std::string StatusText(ical_response_type_t response) {
    static constexpr std::array texts{"ACCEPTED", "TENTATIVE", "DECLINED", "NEEDS-ACTION"};
    return response >= 0 && response < std::ssize(texts) ? texts[response] : "";
}

// The change says whether there is something to write.
template <class Change>
void ChangeMeeting(Calendar& calendar, const std::string& meetingId, const Change& change) {
    if (meeting_ptr_t meeting = calendar.QueryMeetingBean(meetingId);
        meeting.IsValid() && change(*meeting.GetBean()))
        meeting.Update();
}

template <class Change>
void ChangeAttendee(Calendar& calendar, const std::string& meetingId, const std::string& address,
                    const Change& change) {
    for (auto& member : calendar.GetMeetingMembers(meetingId)) {
        if (AsciiText::Lower(member->email) == AsciiText::Lower(address)) {
            change(*member.GetBean());
            member.Update();
        }
    }
}

} // namespace

void Writer::ASyncCreateMeetingBean(const CEMailMeetingBean& meeting) {
    __PostToCalendar([=](Calendar& calendar) { calendar.CreateMeetingBean(meeting); });
}

void Writer::ASynCreateMeetingMember(const CEMailMeetingResponseBean& member) {
    __PostToCalendar([=](Calendar& calendar) { calendar.CreateMeetingMemberBean(member); });
}

void Writer::ASyncUpdateMeetingTime(const std::set<std::string>& meetingIds, int alertTime, result_t done) {
    const auto remind = [=](CEMailMeetingBean& meeting) {
        if (std::exchange(meeting.alerttime, alertTime) == alertTime)
            return false;
        if (meeting.flag == meeting_flag_reminded)
            meeting.flag = meeting_flag_normal;
        return true;
    };
    const auto work = [=](Calendar& calendar) {
        for (const std::string& meetingId : meetingIds)
            ChangeMeeting(calendar, meetingId, remind);
    };
    __PostToCalendar(work, kUrgent, std::move(done));
}

void Writer::ASyncUpdateMeetingFlag(const std::string& meetingId, meeting_flag_t flag) {
    __PostToCalendar([=](Calendar& calendar) {
        ChangeMeeting(calendar, meetingId, [&](CEMailMeetingBean& meeting) {
            const bool isAllowed = flag == meeting_flag_deleted ||
                                   (flag == meeting_flag_reminded && meeting.flag == meeting_flag_normal);
            return isAllowed && std::exchange(meeting.flag, flag) != flag;
        });
    });
}

void Writer::ASyncUpdateMeetingMethod(const std::string& meetingId, const std::string& method) {
    __PostToCalendar([=](Calendar& calendar) {
        ChangeMeeting(calendar, meetingId, [&](CEMailMeetingBean& meeting) {
            meeting.meetingmethod = method;
            return true;
        });
    });
}

void Writer::ASyncUpdateMeetingResponse(const std::string& meetingId, const std::string& address,
                                        ical_response_type_t response) {
    __PostToCalendar([=](Calendar& calendar) {
        ChangeAttendee(calendar, meetingId, address, [&](CEMailMeetingResponseBean& member) {
            member.response = StatusText(response);
            member.syncflag = response_sync_recorded;
        });
    });
}

void Writer::ASyncUpdateMeetingResponseSync(const std::string& meetingId, const std::string& address,
                                            response_syncflag_t flag) {
    __PostToCalendar([=](Calendar& calendar) {
        ChangeAttendee(calendar, meetingId, address, [&](auto& member) { member.syncflag = flag; });
    });
}

void Writer::ASyncSaveAppointment(const std::string& ics, const CalendarContext& context) {
    __SafePostEx(kUrgent, [=](write_task_t& task) { task.HandleCalendar(ics, 0, context); });
}

void Writer::ASyncDeleteAppointment(const std::string& meetingId) {
    const auto work = [=](Calendar& calendar) {
        if (meeting_ptr_t meeting = calendar.QueryMeetingBean(meetingId);
            meeting.IsValid() && meeting->type == meeting_type_appointment)
            meeting.Delete();
    };
    __PostToCalendar(work, kUrgent);
}

} // namespace Varnu::PluginNS
