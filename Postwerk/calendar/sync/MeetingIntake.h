#pragma once

#include "Postwerk/calendar/store/CalendarDatabaseManager.h"
#include "Postwerk/calendar/store/SeriesChanges.h"
#include "Postwerk/calendar/sync/MeetingSpeaker.h"

#include <map>

namespace Varnu::ICNS {
class CCalCalendar;
class CCalEvent;
class CCalUserInfo;
} // namespace Varnu::ICNS

namespace Varnu::PluginNS {

// Names this program in the iCalendar texts that it writes.
constexpr char kOwnProduct[] = "-//Calverind//Zorvan";

// Turns one iCalendar text (an invitation, an update, an answer, a cancellation or an appointment) into a
// meeting's rows, as far as its speaker's word counts. Write loop.
class CMeetingIntake {
public:
    CMeetingIntake(EMailNS::CCalendarDatabaseManager& calendar, const std::string& ownAddress,
                   calendar_source_t source);

    // The stored meeting; not valid when the text holds no readable event.
    EMailNS::meeting_ptr_t Store(const std::string& ics);

private:
    EMailNS::meeting_ptr_t StoreProposal(const ICNS::CCalEvent& event);
    std::string FindId(const ICNS::CCalEvent& event) const;
    void FollowIntoJunk(const ICNS::CCalEvent& event);
    bool IsKnownDay(const ICNS::CCalEvent& event, const CChangedOccurrences& occurrences) const;
    bool SpeaksFor(const std::string& attendee) const;
    bool FindOccurrences(const ICNS::CCalCalendar& calendar, const ICNS::CCalEvent& main,
                         CChangedOccurrences& occurrences) const;
    bool IsCancelled(const ICNS::CCalEvent& event) const;
    bool TakesOffSome(const ICNS::CCalEvent& event);
    void ChangeOccurrences(const CChangedOccurrences& occurrences);
    bool HasRule(const ICNS::CCalEvent& event) const; // the stored rule is the event's
    bool HasSameTimes(const EMailNS::CEMailMeetingBean& offered) const;
    void KeepReminder(EMailNS::CEMailMeetingBean& offered) const;
    std::string FindOrganizer(const ICNS::CCalEvent& event) const;
    EMailNS::CEMailMeetingBean MakeMeeting(const ICNS::CCalEvent& event) const;
    bool StoreMeeting(EMailNS::CEMailMeetingBean offered);
    void StoreRule(const ICNS::CCalEvent& event);
    void ForgetAnswersToldBefore();
    void StoreAttendees(const ICNS::CCalEvent& event, bool isChanged);
    int GetAnswersTime() const;
    void StoreAttendee(const std::string& address, const ICNS::CCalUserInfo& attendee);
    EMailNS::CEMailMeetingResponseBean MakeMember(const std::string& address) const;

    EMailNS::CCalendarDatabaseManager& m_calendar;
    const std::string m_ownAddress; // in lower case
    const calendar_source_t m_source;
    const CMeetingSpeakers m_speakers{m_ownAddress, m_source};
    std::string m_method;
    bool m_isOccurrence = false;  // it is said of a single day of a series
    bool m_isWrittenHere = false; // by the person, in this program
    int m_time = 0;               // that the information is from
    std::string m_id;
    EMailNS::meeting_ptr_t m_meeting;
    std::partial_ordering m_weight = std::partial_ordering::greater;  // against what is stored
    std::map<std::string, EMailNS::meeting_response_ptr_t> m_members; // by address, in lower case
};

} // namespace Varnu::PluginNS
