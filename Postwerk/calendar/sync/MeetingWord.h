#pragma once

#include "Postwerk/calendar/store/SeriesChanges.h"
#include "Postwerk/calendar/sync/MeetingSpeaker.h"
#include "VCalendarLib/VCalendarInfo.h"

#include <functional>
#include <set>

namespace Varnu::PluginNS {

// Names this program in the iCalendar texts that it writes.
constexpr char kOwnProduct[] = "-//Calverind//Zorvan";

enum class word_kind_t {
    Invitation, // or an update; also what is published, a ticket, and the person's own appointment
    Cancellation,
    Answer,
    Proposal, // of other times, by an attendee
    Other,    // it changes no meeting that is known, but may name attendees
};

// What one iCalendar text says of a meeting: of all of it, or only of single dates of a series.
class CMeetingWord {
public:
    // Nothing when the text holds no readable event.
    static std::optional<CMeetingWord> Read(const std::string& ics, const calendar_source_t& source);

    // The series, where the text has it, or else its first date.
    const ICNS::CCalEvent& GetEvent() const { return *m_event; }
    const std::string& GetMethod() const { return m_method; }
    word_kind_t GetKind() const;
    int GetTime() const { return m_time; } // that the information is from
    bool IsAnswer() const { return PluginNS::IsAnswer(m_method); }
    bool IsOfDates() const { return !m_event->GetRecurrenceId().empty(); }
    bool IsCancellation() const { return IsCancelled(*m_event); }
    bool Declines() const;                                 // an answer of one attendee
    bool IsWrittenHere() const { return m_isWrittenHere; } // by the person, in this program
    std::string GetOrganizer() const;                      // as the text names them; may be empty
    std::string GetRule() const;                           // as written
    int GetSequence() const;                               // -1: its program doesn't count changes
    std::set<std::string> ListAttendees() const;           // their addresses
    // The beginning of an endless text, unless the person has written it. Each reminder and each look at the
    // calendar reads those of all meetings.
    std::string Shorten(const std::string& text) const;
    // The meetings that the calendar doesn't take: it has one for each file.
    int CountOthers() const;
    // Another program of the person's cancels a meeting for those alone whom the person takes off it.
    bool MayGoOnForOthers() const;

    // Some organizers name a date by the midnight before it. `startAfter` knows when the series has it.
    void PlaceDates(const std::function<std::optional<int>(int midnight)>& startAfter);
    // Notes the dates that it moves or cancels, as the speaker's word, or that the person answers to alone.
    // False when that is nothing new.
    bool TellDates(CChangedOccurrences& dates, const std::string& speaker) const;

    std::vector<boost::shared_ptr<ICNS::CCalEvent>> ListDates() const;

private:
    CMeetingWord(const boost::shared_ptr<ICNS::CCalCalendar>& calendar, const calendar_source_t& source);
    void AddGuests(const std::set<std::string>& guests);
    bool IsCancelled(const ICNS::CCalEvent& event) const;
    boost::posix_time::ptime FindStartAfter(const boost::posix_time::ptime& midnight) const;
    bool AnswerDates(CChangedOccurrences& dates) const;

    boost::shared_ptr<ICNS::CCalCalendar> m_calendar;
    boost::shared_ptr<ICNS::CCalEvent> m_event;
    std::string m_method;
    bool m_isOwn = false; // said by the person
    bool m_isWrittenHere = false;
    int m_time = 0;
    int m_mailId = 0;
};

// Whether a mail to it goes to one mailbox, and to the one that is read there: of the organizer
// "kim@example.org,ann@example.org", a card may have room for the end alone.
bool NamesOneMailbox(const std::string& address);
// In lower case, as the senders of mail are compared and shown. Empty when it names nobody.
std::string AddressOf(const ICNS::CCalUserInfo& person);

} // namespace Varnu::PluginNS
