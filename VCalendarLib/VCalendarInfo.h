#pragma once

#include "VCalendarLib/CalTimeZone.h"
#include "VCalendarLib/LineParser.h"

#include <boost/date_time/posix_time/posix_time_types.hpp>
#include <boost/enable_shared_from_this.hpp>
#include <boost/noncopyable.hpp>
#include <boost/shared_ptr.hpp>
#include <boost/weak_ptr.hpp>

#include <map>
#include <set>
#include <string>
#include <vector>

// What an iCalendar text holds. Times are UTC, and not-a-date-time when the text doesn't give them.
namespace Varnu::ICNS {

class CCalCalendar;

// An organizer or attendee.
class CCalUserInfo {
public:
    void Parse(const CLineParser::Parameters& params, const std::string& value);

    const std::string& GetEMail() const { return m_email; }
    std::string ToString() const { return m_email; }
    std::string GetDisplayName() const { return m_displayName.empty() ? m_email : m_displayName; }
    const std::string& GetState() const { return m_state; } // PARTSTAT in upper case
    bool IsRequired() const { return m_required; }
    bool IsRsvp() const { return m_rsvp; } // an answer is asked for

private:
    std::string m_displayName;
    std::string m_email;
    std::string m_state;
    bool m_rsvp = false;
    bool m_required = true;
};

// A recurrence rule, part by part as written.
class CCalRule {
public:
    void Parse(const std::string& value);

    std::string GetOrginUtil() const { return untilText; }
    void SetUtil(const boost::posix_time::ptime& time) { UNTIL = time; }

    std::string raw;
    std::string FREQ;
    int INTERVAL = 1;
    int COUNT = 0;                                                      // 0: no end
    boost::posix_time::ptime UNTIL{boost::gregorian::date(1970, 1, 1)}; // 1970: no end
    std::string untilText;
    std::string BYSECOND, BYMINUTE, BYHOUR, BYDAY, BYMONTHDAY, BYYEARDAY, BYWEEKNO, BYMONTH, BYSETPOS, WKST;
};

class CCalAlarm {
public:
    void SetProperty(const std::string& line);

    const std::string& GetAction() const { return m_action; }
    int GetTrigger() const { return m_trigger; } // seconds before the event
    const std::string& GetDescription() const { return m_description; }

private:
    std::string m_action;
    int m_trigger = 0;
    std::string m_description;
};

class CCalEvent {
public:
    explicit CCalEvent(const boost::weak_ptr<CCalCalendar>& calendar) : m_calendar(calendar) {}

    void SetProperty(const std::string& line);
    boost::shared_ptr<CCalAlarm> CreateNewAlarm();
    // The event is complete. Throws when it lacks the start that its calendar's method asks for.
    void PopupEvent();

    const std::string& GetUID() const { return m_uid; }
    const std::string& GetTopic() const { return m_topic; }
    const std::string& GetAddress() const { return m_address; }
    const std::string& GetDescription() const { return m_description; }
    const std::string& GetClass() const { return m_class; }
    const std::string& GetStatus() const { return m_status; }
    // It is cancelled for the listed attendees alone.
    bool GoesOn() const { return !m_goesOn.empty(); }
    const std::string& GetPriority() const { return m_priority; }
    const std::string& GetSequence() const { return m_sequence; }
    // The occurrence of a series that the event is about, as written; empty: all.
    const std::string& GetRecurrenceId() const { return m_recurrenceId; }
    boost::posix_time::ptime GetOccurrence() const { return m_occurrence; } // when that would have started
    // Some organizers name it by its day alone, or by the midnight before.
    bool NamesOccurrenceByDay() const {
        return m_recurrenceId.size() == 8 || m_recurrenceId.ends_with("T000000");
    }
    void SetOccurrence(const boost::posix_time::ptime& start) { m_occurrence = start; }
    // The starts of those occurrences of a series that don't take place.
    const std::vector<boost::posix_time::ptime>& GetExceptions() const { return m_exceptions; }
    boost::posix_time::ptime GetStartTime() const { return m_start; }
    boost::posix_time::ptime GetEndTime() const { return m_end; }
    boost::posix_time::ptime GetLastModified() const { return m_lastModified; } // 1970 when it isn't given
    boost::posix_time::ptime GetCreated() const { return m_created; }
    boost::posix_time::ptime GetStamp() const { return m_stamp; }
    // How many days the start's date in UTC lies behind the date that the text gives.
    int GetUtcDayShift() const;
    // When it is the same time as at the start, that many days later, by the clock that the start is given
    // by.
    boost::posix_time::ptime GetStartAfter(int days) const;
    // The same on the day of that clock on which the time lies. For events with a time of day.
    boost::posix_time::ptime GetStartOnDayOf(const boost::posix_time::ptime& time) const;
    bool IsAllDay() const { return m_allDay; }
    const boost::shared_ptr<CCalUserInfo>& GetOrganizer() const { return m_organizer; } // may be null
    const std::vector<boost::shared_ptr<CCalUserInfo>>& GetAttendeeList() const { return m_attendees; }
    const boost::shared_ptr<CCalRule>& GetRule() const { return m_rule; } // may be null
    const std::vector<boost::shared_ptr<CCalAlarm>>& GetALarms() const { return m_alarms; }

private:
    bool SetText(const std::string& name, const std::string& value);
    bool SetTime(const std::string& name, const CLineParser::Parameters& params, const std::string& value);
    void SetRule(const std::string& value);
    // `isPlaced`: what only names a day means the start on that day.
    void AddOccurrences(const CLineParser::Parameters& params, const std::string& values, bool isPlaced,
                        std::vector<boost::posix_time::ptime>& list) const;
    bool IsMidnightOfStart(const CLineParser::Parameters& params, const std::string& value) const;
    void CompleteRule();
    void EndWithDayOfOrganizer();
    void AddFurtherDates();

    std::string m_uid, m_class, m_status, m_topic, m_address, m_description;
    std::string m_priority, m_sequence, m_recurrenceId, m_goesOn;
    boost::posix_time::ptime m_start, m_end, m_created, m_stamp, m_occurrence;
    std::vector<std::pair<CLineParser::Parameters, std::string>> m_exceptionLines;
    std::vector<boost::posix_time::ptime> m_exceptions, m_further;
    boost::posix_time::ptime m_lastModified{boost::gregorian::date(1970, 1, 1)};
    bool m_allDay = false;
    CLineParser::Parameters m_startParams;
    std::string m_startValue;
    int m_duration = 0; // in seconds, for events without an end
    boost::shared_ptr<CCalUserInfo> m_organizer;
    std::vector<boost::shared_ptr<CCalAlarm>> m_alarms;
    std::vector<boost::shared_ptr<CCalUserInfo>> m_attendees;
    boost::shared_ptr<CCalRule> m_rule;
    const boost::weak_ptr<CCalCalendar> m_calendar;
};

class CCalCalendar : boost::noncopyable, public boost::enable_shared_from_this<CCalCalendar> {
public:
    virtual ~CCalCalendar() = default;

    void SetProperty(const std::string& line);
    boost::shared_ptr<CCalEvent> CreateNewEvent();
    void AddEvent(const boost::shared_ptr<CCalEvent>& event) { m_events.push_back(event); }
    void AddTimeZone(const boost::shared_ptr<CCalTimeZone>& timeZone); // when it is complete
    // By a TZID parameter; null when the text doesn't describe that zone.
    boost::shared_ptr<CCalTimeZone> FindTimeZone(const std::string& tzid) const;
    // Those that nobody knows by their name either: to find that out takes long.
    bool IsUnknownZone(const std::string& tzid) const { return m_unknownZones.contains(tzid); }
    void NoteUnknownZone(const std::string& tzid) { m_unknownZones.insert(tzid); }
    // Whether one more date of a list is read. Whoever reads a text keeps all other mail waiting.
    bool TakeDate() { return m_datesLeft-- > 0; }

    const std::vector<boost::shared_ptr<CCalEvent>>& GetEventList() const { return m_events; }
    const std::string& GetMethod() const { return m_method; } // in upper case
    bool IsRequestMethod() const { return m_method == "REQUEST"; }
    const std::string& GetProductId() const { return m_productId; }
    const std::string& GetVersion() const { return m_version; }

private:
    std::vector<boost::shared_ptr<CCalEvent>> m_events;
    std::string m_method;
    std::string m_productId;
    std::string m_version;
    std::map<std::string, boost::shared_ptr<CCalTimeZone>> m_timeZones;
    std::set<std::string> m_unknownZones;
    int m_datesLeft = 20'000; // in all events together
};

} // namespace Varnu::ICNS
