/*
 * Makes single changes to the stored meetings and their attendees. Most go through ChangeMeeting
 * or ChangeAttendee, which look up the rows, let a function alter them and write them back; where
 * no row is found, nothing happens. SetAnswer touches both: first the attendee, then the single
 * dates, and at last the meeting's flag by way of FollowAnswer. An earlier "yes" keeps a meeting
 * from being moved to junk or trash.
 */
#include "Postwerk/calendar/sync/CalendarChanges.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "Postwerk/calendar/model/EMailMeetingResponseInfo.h"
#include "Postwerk/calendar/store/SeriesChanges.h"
#include "Postwerk/calendar/sync/MeetingSpeaker.h"

#include <algorithm>
#include <array>
#include <limits>

namespace Varnu::PluginNS::CalendarChanges {

using namespace EMailNS;

namespace {

std::string StatusText(ical_response_type_t answer) {
    // The texts stand in the order of the enum's values, which serve as the index. A value outside
    // gives an empty text.
    static constexpr std::array texts{"ACCEPTED", "TENTATIVE", "DECLINED", "NEEDS-ACTION"};
    return answer >= 0 && answer < std::ssize(texts) ? texts[answer] : "";
}

// The change says whether there is something to write.
template <class Change>
void ChangeMeeting(calendar_t& calendar, const std::string& meetingId, const Change& change) {
    // A function that alters the bean has to return true, or else the change is never written.
    if (meeting_ptr_t meeting = calendar.QueryMeetingBean(meetingId);
        meeting.IsValid() && change(*meeting.GetBean()))
        meeting.Update();
}

template <class Change>
void ChangeAttendee(calendar_t& calendar, const std::string& meetingId, const std::string& address,
                    const Change& change) {
    for (auto& member : calendar.GetMeetingMembers(meetingId)) {
        if (AsciiText::Lower(member->email) == AsciiText::Lower(address)) {
            change(*member.GetBean());
            member.Update();
        }
    }
}

// The own address has to come in lower case, as only the member's is converted here.
bool HasSaidYes(calendar_t& calendar, const std::string& meetingId, const std::string& ownAddress) {
    return std::ranges::any_of(calendar.GetMeetingMembers(meetingId), [&](const auto& member) {
        return AsciiText::Lower(member->email) == ownAddress && IsYes(member->response);
    });
}

} // namespace

void SetReminder(calendar_t& calendar, const std::set<std::string>& meetingIds, int time, bool isSnoozed) {
    for (const std::string& meetingId : meetingIds)
        ChangeMeeting(calendar, meetingId, [&](CEMailMeetingBean& meeting) {
            // The same time again changes nothing, not even whether it counts as snoozed.
            if (std::exchange(meeting.alerttime, time) == time)
                return false;
            meeting.snoozed = isSnoozed;
            // With a new time, a reminder that was already shown is due again.
            if (meeting.flag == meeting_flag_reminded)
                meeting.flag = meeting_flag_normal;
            return true;
        });
}

void SetFlag(calendar_t& calendar, const std::string& meetingId, meeting_flag_t flag) {
    ChangeMeeting(calendar, meetingId, [&](CEMailMeetingBean& meeting) {
        // Only a normal meeting can become a reminded one; otherwise a reminder would bring a
        // deleted meeting back. Any other flag is refused.
        const bool isAllowed = flag == meeting_flag_deleted ||
                               (flag == meeting_flag_reminded && meeting.flag == meeting_flag_normal);
        return isAllowed && std::exchange(meeting.flag, flag) != flag;
    });
}

void PutInJunk(calendar_t& calendar, const std::string& meetingId, int mailId,
               const std::string& ownAddress) {
    const std::string own = AsciiText::Lower(ownAddress);
    if (HasSaidYes(calendar, meetingId, own))
        return;
    ChangeMeeting(calendar, meetingId, [&](CEMailMeetingBean& meeting) {
        // Anybody can answer an invitation that the person has never sent, or invite in the person's name.
        const bool isPersons =
            meeting.organizer == own && meeting.inviter != kSomebody && !IsAnswer(meeting.meetingmethod);
        // Only the mail that the row was last taken from can pull the meeting into junk, and not
        // one that the person has organized themselves.
        if (IsOff(meeting.flag) || meeting.emailrecordid != mailId || isPersons)
            return false;
        meeting.flag = meeting_flag_junk;
        return true;
    });
}

void PutInTrash(calendar_t& calendar, const std::string& meetingId, const std::string& ownAddress) {
    if (HasSaidYes(calendar, meetingId, AsciiText::Lower(ownAddress)))
        return;
    ChangeMeeting(calendar, meetingId, [](CEMailMeetingBean& meeting) {
        // A meeting that is off already keeps its flag. A deleted one would otherwise come back
        // through TakeFromBin, which revives what is marked as trash.
        return !IsOff(meeting.flag) && std::exchange(meeting.flag, meeting_flag_trash) != meeting_flag_trash;
    });
}

void TakeFromBin(calendar_t& calendar, const std::string& meetingId) {
    ChangeMeeting(calendar, meetingId, [](CEMailMeetingBean& meeting) {
        // Clears the sign bit, which marks mail from the trash: -2147483548 becomes 100, and a
        // positive time stays as it is.
        const int since = meeting.invitersince & std::numeric_limits<int>::max(); // as of any other mail
        const bool wasInTrash = std::exchange(meeting.invitersince, since) != since;
        if (meeting.flag != meeting_flag_junk && meeting.flag != meeting_flag_trash)
            return wasInTrash;
        // A cancelled meeting leaves the bin as deleted, so that it doesn't reappear in the
        // calendar.
        meeting.flag = meeting.meetingmethod == "CANCEL" ? meeting_flag_deleted : meeting_flag_normal;
        return true;
    });
}

void SetMethod(calendar_t& calendar, const std::string& meetingId, const std::string& method) {
    ChangeMeeting(calendar, meetingId, [&](CEMailMeetingBean& meeting) {
        meeting.meetingmethod = method;
        return true;
    });
}

void SetAnswer(calendar_t& calendar, const std::string& meetingId, const std::string& address,
               ical_response_type_t answer) {
    bool wasDeclined = false;
    ChangeAttendee(calendar, meetingId, address, [&](CEMailMeetingResponseBean& member) {
        // Has to be noted before the next line overwrites the old response.
        wasDeclined = member.response == StatusText(ical_response_declined);
        member.response = StatusText(answer);
        member.syncflag = response_sync_recorded;
    });
    // Goes on only where a refusal is taken back, since that has to bring the meeting back too.
    if (answer == ical_response_needs_action && !wasDeclined) // a "yes" that is taken back
        return;
    meeting_ptr_t meeting = calendar.QueryMeetingBean(meetingId);
    if (!meeting.IsValid())
        return;
    CChangedOccurrences dates(meeting->occurrences);
    const bool isDeclined = answer == ical_response_declined;
    // Such a meeting consists of its told dates alone, so a refusal is noted for each of them. Any
    // other answer is spread over them only if none stands; otherwise the dates refused one by one
    // stay refused.
    if (meeting->createtime == kDatesOnly && (isDeclined || dates.CountStanding() == 0)) {
        dates.AnswerAll(isDeclined);
        meeting->occurrences = dates.GetText();
        meeting.Update();
    }
    FollowAnswer(meeting, StatusText(answer)); // the mail that tells it may have to wait
}

bool IsYes(const std::string& answer) {
    const auto type = CEMailMeetingResponseInfo::TypeOf(answer);
    return type == ical_response_accepted || type == ical_response_tentative;
}

void FollowAnswer(meeting_ptr_t& meeting, const std::string& answer) {
    const bool isDeclined = answer == "DECLINED";
    // A refusal turns even junk or trash into deleted. Other answers revive what is off, but leave
    // a reminded meeting as it is, so its reminder doesn't become due again.
    const bool isFollowed = isDeclined ? meeting->flag == meeting_flag_deleted : !IsOff(meeting->flag);
    if (meeting->meetingmethod == "CANCEL" || isFollowed)
        return;
    meeting->flag = isDeclined ? meeting_flag_deleted : meeting_flag_normal;
    meeting.Update();
}

void SetAnswerState(calendar_t& calendar, const std::string& meetingId, const std::string& address,
                    response_syncflag_t state) {
    ChangeAttendee(calendar, meetingId, address, [&](auto& member) { member.syncflag = state; });
}

meeting_ptr_t GetUnseen(calendar_t& calendar, const std::string& id) {
    CEMailMeetingBean unseen;
    unseen.SetContext(calendar.GetContext());
    unseen.meetingid = id;
    unseen.meetingmethod = "CANCEL"; // so that no answer puts it into the calendar
    unseen.flag = meeting_flag_deleted;
    // A row that exists is returned untouched; the prepared one is stored only where there is
    // none.
    const meeting_ptr_t known = calendar.QueryMeetingBean(id);
    return known.IsValid() ? known : calendar.CreateMeetingBean(unseen);
}

// Removes the row itself, and by its cascade the answers and rules, where SetFlag would only mark
// it. Invitations are left alone.
void DeleteAppointment(calendar_t& calendar, const std::string& meetingId) {
    if (meeting_ptr_t meeting = calendar.QueryMeetingBean(meetingId);
        meeting.IsValid() && meeting->type == meeting_type_appointment)
        meeting.Delete();
}

} // namespace Varnu::PluginNS::CalendarChanges
