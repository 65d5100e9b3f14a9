#pragma once

#include "Postwerk/calendar/store/CalendarDatabaseManager.h"
#include "Postwerk/calendar/sync/MeetingWord.h"

#include <map>

namespace Varnu::PluginNS {

// An invitation, as those who answer it name it.
struct invitation_t {
    int sequence;
    int start;
};
// Whether the second one, an update, has moved the meeting. Whole days begin at another time in other zones.
bool WasMoved(const invitation_t& from, const invitation_t& to, bool isAllDay);

// Who is invited to a meeting, and what they have answered, as a word on it says. Of each attendee the latest
// answer counts, and one to all of a series more than one to single dates. Write loop.
class CMeetingAttendees {
public:
    // The meeting's own row follows what the person has answered.
    CMeetingAttendees(EMailNS::CCalendarDatabaseManager& calendar, const std::string& ownAddress,
                      const calendar_source_t& source, const CMeetingWord& word,
                      EMailNS::meeting_ptr_t& meeting);

    // What was answered to another row, before anything else told of the meeting.
    void AddFrom(const std::string& meetingId);
    // `isNewList`: the meeting is now as the word says, so whom it doesn't name is invited no more.
    void Follow(bool isNewList);
    // The word leaves the meeting's times. What the person has answered holds, though many organizers'
    // programs ask for it with each word.
    void KeepOwnAnswer() { m_keepsOwnAnswer = true; }
    // The word comes in another copy of the mail by which the meeting stands.
    void AddMissing();
    // The person has taken those off the list whom the word names. `isOutdated`: there is a newer list, which
    // may invite them again.
    void LeaveOutNamed(bool isOutdated);
    // The person cancels the meeting for those whom the word names. False when that is for everybody.
    bool TakeOffNamed();
    // The word invites others, too, than those for whom the person has cancelled it, which was read before.
    bool GoesOnWithoutSome() const;
    // What an invitation said of whoever has stood lower. What attendees have sent themselves stays.
    void ForgetAnswersOfInvitation();

    // A meeting of which only single dates are known is on while one is left that the person hasn't declined.
    void FollowAnswersToDates();

private:
    bool IsOwn(const std::string& address) const { return address == m_ownAddress; }
    bool HasInvited() const;
    bool HasTakenOff() const;
    bool IsTakenOff(const std::string& address) const;
    // Whom the person has taken off the list stays off it until the person invites them again.
    bool WasLeftOut(const std::string& address) const;
    void NoteLeftOut(std::set<std::string> guests);
    // The meeting may go on for others, whom an invitation names that is read later.
    bool IsForUnknownGuests() const { return !m_isListKnown && m_word.MayGoOnForOthers(); }
    bool MayAnswerFor(const std::string& attendee) const;
    bool Repeats(const ICNS::CCalUserInfo& attendee) const;
    bool WasUnheard(const EMailNS::CEMailMeetingResponseBean& member) const;
    bool StillHolds(const EMailNS::CEMailMeetingResponseBean& member) const;
    int GetAnswerTime(const ICNS::CCalUserInfo& attendee) const;
    bool IsOlderThan(const EMailNS::CEMailMeetingResponseBean& member) const;
    void Note(const std::string& address, const ICNS::CCalUserInfo& attendee);
    void Fill(EMailNS::CEMailMeetingResponseBean& member, const ICNS::CCalUserInfo& attendee) const;
    void Add(const std::string& address, const ICNS::CCalUserInfo* attendee);
    template <class Condition>
    void DropIf(const Condition& isLeftOut);
    void FollowList(const std::map<std::string, int>& named);

    EMailNS::CCalendarDatabaseManager& m_calendar;
    const std::string& m_ownAddress; // in lower case
    const calendar_source_t& m_source;
    const CMeetingWord& m_word;
    EMailNS::meeting_ptr_t& m_meeting;
    std::map<std::string, EMailNS::meeting_response_ptr_t> m_members; // by address, in lower case
    bool m_isListKnown = false;                                       // by an invitation, before this word
    bool m_keepsOwnAnswer = false;
};

} // namespace Varnu::PluginNS
