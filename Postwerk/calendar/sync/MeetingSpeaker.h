#pragma once

#include "Postwerk/calendar/store/MeetingBeans.h"

#include <compare>
#include <functional>
#include <optional>
#include <set>

// Whose word about a meeting counts: that of whoever stands higher does, whatever its age. Between equals
// only the same speaker's does, and the newer one. Of two deputies it is whoever came first.
namespace Varnu::PluginNS {

enum class standing_t {
    Junk,     // the mail lies there
    Attendee, // answers; every attendee knows a meeting's id
    Deputy,   // in the organizer's name: a service, a list, or an attendee who forges
    Organizer,
    Person, // the account itself is the organizer
};

struct speaker_t {
    standing_t standing;
    std::string address;

    std::partial_ordering operator<=>(const speaker_t& other) const {
        if (standing != other.standing)
            return standing <=> other.standing;
        return address == other.address ? std::partial_ordering::equivalent
                                        : std::partial_ordering::unordered;
    }
};

// By an event's method: what attendees send. All else comes in the organizer's name.
bool IsAnswer(const std::string& method);

// Of addresses in lower case: whether both may be spellings of one.
bool MayBeSameMailbox(const std::string& one, const std::string& other);
// Whether both are at a host that is no provider's, where anybody can have an address.
bool AreColleagues(const std::string& one, const std::string& other);
// Whether a mail of the sender can bring the attendee's answer: it comes from the same mailbox, or both are
// the person's colleagues.
bool SpeaksFor(const std::string& sender, const std::string& attendee, const std::string& person);

// Where an iCalendar text comes from.
struct calendar_source_t {
    int mailId = 0;          // 0: the person's own appointment
    std::optional<int> date; // of that mail
    bool isOwn = true;       // the account itself has written it
    bool isJunk = false;
    EMailNS::CalendarContext context;
    // The address in lower case, or kNoAddress; nothing when the mail is not stored.
    std::function<std::optional<std::string>(int mailId)> senderOf;
    // To whom its answers go, where that is another: a list may put its own address in the sender's place.
    std::function<std::string(int mailId)> authorOf;
    // Whether the mail lies only where other users of the server can put any, too.
    std::function<bool(int mailId)> liesWithOthers;
    // Whether mail of the sender's on the meeting came at that time, and nobody else's. Junk is left out.
    std::function<bool(const std::string& sender, const std::string& meetingId, int date)> hasWrittenAlone;
    // Whom the mail was sent to individually: the server may hold what one of them has got of it. And all
    // mails that hold something of it.
    std::set<std::string> guests = {};
    std::set<int> copies = {};
    bool isInTrash = false;  // and nowhere else, or only in Junk
    bool isPassedOn = false; // by the sender, as a file that may be anybody's
};

class CMeetingSpeakers {
public:
    CMeetingSpeakers(const std::string& ownAddress, const calendar_source_t& source);

    // A file that somebody passes on may name them as the organizer, and be a stranger's all the same. So may
    // any that the person does.
    void DoubtSenderOf(const std::string& organizer);
    // Who has sent the text, as the calendar keeps it.
    const std::string& GetSender() const { return m_sender; }
    // The text may name an organizer that the meeting doesn't have. One that names nobody, or another and is
    // passed on, isn't the organizer's own word, whoever sends it.
    speaker_t OfText(const std::string& organizer, const EMailNS::CEMailMeetingBean& stored) const;
    speaker_t OfStored(const EMailNS::CEMailMeetingBean& stored) const;

private:
    speaker_t For(const std::string& organizer, const std::string& sender) const;

    const std::string m_ownAddress; // in lower case
    const calendar_source_t& m_source;
    std::string m_sender;
};

} // namespace Varnu::PluginNS
