#pragma once

#include "Postwerk/calendar/sync/MeetingAttendees.h"

namespace Varnu::PluginNS {

// Turns one iCalendar text into a meeting's rows, as far as its speaker's word counts. Write loop.
//
// Of two words on a meeting this one wins:
// 1. That of whoever stands higher (MeetingSpeaker.h), whatever its age. But whoever has invited in the
//    organizer's name before the organizer wrote counts as much from then on, unless it was a guest from
//    elsewhere, who has only passed the invitation on. Of two who both speak in the organizer's name, or in
//    nobody's, that of whoever first invited, where what lies in the trash gives way to all else; what the
//    other says stands in that sender's own mails alone, and so does what anybody says after the organizer,
//    unless that is the person. An attendee's says nothing but the answer, and one in Junk is only good for a
//    meeting that nothing else tells of. One in the trash puts nothing into the calendar.
// 2. Of the same speaker's, that with the higher number, where the organizer's program counts, and then the
//    later one. What the person saves here is always the latest.
// 3. A word on the whole series replaces what only single dates have told of it. Each date that it doesn't
//    name stays as the latest word on that date has it, but not as somebody has told it who stands lower.
// MeetingAttendees.h has the same for answers.
class CMeetingIntake {
public:
    CMeetingIntake(EMailNS::CCalendarDatabaseManager& calendar, const std::string& ownAddress,
                   calendar_source_t source);

    // The stored meeting; not valid when the text holds no readable event.
    EMailNS::meeting_ptr_t Store(const std::string& ics);
    // Whose other mails on the meeting are to be read again: before this text, they may have changed nothing.
    std::set<std::string> ListUnheard() const;

private:
    EMailNS::meeting_ptr_t Hear(CMeetingWord& word);
    bool IsFromOthers() const; // whether others can put mail where the stored word's lies
    std::string FindId(const CMeetingWord& word) const;
    bool CameBefore(const EMailNS::CEMailMeetingBean& stored) const;
    EMailNS::CEMailMeetingBean MakeRow(const CMeetingWord& word, const CChangedOccurrences& dates) const;
    std::string FindOrganizer(const CMeetingWord& word) const;
    CMeetingAttendees AttendeesOf(const CMeetingWord& word);

    void Begin(const CMeetingWord& word);
    void BeginAnew(const CMeetingWord& word);
    EMailNS::meeting_ptr_t BeginWithProposal(const CMeetingWord& word);
    void FollowIntoJunk(const CMeetingWord& word);
    void TakeFromTrash();
    void HearAttendee(const CMeetingWord& word);
    EMailNS::meeting_ptr_t KeepProposal(const CMeetingWord& word);
    bool AnswersFormerTime(const CMeetingWord& word) const;
    bool TurnToAnswered(const CMeetingWord& word);
    bool AnswersNewTime(const CMeetingWord& word) const;
    EMailNS::meeting_ptr_t HearOfNewTime(const CMeetingWord& word);
    EMailNS::meeting_ptr_t KeepAnswerToTime(const CMeetingWord& word);
    EMailNS::meeting_ptr_t KeepForMail(EMailNS::CEMailMeetingBean said, const std::string& mark);
    std::partial_ordering Weigh(const CMeetingWord& word) const;
    bool HasOnlyPassedOn(const CMeetingWord& word, const std::string& sender) const;
    bool IsByAnotherUnknown(const CMeetingWord& word) const;
    void FollowFirstInviter(const CMeetingWord& word);
    void HearOrganizer(const CMeetingWord& word);
    bool IsRepeated(const CMeetingWord& word) const;
    void HearApart(const CMeetingWord& word);
    void DropApart(const CMeetingWord& word);
    void HearOfDates(const CMeetingWord& word);
    void HearOfWhole(const CMeetingWord& word);

    bool HasDatesOnly() const { return m_meeting->createtime == EMailNS::kDatesOnly; }
    bool BringsTheirSeries(const CMeetingWord& word) const;
    CChangedOccurrences TakeDatesToldBefore(const CMeetingWord& word);
    bool IsKnownDate(const CMeetingWord& word, const CChangedOccurrences& dates) const;
    bool HasRuleOf(const CMeetingWord& word) const;
    void PlaceDates(const CMeetingWord& word, CChangedOccurrences& dates) const;
    void FollowDates(const CMeetingWord& word);
    void MoveToMail();
    void ChangeDates(const CChangedOccurrences& dates, int time);
    void Replace(const CMeetingWord& word, EMailNS::CEMailMeetingBean said);
    void TakeOver(EMailNS::CEMailMeetingBean said, bool hasSameRule);
    void Cancel(const EMailNS::CEMailMeetingBean& said);

    EMailNS::CCalendarDatabaseManager& m_calendar;
    const std::string m_ownAddress; // in lower case
    const calendar_source_t m_source;
    CMeetingSpeakers m_speakers{m_ownAddress, m_source};
    std::string m_id;
    EMailNS::meeting_ptr_t m_meeting;
    int m_since = 0;             // as the row's "invitersince"
    bool m_isOverruled = false;  // by the word of somebody who counts more than who has told of it before
    bool m_isEarlier = false;    // that is so because their first mail came earlier
    std::string m_formerInviter; // who then gives way
    bool m_isHeardAnew = false;
    bool m_staysApart = false; // it is told by its sender's mails, and not by the calendar
};

} // namespace Varnu::PluginNS
