#include "Postwerk/calendar/sync/MeetingIntake.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/format/StringFormatUtils.h"
#include "Postwerk/calendar/model/ReminderTimes.h"
#include "Postwerk/calendar/store/MeetingIds.h"
#include "Postwerk/calendar/store/RuleDays.h"
#include "Postwerk/calendar/sync/CalendarChanges.h"
#include "VCalendarLib/CalValueUtils.h"
#include "VCalendarLib/VCalendarParser.h"
#include "platform/mailwire/record/AddressLook.h"

#include <algorithm>
#include <set>

namespace Varnu::PluginNS {

using namespace EMailNS;
using ICNS::CCalEvent;

namespace {

// Of a stranger's invitation or answer. The windows that list them would stand still over more.
constexpr std::size_t kMostAttendees = 1000;

// The time of a row that was made from a single occurrence: whatever is said of the whole series replaces it.
constexpr int kOccurrenceOnly = 0;

boost::shared_ptr<ICNS::CCalCalendar> Read(const std::string& ics) {
    try {
        return ICNS::ParseICal(ics);
    } catch (const std::exception&) {
        return nullptr;
    }
}

// As the senders of mail are compared and shown.
std::string AddressOf(const ICNS::CCalUserInfo& person) {
    return AsciiText::Lower(Mailwire::WithoutDisguise(person.GetEMail()));
}

// A series may come with its exceptions in front.
const CCalEvent& MainEvent(const ICNS::CCalCalendar& calendar) {
    const auto& events = calendar.GetEventList();
    const auto series = std::ranges::find_if(events, [&](const auto& event) {
        return event->GetUID() == events.front()->GetUID() && event->GetRecurrenceId().empty();
    });
    return series == events.end() ? *events.front() : **series;
}

// How long before its start an event reminds; 0 when it doesn't. What others write seldom says it.
int LeadOf(const CCalEvent& event, bool isPersonsChoice) {
    std::optional<int> lead;
    for (const auto& alarm : event.GetALarms()) {
        if (AsciiText::Lower(alarm->GetAction()) == "display")
            lead = alarm->GetTrigger();
    }
    if (!lead && isPersonsChoice)
        return 0;
    return lead.value_or(0) > 0 ? *lead : kUsualLead;
}

int LengthOf(const CCalEvent& event) {
    return std::max(
        TimeHelper::PTimeToCTime(event.GetEndTime()) - TimeHelper::PTimeToCTime(event.GetStartTime()), 0);
}

bool IsSameMessage(const CEMailMeetingBean& one, const CEMailMeetingBean& other) {
    const auto facts = [](const CEMailMeetingBean& of) {
        return std::tie(of.createtime, of.meetingmethod, of.starttime, of.endtime, of.subject, of.address,
                        of.summary, of.organizer);
    };
    return facts(one) == facts(other);
}

std::string NamedOrganizer(const CCalEvent& event) {
    return event.GetOrganizer() ? AddressOf(*event.GetOrganizer()) : "";
}

int CountStanding(const CChangedOccurrences& occurrences) {
    return int(
        std::ranges::count_if(occurrences.Get(), [](const auto& one) { return one.second.start != 0; }));
}

// Looks at the series' clock once in four weeks, and for the day of the change where it has been moved.
CClockChanges FindClockChanges(const CCalEvent& event) {
    constexpr int kStep = 28;
    const boost::posix_time::ptime start = event.GetStartTime();
    const auto dayOf = [&](int year) {
        return int((boost::gregorian::date(year, 1, 1) - start.date()).days());
    };
    const auto shiftOn = [&](int day) {
        return int((event.GetStartAfter(day) - start - boost::posix_time::hours(24 * day)).total_seconds());
    };
    CClockChanges changes;
    if (start.is_special())
        return changes;
    int shift = 0;
    changes.Add(0, shift);
    for (int day = std::max(dayOf(1970), 0), last = dayOf(2038); day < last;) {
        int same = day, other = day + kStep;
        if (shiftOn(other) == shift) {
            day = other;
            continue;
        }
        while (other - same > 1)
            (shiftOn((same + other) / 2) == shift ? same : other) = (same + other) / 2;
        changes.Add(other, shift = shiftOn(other));
        day = other;
    }
    return changes;
}

} // namespace

CMeetingIntake::CMeetingIntake(CCalendarDatabaseManager& calendar, const std::string& ownAddress,
                               calendar_source_t source)
    : m_calendar(calendar)
    , m_ownAddress(AsciiText::Lower(ownAddress))
    , m_source(std::move(source)) {}

meeting_ptr_t CMeetingIntake::Store(const std::string& ics) {
    const auto calendar = Read(ics);
    if (!calendar || calendar->GetEventList().empty() || calendar->GetEventList().front()->GetUID().empty())
        return {};
    const CCalEvent& event = MainEvent(*calendar);
    if (m_source.isOwn && event.GoesOn())
        return {};
    m_method = calendar->GetMethod();
    if (!IsAnswer(m_method) && event.GetRecurrenceId().empty() && IsCancelled(event))
        m_method = "CANCEL"; // what is published is cancelled by its status
    m_isWrittenHere = m_source.isOwn && calendar->GetProductId() == kOwnProduct;
    m_time = m_source.date.value_or(TimeHelper::PTimeToCTime(event.GetLastModified()));
    if (m_time <= 0)
        m_time = TimeHelper::Now();

    m_id = FindId(event);
    m_meeting = m_calendar.QueryMeetingBean(m_id);
    if (m_source.isJunk && m_meeting.IsValid()) {
        FollowIntoJunk(event);
        return m_meeting;
    }
    if (m_meeting.IsValid() && m_method == "COUNTER") {
        if (event.GetRecurrenceId().empty())
            StoreAttendees(event, false);
        return StoreProposal(event);
    }
    if (m_meeting.IsValid() && !IsAnswer(m_method)) {
        const CEMailMeetingBean& stored = *m_meeting.GetBean();
        m_weight = m_speakers.OfText(NamedOrganizer(event), stored) <=> m_speakers.OfStored(stored);
        if (!(m_weight >= 0))
            return m_meeting;
        if (m_meeting->flag == meeting_flag_junk) {
            m_meeting.Delete();
            m_meeting = {};
        }
    }
    if (m_meeting.IsValid() && TakesOffSome(event))
        return m_meeting;
    const bool isOccurrence = m_isOccurrence = !event.GetRecurrenceId().empty();
    CChangedOccurrences occurrences(m_meeting.IsValid() ? m_meeting->occurrences : "");
    const bool hasOccurrencesOnly = m_meeting.IsValid() && m_meeting->createtime == kOccurrenceOnly;
    if (hasOccurrencesOnly && !IsAnswer(m_method) && m_weight > 0)
        occurrences = CChangedOccurrences(); // who said that stands lower
    if (isOccurrence && hasOccurrencesOnly && !IsAnswer(m_method) && IsKnownDay(event, occurrences)) {
        m_meeting->emailrecordid = m_source.mailId;
        m_meeting.Update();
        return m_meeting;
    }
    if (isOccurrence && hasOccurrencesOnly && m_meeting->flag == meeting_flag_deleted)
        occurrences.CancelAll(); // an invitation to another day doesn't bring them back
    const bool isNews = !IsAnswer(m_method) && FindOccurrences(*calendar, event, occurrences);
    const bool othersStand = hasOccurrencesOnly && IsCancelled(event) && CountStanding(occurrences) > 0;
    if (isOccurrence && m_meeting.IsValid() && (!hasOccurrencesOnly || othersStand)) {
        if (isNews)
            ChangeOccurrences(occurrences);
        return m_meeting;
    }

    CEMailMeetingBean offered = MakeMeeting(event);
    offered.occurrences = occurrences.GetText();
    if (m_meeting.IsValid() && !IsAnswer(m_method)) {
        // A server may have held back the first mail of somebody new, and let the correction pass.
        if (m_weight == 0 && m_source.mailId != 0 && offered.sequence >= 0 &&
            offered.sequence < m_meeting->sequence)
            return m_meeting;
        // A mail that was moved comes as a new one. What the person has done since stays.
        if (m_source.mailId != 0 && !isOccurrence && IsSameMessage(offered, *m_meeting.GetBean()) &&
            HasRule(event)) {
            m_meeting->emailrecordid = m_source.mailId;
            m_meeting->inviter = m_speakers.GetSender();
            m_meeting.Update();
            return m_meeting;
        }
    }

    if (m_meeting.IsValid() && HasSameTimes(offered) && HasRule(event))
        KeepReminder(offered);
    if (isOccurrence && m_meeting.IsValid() && CountStanding(occurrences) > 1 && m_meeting->alerttime != 0)
        offered.alerttime = std::min(offered.alerttime, m_meeting->alerttime);
    if (m_meeting.IsValid() && !IsAnswer(m_method) && m_weight > 0)
        ForgetAnswersToldBefore();
    const bool isChanged = StoreMeeting(offered);
    if (isChanged)
        StoreRule(event);
    StoreAttendees(event, isChanged);
    return m_meeting;
}

// The times that an attendee would like better, for the card of that mail alone.
meeting_ptr_t CMeetingIntake::StoreProposal(const CCalEvent& event) {
    CEMailMeetingBean proposal = MakeMeeting(event);
    if (event.GetStartTime().is_special() ||
        (proposal.starttime == m_meeting->starttime && proposal.endtime == m_meeting->endtime))
        return m_meeting;
    proposal.meetingid = MeetingIds::WithOrganizer(MeetingIds::UidOf(m_id),
                                                   m_speakers.GetSender() + " " + std::to_string(m_time));
    proposal.flag = meeting_flag_deleted;
    proposal.alerttime = 0;
    const meeting_ptr_t known = m_calendar.QueryMeetingBean(proposal.meetingid);
    return known.IsValid() ? known : m_calendar.CreateMeetingBean(proposal);
}

// Who invites in their own name has a meeting of their own, though its id may be that of somebody else's.
std::string CMeetingIntake::FindId(const CCalEvent& event) const {
    const std::string uid = MeetingIds::UidOf(event.GetUID()), organizer = NamedOrganizer(event);
    const std::string ownId = MeetingIds::WithOrganizer(uid, organizer);
    if (m_calendar.QueryMeetingBean(ownId).IsValid())
        return ownId;
    const meeting_ptr_t known = m_calendar.QueryMeetingBean(uid);
    if (!known.IsValid() || known->organizer == organizer || organizer.empty() || organizer == m_ownAddress ||
        IsAnswer(m_method) || m_source.isJunk)
        return uid;
    const speaker_t speaker = m_speakers.OfStored(*known.GetBean());
    return speaker.standing > standing_t::Attendee && speaker.address != m_speakers.GetSender() ? ownId : uid;
}

// Another device may have filed the invitation there, which then comes as a new mail. All else may be forged.
void CMeetingIntake::FollowIntoJunk(const CCalEvent& event) {
    if (m_meeting->createtime == kOccurrenceOnly || m_source.senderOf(m_meeting->emailrecordid) ||
        !IsSameMessage(MakeMeeting(event), *m_meeting.GetBean()))
        return;
    m_meeting->emailrecordid = m_source.mailId;
    m_meeting.Update();
    CalendarChanges::PutInJunk(m_calendar, m_meeting->meetingid, m_source.mailId, m_ownAddress);
}

// What the text says of single occurrences. False when it is nothing new.
bool CMeetingIntake::FindOccurrences(const ICNS::CCalCalendar& calendar, const CCalEvent& main,
                                     CChangedOccurrences& occurrences) const {
    bool isNews = false;
    const auto add = [&](const boost::posix_time::ptime& original, int start, int length = 0) {
        if (!original.is_special())
            isNews |= occurrences.Set(TimeHelper::PTimeToCTime(original), {start, m_time, length});
    };
    for (const auto& exception : main.GetExceptions())
        add(exception, 0);
    for (const auto& event : calendar.GetEventList()) {
        if (event->GetUID() != main.GetUID() || event->GetRecurrenceId().empty())
            continue;
        if (IsCancelled(*event))
            add(event->GetOccurrence(), 0);
        else
            add(event->GetOccurrence(), TimeHelper::PTimeToCTime(event->GetStartTime()), LengthOf(*event));
    }
    return isNews;
}

bool CMeetingIntake::IsCancelled(const CCalEvent& event) const {
    return m_method == "CANCEL" || event.GetStatus() == "CANCELLED";
}

// Another program of the person's cancels a meeting for those alone whom the person takes off it.
bool CMeetingIntake::TakesOffSome(const CCalEvent& event) {
    if (m_method != "CANCEL" || !m_source.isOwn || m_isWrittenHere || event.GetStatus() == "CANCELLED" ||
        !event.GetRecurrenceId().empty())
        return false;
    std::set<std::string> named;
    for (const auto& attendee : event.GetAttendeeList())
        named.insert(AddressOf(*attendee));
    const auto isNamed = [&](const auto& member) { return named.contains(AsciiText::Lower(member->email)); };
    auto members = m_calendar.GetMeetingMembers(m_meeting->meetingid);
    const bool othersStay = std::ranges::any_of(members, [&](const auto& member) {
        return !isNamed(member) && AsciiText::Lower(member->email) != m_ownAddress;
    });
    if (named.empty() || !othersStay)
        return false;
    for (auto& member : members)
        if (isNamed(member) && member->createtime <= m_time)
            member.Delete();
    return true;
}

void CMeetingIntake::ChangeOccurrences(const CChangedOccurrences& occurrences) {
    m_meeting->occurrences = occurrences.GetText();
    // One that has become the next is announced before the one that was.
    for (const auto& [original, change] : occurrences.Get())
        if (change.told == m_time && change.start > TimeHelper::Now() && m_meeting->alertlead != 0) {
            const int time = ReminderTimes::First(change.start, m_meeting->alertlead);
            m_meeting->alerttime = m_meeting->alerttime == 0 ? time : std::min(m_meeting->alerttime, time);
        }
    m_meeting.Update();
}

bool CMeetingIntake::IsKnownDay(const CCalEvent& event, const CChangedOccurrences& occurrences) const {
    if (m_source.mailId == 0 || IsCancelled(event) || event.GetOccurrence().is_special())
        return false;
    const auto known = occurrences.Get().find(TimeHelper::PTimeToCTime(event.GetOccurrence()));
    return known != occurrences.Get().end() && known->second.told >= m_time;
}

// An answer comes from no stranger, and from no other attendee.
bool CMeetingIntake::SpeaksFor(const std::string& attendee) const {
    const auto sender = m_source.senderOf(m_source.mailId);
    return !sender || sender == attendee || (IsOfOneHouse(*sender, attendee) && !m_members.contains(*sender));
}

bool CMeetingIntake::HasRule(const CCalEvent& event) const {
    const meeting_rule_ptr_t stored = m_calendar.QueryMeetingRuleBean(m_meeting->meetingid);
    return (stored.IsValid() ? stored->rawInfo : "") == (event.GetRule() ? event.GetRule()->raw : "");
}

bool CMeetingIntake::HasSameTimes(const CEMailMeetingBean& offered) const {
    return offered.starttime == m_meeting->starttime && offered.alertlead == m_meeting->alertlead;
}

// What the person has answered is not asked again because a text has changed.
void CMeetingIntake::KeepReminder(CEMailMeetingBean& offered) const {
    offered.alerttime = m_meeting->alerttime;
    offered.snoozed = m_meeting->snoozed;
    if (offered.flag == meeting_flag_normal && m_meeting->flag == meeting_flag_reminded)
        offered.flag = meeting_flag_reminded;
}

// Anybody can name the person as the organizer, who then is whoever has sent the invitation. An answer may be
// to a meeting that the person has made elsewhere.
std::string CMeetingIntake::FindOrganizer(const CCalEvent& event) const {
    const std::string named = NamedOrganizer(event);
    if (named != m_ownAddress || m_source.isOwn || IsAnswer(m_method))
        return named;
    return m_source.senderOf(m_source.mailId).value_or(named);
}

CEMailMeetingBean CMeetingIntake::MakeMeeting(const CCalEvent& event) const {
    CEMailMeetingBean meeting;
    meeting.SetContext(m_calendar.GetContext());
    meeting.meetingid = m_id;
    meeting.meetingmethod = m_method;
    meeting.subject = event.GetTopic();
    meeting.address = event.GetAddress();
    meeting.starttime = TimeHelper::PTimeToCTime(event.GetStartTime());
    meeting.endtime = TimeHelper::PTimeToCTime(event.GetEndTime());
    meeting.organizer = FindOrganizer(event);
    meeting.createtime = event.GetRecurrenceId().empty() ? m_time : kOccurrenceOnly;
    if (event.GetRecurrenceId().empty() && !event.GetSequence().empty())
        meeting.sequence = ICNS::ParseNumber(event.GetSequence());
    meeting.summary = StringFormatUtils::FormatCalendarPlainText(event.GetDescription());
    meeting.emailrecordid = m_source.mailId;
    meeting.inviter = m_speakers.GetSender();
    meeting.alertlead = LeadOf(event, m_isWrittenHere || m_source.context.type == meeting_type_appointment);
    meeting.alerttime = meeting.alertlead ? ReminderTimes::First(meeting.starttime, meeting.alertlead) : 0;
    meeting.flag = m_source.isJunk        ? meeting_flag_junk
                   : m_method == "CANCEL" ? meeting_flag_deleted
                                          : meeting_flag_normal;
    meeting.bAllDay = event.IsAllDay();
    meeting.type = m_source.context.type;
    meeting.linkEmailId = m_source.context.linkEmailId;
    meeting.rawinfo = m_source.context.rawinfo;
    return meeting;
}

// False when the stored row stays as it is.
bool CMeetingIntake::StoreMeeting(CEMailMeetingBean offered) {
    if (!m_meeting.IsValid()) {
        m_meeting = m_calendar.CreateMeetingBean(offered);
        return true;
    }
    // What the person saves here is the latest, whatever the clock says.
    if (m_weight == 0 && m_source.mailId != 0 && offered.createtime < m_meeting->createtime)
        return false;
    if (m_method == "REQUEST" || m_method == "PUBLISH" || m_method.empty()) { // a ticket may name none
        if (m_meeting->flag == meeting_flag_deleted && m_meeting->createtime != kOccurrenceOnly &&
            offered.type != meeting_type_appointment && m_meeting->meetingmethod != "CANCEL")
            offered.flag = meeting_flag_deleted;
        *m_meeting.GetBean() = offered;
    } else if (m_method == "CANCEL") {
        m_meeting->meetingmethod = m_method;
        m_meeting->occurrences = offered.occurrences;
        m_meeting->emailrecordid = offered.emailrecordid;
        m_meeting->inviter = offered.inviter;
        if (!offered.organizer.empty())
            m_meeting->organizer = offered.organizer;
        m_meeting->createtime = offered.createtime; // an update from before it may still come
        m_meeting->sequence = std::max(m_meeting->sequence, offered.sequence);
        m_meeting->flag = meeting_flag_deleted;
    } else {
        return false;
    }
    m_meeting.Update();
    return true;
}

void CMeetingIntake::StoreRule(const CCalEvent& event) {
    meeting_rule_ptr_t stored = m_calendar.QueryMeetingRuleBean(m_meeting->meetingid);
    const auto& written = event.GetRule();
    if (!written) {
        // Who was invited to some days of a series has a series of those: a rule that names none itself.
        const bool hasDays = m_meeting->createtime == kOccurrenceOnly &&
                             CountStanding(CChangedOccurrences(m_meeting->occurrences)) > 1;
        if (stored.IsValid())
            stored.Delete();
        if (hasDays) {
            CEMailMeetingRuleBean days;
            days.meetingid = m_meeting->meetingid;
            days.start = m_meeting->starttime;
            m_calendar.CreateMeetingRuleBean(days);
        }
        return;
    }
    CEMailMeetingRuleBean fresh;
    CEMailMeetingRuleBean& rule = stored.IsValid() ? *stored.GetBean() : fresh;
    rule.meetingid = m_meeting->meetingid;
    rule.freq = written->FREQ;
    rule.interval = written->INTERVAL;
    rule.count = written->COUNT;
    rule.start = m_meeting->starttime;
    rule.until = TimeHelper::PTimeToCTime(written->UNTIL);
    const auto parts = [](auto& of) {
        return std::tie(of.BYSECOND, of.BYMINUTE, of.BYHOUR, of.BYDAY, of.BYMONTHDAY, of.BYYEARDAY,
                        of.BYWEEKNO, of.BYMONTH, of.BYSETPOS, of.WKST);
    };
    parts(rule) = parts(*written);
    rule.rawInfo = written->raw;
    rule.clockchanges.clear();
    if (!event.IsAllDay()) { // whole days are local ones wherever they are shown
        ShiftRuleDays(rule, event.GetUtcDayShift());
        rule.clockchanges = FindClockChanges(event).GetText();
    }
    if (stored.IsValid())
        stored.Update();
    else
        m_calendar.CreateMeetingRuleBean(rule);
}

// By an invitation of somebody who stands lower. Those that attendees have sent themselves stay.
void CMeetingIntake::ForgetAnswersToldBefore() {
    if (IsAnswer(m_meeting->meetingmethod))
        return;
    for (auto& member : m_calendar.GetMeetingMembers(m_meeting->meetingid))
        if (member->emailrecordid == m_meeting->emailrecordid && member->syncflag == response_sync_none) {
            if (AsciiText::Lower(member->email) == m_ownAddress && member->response == "DECLINED")
                CalendarChanges::FollowAnswer(m_meeting, {});
            member.Delete();
        }
}

void CMeetingIntake::StoreAttendees(const CCalEvent& event, bool isChanged) {
    for (const auto& member : m_calendar.GetMeetingMembers(m_meeting->meetingid))
        m_members[AsciiText::Lower(member->email)] = member;

    // An older list brings nobody back whom a later one has left out, and neither does an answer to it.
    const bool isOutdated = (IsAnswer(m_method) ? m_time < m_meeting->createtime : !isChanged) &&
                            std::ranges::any_of(m_members, [](const auto& member) {
                                return member.second->required != attendee_unlisted;
                            });
    const bool isPersonsWord = m_source.isOwn && m_meeting->organizer == m_ownAddress;
    std::set<std::string> listed;
    for (const auto& attendee : event.GetAttendeeList()) {
        const std::string address = AddressOf(*attendee);
        const bool isOwn = address == m_ownAddress; // nobody answers for the person
        if (IsAnswer(m_method) && !m_source.isOwn && (isOwn || !SpeaksFor(address)))
            continue;
        if (isOutdated && !m_members.contains(address))
            continue;
        if (listed.size() >= kMostAttendees && !isOwn && !isPersonsWord)
            continue;
        listed.insert(address);
        StoreAttendee(address, *attendee);
    }

    for (auto member = m_members.begin(); member != m_members.end();) {
        if (isChanged && !listed.contains(member->first) && member->second->createtime < m_time) {
            member->second.Delete();
            member = m_members.erase(member);
        } else {
            ++member;
        }
    }

    if (!m_members.contains(m_ownAddress)) {
        CEMailMeetingResponseBean own = MakeMember(m_ownAddress);
        own.required = attendee_unlisted;
        m_calendar.CreateMeetingMemberBean(own);
    }
}

// What is said of single days gives way to whatever is said of the whole series.
// So answers to those are kept with a negative time.
int CMeetingIntake::GetAnswersTime() const {
    if (IsAnswer(m_method))
        return m_isOccurrence ? -m_time : m_time;
    return std::min(m_time, m_meeting->createtime);
}

void CMeetingIntake::StoreAttendee(const std::string& address, const ICNS::CCalUserInfo& attendee) {
    // Nobody else says "yes" for the person, whose own word may be older and yet be read later.
    const bool isForeignYes =
        address == m_ownAddress && !m_source.isOwn && CalendarChanges::IsYes(attendee.GetState());
    const auto fill = [&](CEMailMeetingResponseBean& member) {
        if (!isForeignYes) {
            member.response = attendee.GetState();
            member.createtime = GetAnswersTime();
        } else if (!CalendarChanges::IsYes(member.response)) {
            member.response = "NEEDS-ACTION";
            member.createtime = 0;
        }
        if (!IsAnswer(m_method) || member.required != attendee_optional) // answers seldom name a role
            member.required = attendee.IsRequired() ? attendee_required : attendee_optional;
        member.emailrecordid = m_source.mailId;
        member.syncflag = response_sync_none; // what was sent before counts no more
    };
    meeting_response_ptr_t& stored = m_members[address];
    if (!stored.IsValid()) {
        CEMailMeetingResponseBean member = MakeMember(address);
        fill(member);
        stored = m_calendar.CreateMeetingMemberBean(member);
    } else if (m_time < (m_isOccurrence ? std::abs(stored->createtime) : stored->createtime)) {
        if (address == m_ownAddress && stored->response == "DECLINED") // before the invitation was read
            CalendarChanges::FollowAnswer(m_meeting, stored->response);
        return;
    } else {
        fill(*stored.GetBean());
        stored.Update();
    }
    if (address == m_ownAddress && !m_source.isJunk)
        CalendarChanges::FollowAnswer(m_meeting, attendee.GetState());
}

CEMailMeetingResponseBean CMeetingIntake::MakeMember(const std::string& address) const {
    CEMailMeetingResponseBean member;
    member.email = address;
    member.meetingid = m_meeting->meetingid;
    member.createtime = GetAnswersTime();
    return member;
}

} // namespace Varnu::PluginNS
