#include "Postwerk/calendar/sync/MeetingAttendees.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/calendar/model/EMailMeetingResponseInfo.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/store/MeetingIds.h"
#include "Postwerk/calendar/sync/CalendarChanges.h"

#include <algorithm>

namespace Varnu::PluginNS {

using namespace EMailNS;

namespace {

// Of a stranger's invitation or answer. The windows that list them would stand still over more.
constexpr std::size_t kMostAttendees = 1000;

bool IsAnswered(const std::string& response) {
    return CEMailMeetingResponseInfo::TypeOf(response) != ical_response_needs_action;
}

// One without end would hold the window up. So what is none of the known ones counts as what it holds of
// them.
std::string AnswerOf(const ICNS::CCalUserInfo& attendee) {
    const std::string& said = attendee.GetState();
    const bool isKnown = said == MEETING_NEEDSACTION || said == "DELEGATED";
    return isKnown ? said : CEMailMeetingResponseInfo::TextOf(CEMailMeetingResponseInfo::TypeOf(said));
}

int RoleOf(const ICNS::CCalUserInfo& attendee) {
    return attendee.IsRequired() ? attendee_required : attendee_optional;
}

void SetRole(meeting_response_ptr_t& member, int role, bool isUninvited) {
    if (std::tie(member->required, member->uninvited) == std::tuple(role, int(isUninvited)))
        return;
    member->required = role;
    member->uninvited = isUninvited;
    member.Update();
}

} // namespace

bool WasMoved(const invitation_t& from, const invitation_t& to, bool isAllDay) {
    return std::max(from.sequence, 0) < to.sequence &&
           std::abs(std::int64_t(from.start) - to.start) > (isAllDay ? LocalDays::kSeconds : 0);
}

CMeetingAttendees::CMeetingAttendees(CCalendarDatabaseManager& calendar, const std::string& ownAddress,
                                     const calendar_source_t& source, const CMeetingWord& word,
                                     meeting_ptr_t& meeting)
    : m_calendar(calendar)
    , m_ownAddress(ownAddress)
    , m_source(source)
    , m_word(word)
    , m_meeting(meeting) {
    for (const auto& member : m_calendar.GetMeetingMembers(m_meeting->meetingid))
        m_members[AsciiText::Lower(member->email)] = member;
    m_isListKnown = !IsAnswer(m_meeting->meetingmethod) && m_meeting->createtime != kDatesOnly &&
                    HasInvited() && !HasTakenOff();
}

void CMeetingAttendees::AddFrom(const std::string& meetingId) {
    for (const auto& member : m_calendar.GetMeetingMembers(meetingId)) {
        CEMailMeetingResponseBean copy = *member.GetBean();
        copy.recordid = 0;
        copy.meetingid = m_meeting->meetingid;
        m_members[copy.email] = m_calendar.CreateMeetingMemberBean(copy);
    }
}

void CMeetingAttendees::Follow(bool isNewList) {
    // An older list brings nobody back whom a later one has left out, and neither does an answer to it.
    const bool isOutdated =
        m_isListKnown && (m_word.IsAnswer() ? m_word.GetTime() < m_meeting->createtime : !isNewList);
    const bool isPersonsList = m_source.isOwn && IsOwn(m_meeting->organizer);
    if (IsForUnknownGuests())
        LeaveOutNamed(false);
    std::map<std::string, int> named; // with their roles
    for (const auto& attendee : m_word.GetEvent().GetAttendeeList()) {
        const std::string address = AddressOf(*attendee);
        const bool isOff = !m_members.contains(address) || IsTakenOff(address);
        if (address.empty() || (m_word.IsAnswer() && !MayAnswerFor(address)) ||
            (isOff && (isOutdated || (m_word.IsAnswer() && WasLeftOut(address)))) ||
            (named.size() >= kMostAttendees && !IsOwn(address) && !isPersonsList))
            continue;
        named[address] = RoleOf(*attendee);
        Note(address, *attendee);
    }
    if (isNewList && !IsForUnknownGuests())
        FollowList(named);
    if (!m_members.contains(m_ownAddress))
        Add(m_ownAddress, nullptr);
}

void CMeetingAttendees::AddMissing() {
    for (const auto& attendee : m_word.GetEvent().GetAttendeeList())
        if (const std::string address = AddressOf(*attendee); m_members.contains(address))
            SetRole(m_members.at(address), RoleOf(*attendee), false);
        else if (!address.empty())
            Add(address, attendee.get());
}

bool CMeetingAttendees::HasTakenOff() const {
    return std::ranges::any_of(m_members, [&](const auto& one) { return IsTakenOff(one.first); });
}

bool CMeetingAttendees::HasInvited() const {
    return std::ranges::any_of(
        m_members, [](const auto& member) { return member.second->required != attendee_unlisted; });
}

bool CMeetingAttendees::WasLeftOut(const std::string& address) const {
    return std::ranges::any_of(m_calendar.GetMeetingMembers(MeetingIds::OfLeftOut(m_meeting->meetingid)),
                               [&](const auto& member) { return member->email == address; });
}

// The role of guests for whom the person has cancelled a meeting whose invitation wasn't read yet.
bool CMeetingAttendees::IsTakenOff(const std::string& address) const {
    const auto member = m_members.find(address);
    return member != m_members.end() && member->second->required == attendee_unlisted && !IsOwn(address);
}

bool CMeetingAttendees::GoesOnWithoutSome() const {
    return HasTakenOff() && std::ranges::any_of(m_word.ListAttendees(), [&](const std::string& address) {
               return !IsOwn(address) &&
                      !(IsTakenOff(address) && m_members.at(address)->createtime >= m_word.GetTime());
           });
}

// An answer comes from no stranger, and from no other attendee. Nobody answers for the person.
bool CMeetingAttendees::MayAnswerFor(const std::string& attendee) const {
    if (m_source.isOwn)
        return true;
    if (IsOwn(attendee))
        return false;
    const auto sender = m_source.senderOf(m_source.mailId);
    return !sender || sender == attendee ||
           (SpeaksFor(*sender, attendee, m_ownAddress) && !m_members.contains(*sender));
}

// An update by the person tells again what was answered before.
bool CMeetingAttendees::Repeats(const ICNS::CCalUserInfo& attendee) const {
    return m_source.isOwn && !m_word.IsAnswer() && IsAnswered(attendee.GetState());
}

// The organizer has repeated a former "no" of the person's, perhaps without having read this answer.
bool CMeetingAttendees::WasUnheard(const CEMailMeetingResponseBean& member) const {
    if (!m_source.isOwn || !m_word.IsAnswer() || m_word.IsOfDates() || !IsOwn(member.email) ||
        member.response != "DECLINED" || member.syncflag != response_sync_none)
        return false;
    const auto sender = m_source.senderOf(member.emailrecordid);
    return sender && *sender != m_ownAddress;
}

// The organizer has only asked again, when the place was corrected or somebody else invited.
bool CMeetingAttendees::StillHolds(const CEMailMeetingResponseBean& member) const {
    const auto& event = m_word.GetEvent();
    // The person may have been asked about another date since.
    if (m_word.IsOfDates() &&
        CChangedOccurrences(m_meeting->occurrences).CountStanding() > std::ssize(m_word.ListDates()))
        return false;
    return m_source.isOwn && m_word.IsAnswer() && IsOwn(member.email) && !IsAnswered(member.response) &&
           member.syncflag == response_sync_none && m_meeting->meetingmethod != "CANCEL" &&
           !event.GetStartTime().is_special() &&
           TimeHelper::PTimeToCTime(event.GetStartTime()) == m_meeting->starttime &&
           TimeHelper::PTimeToCTime(event.GetEndTime()) == m_meeting->endtime;
}

// What is said of single dates has a negative time, so that whatever is said of the whole series is later.
int CMeetingAttendees::GetAnswerTime(const ICNS::CCalUserInfo& attendee) const {
    if (m_word.IsOfDates())
        return -m_word.GetTime();
    if (m_word.IsAnswer())
        return m_word.GetTime();
    const int time = std::min(m_word.GetTime(), m_meeting->createtime);
    if (!Repeats(attendee) || !m_word.IsWrittenHere())
        return time;
    // It may have had to wait for the server.
    return std::min(time, TimeHelper::PTimeToCTime(m_word.GetEvent().GetLastModified()));
}

// What is said of the time at which a newer invitation has the meeting counts more than what was answered to
// a former one, though that may have been later.
bool CMeetingAttendees::IsOlderThan(const CEMailMeetingResponseBean& member) const {
    const int time = m_word.IsOfDates() ? std::abs(member.createtime) : member.createtime;
    const bool isOlder = m_word.GetTime() < time;
    const auto start = m_word.GetEvent().GetStartTime();
    if (m_word.IsOfDates() || member.answeredstart == 0 || (m_word.IsAnswer() && start.is_special()))
        return isOlder;
    const invitation_t answered{member.answeredsequence, member.answeredstart};
    const invitation_t told = m_word.IsAnswer()
                                  ? invitation_t{m_word.GetSequence(), TimeHelper::PTimeToCTime(start)}
                                  : invitation_t{m_meeting->sequence, m_meeting->starttime};
    const bool isFormer = m_word.IsAnswer() && WasMoved(told, answered, m_meeting->bAllDay);
    return isFormer || (isOlder && !WasMoved(answered, told, m_meeting->bAllDay));
}

void CMeetingAttendees::Note(const std::string& address, const ICNS::CCalUserInfo& attendee) {
    const auto known = m_members.find(address);
    if (known == m_members.end()) {
        Add(address, &attendee);
    } else {
        meeting_response_ptr_t& member = known->second;
        // An answer to all of a series counts though its invitation is read later.
        const bool givesWay = m_word.IsOfDates() && member->createtime > 0 && !member->response.empty();
        const bool isOlder = IsOlderThan(*member.GetBean()) && !StillHolds(*member.GetBean());
        const bool isUnheard = isOlder && WasUnheard(*member.GetBean());
        if ((isOlder && !isUnheard) || givesWay) {
            if (IsOwn(address) && member->response == "DECLINED") // before the invitation was read
                CalendarChanges::FollowAnswer(m_meeting, member->response);
            return;
        }
        Fill(*member.GetBean(), attendee);
        if (isUnheard && CalendarChanges::IsYes(member->response)) { // unless it was taken back since
            member->response = "NEEDS-ACTION";
            member->syncflag = response_sync_denied;
        }
        member.Update();
    }
    if (IsOwn(address) && !m_source.isJunk)
        CalendarChanges::FollowAnswer(m_meeting, m_members.at(address)->response);
}

void CMeetingAttendees::Fill(CEMailMeetingResponseBean& member, const ICNS::CCalUserInfo& attendee) const {
    if (!m_word.IsAnswer() || member.required != attendee_optional) // answers seldom name a role
        member.required = RoleOf(attendee);
    if (IsForUnknownGuests())
        member.required = attendee_unlisted;
    const std::string said = AnswerOf(attendee);
    const bool isByOthers = IsOwn(AddressOf(attendee)) && !m_source.isOwn;
    if (m_keepsOwnAnswer && isByOthers && !IsAnswered(said) && IsAnswered(member.response))
        return;
    const int time = GetAnswerTime(attendee);
    // A later answer may be known already, or still be unread.
    const bool isKnown = Repeats(attendee) && IsAnswered(member.response) &&
                         (member.response == said || member.createtime > time);
    const bool wasDenied = member.syncflag == response_sync_denied;
    const bool isYes = CalendarChanges::IsYes(said),
               wasYes = wasDenied || CalendarChanges::IsYes(member.response);
    const bool isDenied = isByOthers && wasYes && said == "DECLINED";
    if (isByOthers && (isYes || isDenied)) {
        // Only the person says "yes", or takes it back: by an older word that is read later, or by one that
        // the organizer hadn't read yet.
        if (isYes != wasYes)
            member.response = "NEEDS-ACTION";
        else if (wasDenied) // by now they have read it
            member.response = said;
        if (isYes && !wasYes)
            member.createtime = 0;
    } else if (!isKnown) {
        member.response = said;
        member.createtime = time;
    }
    member.emailrecordid = m_source.mailId;
    const bool isNumbered = m_word.IsAnswer() && m_word.GetSequence() >= 0; // some programs never do so
    member.answeredsequence = isNumbered ? m_word.GetSequence() : 0;
    member.answeredstart = isNumbered ? TimeHelper::PTimeToCTime(m_word.GetEvent().GetStartTime()) : 0;
    // What was sent before counts no more.
    member.syncflag = isDenied ? response_sync_denied : response_sync_none;
}

// Without an attendee: the account itself, which the text doesn't name.
void CMeetingAttendees::Add(const std::string& address, const ICNS::CCalUserInfo* attendee) {
    CEMailMeetingResponseBean member;
    member.email = address;
    member.meetingid = m_meeting->meetingid;
    member.createtime = attendee ? GetAnswerTime(*attendee) : 0; // an answer that is read later may be older
    member.required = attendee_unlisted;
    member.uninvited = m_word.IsAnswer();
    if (attendee)
        Fill(member, *attendee);
    m_members[address] = m_calendar.CreateMeetingMemberBean(member);
}

// Their "yes" may still come.
void CMeetingAttendees::NoteLeftOut(std::set<std::string> guests) {
    CEMailMeetingResponseBean guest;
    guest.meetingid =
        CalendarChanges::GetUnseen(m_calendar, MeetingIds::OfLeftOut(m_meeting->meetingid))->meetingid;
    for (const auto& known : m_calendar.GetMeetingMembers(guest.meetingid))
        guests.erase(known->email);
    for (const std::string& address : guests) {
        guest.email = address;
        m_calendar.CreateMeetingMemberBean(guest);
    }
}

template <class Condition>
void CMeetingAttendees::DropIf(const Condition& isLeftOut) {
    for (auto [address, member] : std::map(m_members))
        if (isLeftOut(address, *member.GetBean())) {
            member.Delete();
            m_members.erase(address);
        }
}

void CMeetingAttendees::FollowList(const std::map<std::string, int>& named) {
    DropIf([&](const std::string& address, const CEMailMeetingResponseBean& member) {
        return IsTakenOff(address) || (!named.contains(address) && member.createtime < m_word.GetTime());
    });
    for (auto& [address, member] : m_members) // whose answers may be newer
        if (const auto role = named.find(address); role != named.end())
            SetRole(member, role->second, false);
        else
            SetRole(member, member->required, true);
}

void CMeetingAttendees::LeaveOutNamed(bool isOutdated) {
    std::set<std::string> named = m_word.ListAttendees();
    named.erase(m_ownAddress); // as many programs list the organizer, too
    DropIf([&](const std::string& address, const CEMailMeetingResponseBean& member) {
        return named.contains(address) && (!isOutdated || member.uninvited);
    });
    NoteLeftOut(named);
}

bool CMeetingAttendees::TakeOffNamed() {
    const std::set<std::string> named = m_word.ListAttendees();
    const bool othersStay = std::ranges::any_of(
        m_members, [&](const auto& member) { return !named.contains(member.first) && !IsOwn(member.first); });
    if (!m_isListKnown || !othersStay)
        return false;
    LeaveOutNamed(m_meeting->createtime > m_word.GetTime());
    return true;
}

void CMeetingAttendees::ForgetAnswersOfInvitation() {
    DropIf([&](const std::string& address, const CEMailMeetingResponseBean& member) {
        const bool isOfInvitation =
            member.emailrecordid == m_meeting->emailrecordid && member.syncflag == response_sync_none;
        if (isOfInvitation && IsOwn(address) && member.response == "DECLINED")
            CalendarChanges::FollowAnswer(m_meeting, {});
        return isOfInvitation;
    });
}

void CMeetingAttendees::FollowAnswersToDates() {
    const CChangedOccurrences dates(m_meeting->occurrences);
    const auto own = m_members.find(m_ownAddress);
    if (!dates.HasAnswers() || own == m_members.end())
        return;
    const bool isOff = dates.CountStanding() == 0;
    std::string& answer = own->second->response;
    const bool isToWhole = own->second->createtime > 0; // of a series whose invitation may be read later
    if (!isToWhole && isOff != (answer == "DECLINED")) {
        answer = isOff ? "DECLINED" : dates.IsAccepted() ? "ACCEPTED" : "NEEDS-ACTION";
        own->second.Update();
        CalendarChanges::FollowAnswer(m_meeting, answer);
    } else if (isOff) {
        CalendarChanges::FollowAnswer(m_meeting, "DECLINED");
    }
}

} // namespace Varnu::PluginNS
