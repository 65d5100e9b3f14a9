#pragma once

#include "Postwerk/calendar/store/CalendarDatabaseManager.h"
#include "Postwerk/calendar/store/SeriesChanges.h"

#include <functional>
#include <map>
#include <optional>

namespace Varnu::ICNS {
class CCalCalendar;
class CCalEvent;
class CCalUserInfo;
} // namespace Varnu::ICNS

namespace Varnu::PluginNS {

// Names this program in the iCalendar texts that it writes.
constexpr char kOwnProduct[] = "-//Calverind//Zorvan";

// Where an iCalendar text comes from.
struct calendar_source_t {
    int mailId = 0;          // 0: the person's own appointment
    std::optional<int> date; // of that mail
    bool isOwn = true;       // the account itself has written it
    bool isJunk = false;
    EMailNS::CalendarContext context;
    // The address in lower case; nothing when the mail is not stored.
    std::function<std::optional<std::string>(int mailId)> senderOf;
};

// Turns one iCalendar text (an invitation, an update, an answer, a cancellation or an appointment) into a
// meeting's rows. Older information never replaces newer. Write loop.
class CMeetingIntake {
public:
    CMeetingIntake(EMailNS::CCalendarDatabaseManager& calendar, const std::string& ownAddress,
                   calendar_source_t source);

    // The stored meeting; not valid when the text holds no readable event.
    EMailNS::meeting_ptr_t Store(const std::string& ics);

private:
    void FollowIntoJunk(const ICNS::CCalEvent& event);
    std::optional<std::string> FindInviter() const; // who has sent the stored invitation
    bool MayChangeMeeting() const;
    bool IsOrganizersFirstWord() const;
    bool IsOutdated(const EMailNS::CEMailMeetingBean& offered) const;
    bool IsKnownDay(const ICNS::CCalEvent& event, const CChangedOccurrences& occurrences) const;
    bool SpeaksFor(const std::string& attendee) const;
    bool FindOccurrences(const ICNS::CCalCalendar& calendar, const ICNS::CCalEvent& main,
                         CChangedOccurrences& occurrences) const;
    bool IsCancelled(const ICNS::CCalEvent& event) const;
    void ChangeOccurrences(const CChangedOccurrences& occurrences);
    bool HasRule(const ICNS::CCalEvent& event) const; // the stored rule is the event's
    bool HasSameTimes(const EMailNS::CEMailMeetingBean& offered) const;
    void KeepReminder(EMailNS::CEMailMeetingBean& offered) const;
    std::string FindOrganizer(const ICNS::CCalEvent& event) const;
    EMailNS::CEMailMeetingBean MakeMeeting(const ICNS::CCalEvent& event) const;
    bool StoreMeeting(EMailNS::CEMailMeetingBean offered);
    void StoreRule(const ICNS::CCalEvent& event);
    void StoreAttendees(const ICNS::CCalEvent& event, bool isChanged);
    void StoreAttendee(const std::string& address, const ICNS::CCalUserInfo& attendee);
    EMailNS::CEMailMeetingResponseBean MakeMember(const std::string& address) const;

    EMailNS::CCalendarDatabaseManager& m_calendar;
    const std::string m_ownAddress; // in lower case
    const calendar_source_t m_source;
    std::string m_method;
    bool m_isWrittenHere = false; // by the person, in this program
    int m_time = 0;               // that the information is from
    EMailNS::meeting_ptr_t m_meeting;
    std::map<std::string, EMailNS::meeting_response_ptr_t> m_members; // by address, in lower case
};

} // namespace Varnu::PluginNS
