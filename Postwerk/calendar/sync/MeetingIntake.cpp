#include "Postwerk/calendar/sync/MeetingIntake.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/format/StringFormatUtils.h"
#include "Postwerk/calendar/model/ReminderTimes.h"
#include "Postwerk/calendar/store/MeetingIds.h"
#include "Postwerk/calendar/sync/CalendarChanges.h"
#include "Postwerk/calendar/sync/MeetingAttendees.h"
#include "Postwerk/calendar/sync/SeriesRule.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "platform/json11/Json.h"

#include <algorithm>
#include <boost/date_time/posix_time/conversion.hpp>
#include <limits>

namespace Varnu::PluginNS {

using namespace EMailNS;
using ICNS::CCalEvent;

namespace {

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

bool TellsTheSame(const CEMailMeetingBean& one, const CEMailMeetingBean& other) {
    const auto facts = [](const CEMailMeetingBean& of) {
        return std::tie(of.meetingmethod, of.starttime, of.endtime, of.subject, of.address, of.summary,
                        of.organizer);
    };
    return facts(one) == facts(other);
}

// Some programs name no organizer in an answer, and its title begins with what was answered.
std::string TitleOf(const CMeetingWord& word) {
    const std::string& title = word.GetEvent().GetTopic();
    const std::size_t end = word.IsAnswer() && word.GetOrganizer().empty() ? title.find(": ") : title.npos;
    return end == title.npos ? title : title.substr(end + 2);
}

bool IsSameMessage(const CEMailMeetingBean& one, const CEMailMeetingBean& other) {
    return one.createtime == other.createtime && TellsTheSame(one, other);
}

// Calls visit(original, start before, start now) for each occurrence that has been moved or called off.
template <class Visit>
void ForNewlyMoved(const CEMailMeetingBean& meeting, const std::string& former, const Visit& visit) {
    const CChangedOccurrences dates(meeting.occurrences), known(former);
    for (const auto& [original, change] : dates.Get()) {
        const auto before = known.Get().find(original);
        const int start = before == known.Get().end() ? original : before->second.start;
        if (start != change.start)
            visit(original, start, change.start);
    }
}

// A reminder of an occurrence that has been moved or called off since, shown or not, becomes that of the next
// one: whoever reads it takes an original start that was left for the one that follows.
void RemindOfNext(CEMailMeetingBean& meeting, const std::string& former) {
    const int reminded = meeting.alerttime + meeting.alertlead;
    ForNewlyMoved(meeting, former, [&](int original, int before, int) {
        if (before != reminded || meeting.alerttime == 0)
            return;
        meeting.alerttime = ReminderTimes::First(original, meeting.alertlead);
        if (meeting.flag == meeting_flag_reminded)
            meeting.flag = meeting_flag_normal;
    });
}

// One that has become the next is announced before the one that was.
void RemindBefore(CEMailMeetingBean& meeting, int start) {
    if (start <= TimeHelper::Now() || meeting.alertlead == 0)
        return;
    const int alert = ReminderTimes::First(start, meeting.alertlead);
    meeting.alerttime = meeting.alerttime == 0 ? alert : std::min(meeting.alerttime, alert);
}

// When a mail came, by the server's clock. What lies in the trash ranks behind all that doesn't, and who has
// only cancelled behind whoever invites: both are negative.
int SinceOf(const CMeetingWord& word, const calendar_source_t& source) {
    const int date = source.liesWithOthers(source.mailId) ? 0 : source.date.value_or(0);
    if (date == 0 || (!word.IsCancellation() && !source.isInTrash))
        return date;
    return word.IsCancellation() ? -1 : date + std::numeric_limits<int>::min();
}

bool IsBefore(int since, int other) {
    return unsigned(since) < unsigned(other);
}

} // namespace

CMeetingIntake::CMeetingIntake(CCalendarDatabaseManager& calendar, const std::string& ownAddress,
                               calendar_source_t source)
    : m_calendar(calendar)
    , m_ownAddress(AsciiText::Lower(ownAddress))
    , m_source(std::move(source)) {}

meeting_ptr_t CMeetingIntake::Store(const std::string& ics) {
    auto word = CMeetingWord::Read(ics, m_source);
    if (!word)
        return {};
    m_speakers.DoubtSenderOf(FindOrganizer(*word));
    m_since = SinceOf(*word, m_source);
    m_id = FindId(*word);
    m_meeting = m_calendar.QueryMeetingBean(m_id);
    if (m_source.isOwn && word->GetEvent().GoesOn()) {
        if (!m_meeting.IsValid()) // whose invitation is read later
            m_meeting = CalendarChanges::GetUnseen(m_calendar, MeetingIds::OfLeftOut(m_id));
        AttendeesOf(*word).LeaveOutNamed(m_meeting->sequence > word->GetSequence());
        return {};
    }
    const bool wasOn = m_meeting.IsValid() && !IsOff(m_meeting->flag);
    m_isHeardAnew = !m_meeting.IsValid() && m_id != MeetingIds::UidOf(m_id);
    const meeting_ptr_t told = Hear(*word);
    if (m_staysApart)
        CalendarChanges::SetFlag(m_calendar, m_id, meeting_flag_deleted);
    else if (m_source.isInTrash && (!wasOn || m_isEarlier))
        CalendarChanges::PutInTrash(m_calendar, m_id, m_ownAddress);
    for (const std::string& sender : ListUnheard()) {
        auto apart = m_calendar.QueryMeetingBean(MeetingIds::BySender(m_id, sender));
        if (apart.IsValid() && (sender == m_speakers.GetSender() || IsOff(apart->flag)))
            apart.Delete();
    }
    return told;
}

std::set<std::string> CMeetingIntake::ListUnheard() const {
    if (!m_isHeardAnew)
        return {};
    return {m_speakers.GetSender(), m_formerInviter, m_meeting->organizer, m_ownAddress};
}

meeting_ptr_t CMeetingIntake::Hear(CMeetingWord& word) {
    if (!m_meeting.IsValid() || !m_meeting->bAllDay)
        word.PlaceDates([&](int midnight) { return SeriesRule::FindStartAfter(m_calendar, m_id, midnight); });
    if (!m_meeting.IsValid() && word.GetKind() == word_kind_t::Proposal)
        return BeginWithProposal(word);
    if (!m_meeting.IsValid())
        Begin(word);
    else if (m_source.liesWithOthers(m_source.mailId) && !IsFromOthers())
        return m_meeting; // it may bear any sender's name, and changes only what came from there, too
    else if (m_source.isJunk)
        FollowIntoJunk(word);
    else if (m_meeting->flag == meeting_flag_junk && m_meeting->organizer == m_ownAddress && word.IsAnswer())
        BeginAnew(word); // only the first answer to the person's own meeting was junk
    else if (word.GetKind() == word_kind_t::Proposal)
        return KeepProposal(word);
    else if (word.IsAnswer() && m_source.isOwn && word.GetTime() > m_meeting->createtime &&
             AnswersFormerTime(word))
        return m_meeting; // it had to wait for the line
    else if (word.IsAnswer() && m_source.isOwn && TurnToAnswered(word))
        HearAttendee(word);
    else if (word.IsAnswer() && !m_source.isOwn && !HasDatesOnly() &&
             (word.IsOfDates() || AnswersFormerTime(word)))
        return KeepAnswerToTime(word);
    else if (word.IsAnswer() && AnswersNewTime(word))
        return HearOfNewTime(word);
    else if (word.IsAnswer())
        HearAttendee(word);
    else
        HearOrganizer(word);
    if (HasDatesOnly() && !IsAnswer(m_meeting->meetingmethod))
        FollowDates(word);
    return m_meeting;
}

// That mail may have been moved since, or deleted.
bool CMeetingIntake::IsFromOthers() const {
    const int mail = m_meeting->emailrecordid;
    return m_source.senderOf(mail) ? m_source.liesWithOthers(mail) : m_meeting->fromothers != 0;
}

// Who invites in their own name, or in nobody's, has a meeting of their own, though its id may be that of
// somebody else's.
std::string CMeetingIntake::FindId(const CMeetingWord& word) const {
    const std::string uid = MeetingIds::UidOf(word.GetEvent().GetUID()), organizer = word.GetOrganizer();
    const std::string ownId = MeetingIds::WithOrganizer(uid, organizer);
    if (m_calendar.QueryMeetingBean(ownId).IsValid())
        return ownId;
    const meeting_ptr_t known = m_calendar.QueryMeetingBean(uid);
    // Of what the person has made elsewhere, only the answers may come here. Every guest has its id.
    const bool isPersons =
        known.IsValid() && known->organizer == m_ownAddress && IsAnswer(known->meetingmethod);
    if (isPersons && !m_source.isOwn && !m_source.isJunk && !IsAnswer(word.GetMethod()))
        return MeetingIds::WithOrganizer(uid, FindOrganizer(word));
    if (!known.IsValid() || known->organizer == organizer || organizer == m_ownAddress || word.IsAnswer() ||
        m_source.isJunk || (organizer.empty() && m_source.isOwn))
        return uid;
    const speaker_t speaker = m_speakers.OfStored(*known.GetBean());
    return speaker.standing > standing_t::Attendee && speaker.address != m_speakers.GetSender() ? ownId : uid;
}

// Who forges a word has the meeting's id from the true one, so they come later.
bool CMeetingIntake::CameBefore(const CEMailMeetingBean& stored) const {
    return m_since != 0 && IsBefore(m_since, stored.invitersince);
}

CEMailMeetingBean CMeetingIntake::MakeRow(const CMeetingWord& word, const CChangedOccurrences& dates) const {
    const CCalEvent& event = word.GetEvent();
    CEMailMeetingBean meeting;
    meeting.SetContext(m_calendar.GetContext());
    meeting.meetingid = m_id;
    meeting.meetingmethod = word.GetMethod();
    meeting.subject = word.Shorten(TitleOf(word));
    meeting.address = word.Shorten(event.GetAddress());
    meeting.starttime = TimeHelper::PTimeToCTime(event.GetStartTime());
    meeting.endtime = TimeHelper::PTimeToCTime(event.GetEndTime());
    meeting.organizer = FindOrganizer(word);
    meeting.createtime = word.IsOfDates() ? kDatesOnly : word.GetTime();
    meeting.sequence = word.GetSequence();
    meeting.summary = word.Shorten(StringFormatUtils::FormatCalendarPlainText(event.GetDescription()));
    meeting.emailrecordid = m_source.mailId;
    meeting.inviter = m_speakers.GetSender();
    meeting.fromothers = m_source.liesWithOthers(m_source.mailId);
    meeting.invitersince = m_since;
    meeting.alertlead =
        LeadOf(event, word.IsWrittenHere() || m_source.context.type == meeting_type_appointment);
    meeting.alerttime = meeting.alertlead ? ReminderTimes::First(meeting.starttime, meeting.alertlead) : 0;
    meeting.flag = m_source.isJunk                               ? meeting_flag_junk
                   : word.GetKind() == word_kind_t::Cancellation ? meeting_flag_deleted
                                                                 : meeting_flag_normal;
    meeting.bAllDay = event.IsAllDay();
    meeting.type = m_source.context.type;
    meeting.linkEmailId = m_source.context.linkEmailId;
    meeting.rawinfo = m_source.context.rawinfo;
    if (const int others = word.CountOthers(); others > 0 && meeting.rawinfo.empty())
        meeting.rawinfo = json11::Json(json11::Json::object{{"others", others}}).dump();
    meeting.occurrences = dates.GetText();
    return meeting;
}

// Anybody can name the person as the organizer, who then is whoever has sent the invitation. An answer may be
// to a meeting that the person has made elsewhere, and needn't name the person, unless somebody passes it on.
std::string CMeetingIntake::FindOrganizer(const CMeetingWord& word) const {
    const std::string named = word.GetOrganizer();
    if (named.empty() && word.IsAnswer() && !m_source.isOwn && !m_source.isPassedOn)
        return m_ownAddress;
    if (named != m_ownAddress || m_source.isOwn || word.IsAnswer())
        return named;
    const std::string sender = m_source.senderOf(m_source.mailId).value_or(named);
    return sender == kNoAddress ? "" : sender;
}

CMeetingAttendees CMeetingIntake::AttendeesOf(const CMeetingWord& word) {
    return {m_calendar, m_ownAddress, m_source, word, m_meeting};
}

// The first word on a meeting, whoever says what: another may be read later.
void CMeetingIntake::Begin(const CMeetingWord& word) {
    CChangedOccurrences dates;
    word.TellDates(dates, m_speakers.GetSender());
    m_meeting = m_calendar.CreateMeetingBean(MakeRow(word, dates));
    SeriesRule::Follow(m_calendar, *m_meeting.GetBean(), word.GetEvent());
    CMeetingAttendees attendees = AttendeesOf(word);
    attendees.AddFrom(MeetingIds::OfEarlyAnswers(m_id));
    attendees.Follow(!word.IsAnswer());
}

void CMeetingIntake::BeginAnew(const CMeetingWord& word) {
    m_meeting.Delete();
    Begin(word);
    m_isHeardAnew = true;
}

// It is no meeting, and the invitation may be read later, or never: a web calendar's lies in no mailbox.
// Until then the answer is kept by a row that is never shown.
meeting_ptr_t CMeetingIntake::BeginWithProposal(const CMeetingWord& word) {
    if (word.IsOfDates() || m_source.isJunk || m_source.liesWithOthers(m_source.mailId))
        return KeepProposal(word);
    m_meeting = CalendarChanges::GetUnseen(m_calendar, MeetingIds::OfEarlyAnswers(m_id));
    AttendeesOf(word).Follow(false);
    m_meeting = {};
    return KeepProposal(word);
}

// Another device may have filed the invitation there, which then comes as a new mail. All else may be forged.
void CMeetingIntake::FollowIntoJunk(const CMeetingWord& word) {
    if (HasDatesOnly() || m_source.senderOf(m_meeting->emailrecordid) ||
        !IsSameMessage(MakeRow(word, CChangedOccurrences()), *m_meeting.GetBean()))
        return;
    MoveToMail();
    CalendarChanges::PutInJunk(m_calendar, m_meeting->meetingid, m_source.mailId, m_ownAddress);
}

// Something else tells of it, too.
void CMeetingIntake::TakeFromTrash() {
    if (m_source.isInTrash || m_meeting->flag != meeting_flag_trash)
        return;
    m_meeting->flag = meeting_flag_normal;
    m_meeting.Update();
}

void CMeetingIntake::HearAttendee(const CMeetingWord& word) {
    CChangedOccurrences dates(m_meeting->occurrences);
    if (word.TellDates(dates, m_speakers.GetSender()))
        ChangeDates(dates, word.GetTime());
    if (!m_source.isOwn || !word.Declines())
        TakeFromTrash();
    if (!word.IsOfDates() || HasDatesOnly()) // the row of an attendee has one answer for all of a series
        AttendeesOf(word).Follow(false);
}

// The time or place that an attendee would like better, for the card of that mail alone.
meeting_ptr_t CMeetingIntake::KeepProposal(const CMeetingWord& word) {
    if (m_meeting.IsValid() && !word.IsOfDates())
        HearAttendee(word);
    return KeepForMail(MakeRow(word, CChangedOccurrences()), std::to_string(word.GetTime()));
}

// The attendee hadn't read yet that the meeting was moved.
bool CMeetingIntake::AnswersFormerTime(const CMeetingWord& word) const {
    const auto start = word.GetEvent().GetStartTime();
    return !word.IsOfDates() && !HasDatesOnly() && !start.is_special() &&
           WasMoved({word.GetSequence(), TimeHelper::PTimeToCTime(start)},
                    {m_meeting->sequence, m_meeting->starttime}, m_meeting->bAllDay);
}

// Who else has named that time: an assistant may have moved the meeting, or another guest have suggested it.
bool CMeetingIntake::TurnToAnswered(const CMeetingWord& word) {
    const auto start = word.GetEvent().GetStartTime();
    if (word.IsOfDates() || HasDatesOnly() || start.is_special() || AnswersFormerTime(word) ||
        TimeHelper::PTimeToCTime(start) == m_meeting->starttime)
        return false;
    auto answered = m_calendar.ListProposed(m_id);
    std::erase_if(answered, [time = TimeHelper::PTimeToCTime(start)](const meeting_ptr_t& said) {
        return said->starttime != time;
    });
    if (answered.empty())
        return false;
    // Another guest may have repeated the time, with a place of their own. 0: nobody knows when.
    m_meeting = *std::ranges::min_element(
        answered, {}, [](const meeting_ptr_t& said) { return unsigned(said->invitersince) - 1; });
    return true;
}

// Nothing but answers has told of the meeting, and it was moved since the first.
bool CMeetingIntake::AnswersNewTime(const CMeetingWord& word) const {
    const auto start = word.GetEvent().GetStartTime();
    return IsAnswer(m_meeting->meetingmethod) && !word.IsOfDates() && !HasDatesOnly() &&
           !start.is_special() &&
           WasMoved({m_meeting->sequence, m_meeting->starttime},
                    {word.GetSequence(), TimeHelper::PTimeToCTime(start)}, m_meeting->bAllDay);
}

// Only whoever has told of the former time moves the meeting.
meeting_ptr_t CMeetingIntake::HearOfNewTime(const CMeetingWord& word) {
    if (m_meeting->inviter == m_speakers.GetSender()) {
        Replace(word, MakeRow(word, CChangedOccurrences(m_meeting->occurrences)));
        return m_meeting;
    }
    HearAttendee(word);
    return KeepAnswerToTime(word);
}

// The row of an attendee has one answer, to all of a series and to the time at which it stands. The meeting's
// card would tell that time, or the first date.
meeting_ptr_t CMeetingIntake::KeepAnswerToTime(const CMeetingWord& word) {
    CEMailMeetingBean answer = MakeRow(word, CChangedOccurrences());
    if (word.GetEvent().GetStartTime().is_special())
        return m_meeting;
    answer.subject = m_meeting->subject;
    answer.address = m_meeting->address;
    answer.organizer = m_meeting->organizer;
    answer.summary.clear();
    m_meeting = KeepForMail(answer, std::to_string(word.GetTime()) + " " + std::to_string(answer.starttime));
    AttendeesOf(word).Follow(false);
    return m_meeting;
}

// It stands in the card of that mail, and never in the calendar.
meeting_ptr_t CMeetingIntake::KeepForMail(CEMailMeetingBean said, const std::string& mark) {
    said.meetingid = MeetingIds::WithOrganizer(MeetingIds::UidOf(m_id), m_speakers.GetSender() + " " + mark);
    said.flag = meeting_flag_deleted;
    said.alerttime = 0;
    const meeting_ptr_t known = m_calendar.QueryMeetingBean(said.meetingid);
    return known.IsValid() ? known : m_calendar.CreateMeetingBean(said);
}

// An assistant, or a calendar's own address, may have invited before the organizer wrote. Of these two the
// later word counts.
std::partial_ordering CMeetingIntake::Weigh(const CMeetingWord& word) const {
    const CEMailMeetingBean& stored = *m_meeting.GetBean();
    // A service needn't repeat who invites when it cancels.
    const bool isBrief = word.IsCancellation() && word.GetOrganizer().empty() && !m_source.isPassedOn;
    const speaker_t now = m_speakers.OfText(isBrief ? stored.organizer : word.GetOrganizer(), stored),
                    before = m_speakers.OfStored(stored);
    // Anybody on a mailing list could move or cancel a friend's meeting that has come by the list.
    const auto authorOf = [&](int mailId) {
        const std::string author = m_source.authorOf(mailId);
        return author == stored.organizer ? "" : author;
    };
    if (now.standing == standing_t::Deputy && now.address == before.address &&
        authorOf(m_source.mailId) != authorOf(stored.emailrecordid))
        return std::partial_ordering::unordered;
    if (now.address == kNoAddress && before.address == kNoAddress && IsByAnotherUnknown(word))
        return std::partial_ordering::unordered;
    if (now.address == before.address || HasOnlyPassedOn(word, std::min(now, before).address))
        return now <=> before;
    bool areBothFollowed = false;
    if (now.standing == standing_t::Deputy && before.standing == standing_t::Organizer)
        areBothFollowed = word.GetTime() > stored.createtime &&
                          m_source.hasWrittenAlone(now.address, m_id, stored.invitersince);
    else if (now.standing == standing_t::Organizer && before.standing == standing_t::Deputy)
        areBothFollowed = word.GetTime() < stored.createtime && stored.invitersince != 0 &&
                          IsBefore(stored.invitersince, m_since);
    return areBothFollowed ? std::partial_ordering::equivalent : now <=> before;
}

// A guest elsewhere. An assistant, who is a colleague of the organizer's, may come, too.
bool CMeetingIntake::HasOnlyPassedOn(const CMeetingWord& word, const std::string& sender) const {
    const auto isSender = [&](const auto& member) { return member->email == sender; };
    return !AreColleagues(sender, m_meeting->organizer) &&
           (word.ListAttendees().contains(sender) ||
            std::ranges::any_of(m_calendar.GetMeetingMembers(m_id), isSender));
}

// Several may pass on files with one id, and only their mails tell who. One that was moved comes as a new
// mail.
bool CMeetingIntake::IsByAnotherUnknown(const CMeetingWord& word) const {
    const auto former = m_source.senderOf(m_meeting->emailrecordid);
    return former ? former != m_source.senderOf(m_source.mailId)
                  : !IsSameMessage(MakeRow(word, CChangedOccurrences()), *m_meeting.GetBean());
}

// The organizer's word was read first.
void CMeetingIntake::FollowFirstInviter(const CMeetingWord& word) {
    if (m_meeting->organizer == m_ownAddress || word.GetKind() != word_kind_t::Invitation ||
        !CameBefore(*m_meeting.GetBean()))
        return;
    m_meeting->invitersince = m_since;
    m_meeting.Update();
    m_isHeardAnew = true;
}

void CMeetingIntake::HearOrganizer(const CMeetingWord& word) {
    const CEMailMeetingBean& stored = *m_meeting.GetBean();
    const std::partial_ordering weight = Weigh(word);
    if (!(weight >= 0)) {
        const bool isSinceKnown = stored.invitersince != 0;
        m_isEarlier = !(weight < 0) && word.GetKind() != word_kind_t::Other && CameBefore(stored);
        m_isHeardAnew = m_isEarlier || ((weight < 0 || !isSinceKnown) && BringsTheirSeries(word));
        if (!m_isHeardAnew) {
            if (weight < 0)
                FollowFirstInviter(word);
            // The organizer has spoken since, or is the person.
            const bool isOutdated =
                weight < 0 && (stored.organizer == m_ownAddress || word.GetTime() <= stored.createtime);
            if (!m_isHeardAnew && !isOutdated && !IsRepeated(word))
                HearApart(word);
            return;
        }
    }
    m_isOverruled = weight > 0 || m_isEarlier;
    if (m_isOverruled)
        m_formerInviter = stored.inviter;
    if (m_isEarlier) {
        m_meeting->createtime = kDatesOnly; // so whatever this word tells of replaces it
        m_meeting->sequence = -1;
    } else if (weight == 0) {
        m_since = std::min(m_since, stored.invitersince, IsBefore);
        if (std::exchange(m_meeting->invitersince, m_since) != m_since)
            m_meeting.Update();
    }
    const bool isOfSameMail =
        m_source.mailId != stored.emailrecordid && m_source.copies.contains(stored.emailrecordid);
    if (isOfSameMail && !m_isOverruled)
        return AttendeesOf(word).AddMissing();
    if (word.GetKind() == word_kind_t::Invitation && !word.IsCancellation())
        TakeFromTrash();
    if (stored.flag == meeting_flag_junk) {
        BeginAnew(word);
    } else if (word.MayGoOnForOthers() && AttendeesOf(word).TakeOffNamed()) {
        return;
    } else if (word.IsOfDates()) {
        HearOfDates(word);
    } else {
        DropApart(word);
        HearOfWhole(word);
    }
}

// What an assistant has said, and the person has accepted, gives way to what the organizer says after it.
void CMeetingIntake::DropApart(const CMeetingWord& word) {
    if (word.GetKind() == word_kind_t::Other || m_source.mailId == 0)
        return;
    const speaker_t now = m_speakers.OfText(word.GetOrganizer(), *m_meeting.GetBean());
    for (auto& apart : m_calendar.ListProposed(m_id))
        if (apart->meetingid != m_id && apart->organizer == m_meeting->organizer && !IsOff(apart->flag) &&
            apart->createtime < word.GetTime() && m_speakers.OfStored(*apart.GetBean()) < now) {
            apart.Delete();
            m_isHeardAnew = true; // the person's answer to it holds where the time is the same
        }
}

// A service may send its reminders from another address.
bool CMeetingIntake::IsRepeated(const CMeetingWord& word) const {
    CChangedOccurrences dates;
    word.TellDates(dates, m_speakers.GetSender());
    const CEMailMeetingBean said = MakeRow(word, dates), &stored = *m_meeting.GetBean();
    const auto rule = word.GetEvent().GetRule();
    return !word.IsCancellation() && TellsTheSame(said, stored) && said.bAllDay == stored.bAllDay &&
           dates.SaysTheSameAs(CChangedOccurrences(stored.occurrences)) &&
           SeriesRule::GetWritten(m_calendar, m_id) == (rule ? rule->raw : "");
}

// Nobody knows whose meeting it is. Each sender's mails tell what that sender says, and the calendar has only
// what the first one does, unless the person accepts the other, too.
void CMeetingIntake::HearApart(const CMeetingWord& word) {
    const std::string ownId = MeetingIds::BySender(m_id, m_speakers.GetSender());
    if (m_id == ownId) // an older row of the same sender's, who wasn't known then
        return;
    m_id = ownId;
    m_meeting = m_calendar.QueryMeetingBean(m_id);
    m_staysApart = !m_meeting.IsValid() || IsOff(m_meeting->flag);
    if (m_meeting.IsValid())
        HearOrganizer(word);
    else
        Begin(word);
}

// Single dates were told of by somebody else, as the organizer moves one of a series that an assistant has
// invited to. The newest mail may be read first.
bool CMeetingIntake::BringsTheirSeries(const CMeetingWord& word) const {
    const CChangedOccurrences dates(m_meeting->occurrences);
    return HasDatesOnly() && m_meeting->organizer != m_ownAddress && !word.IsOfDates() &&
           word.GetKind() == word_kind_t::Invitation &&
           std::ranges::all_of(dates.GetTold(),
                               [&](const auto& one) { return one.second.told > word.GetTime(); });
}

// Nobody would have heard the others after this word. Where they have told of a date last, what the speaker
// has said of it is to be read again.
CChangedOccurrences CMeetingIntake::TakeDatesToldBefore(const CMeetingWord& word) {
    CChangedOccurrences dates(m_meeting->occurrences);
    if (HasDatesOnly() && m_isOverruled) {
        dates.ForgetOrganizer();
        m_isHeardAnew = true;
    } else if (m_isOverruled && !word.IsOfDates() && word.GetKind() != word_kind_t::Other &&
               dates.ForgetOthersThan(m_speakers.GetSender())) {
        m_isHeardAnew = true;
    }
    return dates;
}

void CMeetingIntake::HearOfDates(const CMeetingWord& word) {
    CChangedOccurrences dates = TakeDatesToldBefore(word);
    if (HasDatesOnly() && IsKnownDate(word, dates))
        return MoveToMail();
    // An invitation to another date doesn't bring back those that the person has taken off together.
    if (HasDatesOnly() && m_meeting->flag == meeting_flag_deleted && dates.CountStanding() > 0)
        dates.CancelAll();
    const bool isNews = word.TellDates(dates, m_speakers.GetSender());
    if (!HasDatesOnly() || (word.IsCancellation() && dates.CountStanding() > 0)) {
        if (isNews) {
            ChangeDates(dates, word.GetTime());
        } else if (m_meeting->occurrences != dates.GetText()) { // its mail was moved and comes as a new one
            m_meeting->occurrences = dates.GetText();
            m_meeting.Update();
        }
        return;
    }
    CEMailMeetingBean said = MakeRow(word, dates);
    if (dates.CountStanding() > 1 && m_meeting->alerttime != 0)
        said.alerttime = std::min(said.alerttime, m_meeting->alerttime);
    Replace(word, said);
}

// A meeting of which only single dates are known is told by the first that is left.
void CMeetingIntake::FollowDates(const CMeetingWord& word) {
    const CChangedOccurrences dates(m_meeting->occurrences);
    std::map<int, int> lengths; // by the starts of those that are left
    for (const auto& one : dates.Get())
        if (one.second.start != 0)
            lengths[one.second.start] = one.second.length;
    if (!lengths.empty()) {
        const int former = m_meeting->starttime, lead = m_meeting->alertlead;
        const auto [start, length] = *lengths.begin();
        if (!lengths.contains(former) && m_meeting->alerttime == ReminderTimes::First(former, lead)) {
            const auto next = lengths.upper_bound(former);
            m_meeting->alerttime = next == lengths.end() ? 0 : ReminderTimes::First(next->first, lead);
        }
        if (start != former) {
            m_meeting->endtime = start + (length != 0 ? length : m_meeting->endtime - former);
            m_meeting->starttime = start;
            m_meeting.Update();
        }
        SeriesRule::FollowDates(m_calendar, *m_meeting.GetBean());
    }
    AttendeesOf(word).FollowAnswersToDates();
}

// It comes again when its mail is moved to another folder. What the person has done since stays.
bool CMeetingIntake::IsKnownDate(const CMeetingWord& word, const CChangedOccurrences& dates) const {
    const auto date = word.GetEvent().GetOccurrence();
    if (m_source.mailId == 0 || word.IsCancellation() || date.is_special())
        return false;
    const auto known = dates.GetTold().find(TimeHelper::PTimeToCTime(date));
    return known != dates.GetTold().end() && known->second.told >= word.GetTime();
}

void CMeetingIntake::MoveToMail() {
    m_meeting->emailrecordid = m_source.mailId;
    m_meeting->fromothers = m_source.liesWithOthers(m_source.mailId);
    m_meeting.Update();
}

void CMeetingIntake::ChangeDates(const CChangedOccurrences& dates, int time) {
    const std::string former = std::exchange(m_meeting->occurrences, dates.GetText());
    RemindOfNext(*m_meeting.GetBean(), former);
    for (const auto& [original, change] : dates.Get())
        if (change.told == time)
            RemindBefore(*m_meeting.GetBean(), change.start);
    m_meeting.Update();
}

// What was named by its midnight has been taken for one that only changes within its day, or has kept that
// name.
void CMeetingIntake::PlaceDates(const CMeetingWord& word, CChangedOccurrences& dates) const {
    const CCalEvent& event = word.GetEvent();
    if (!event.GetRule() || event.IsAllDay() || event.GetStartTime().is_special())
        return;
    const auto onDayOf = [&](int time) {
        return TimeHelper::PTimeToCTime(event.GetStartOnDayOf(boost::posix_time::from_time_t(time)));
    };
    dates.Rename([&](int original, int start) {
        const int byRule = onDayOf(original);
        const bool isMidnight = onDayOf(original - 1) != byRule;
        return original == start || isMidnight ? byRule : original;
    });
}

void CMeetingIntake::HearOfWhole(const CMeetingWord& word) {
    if (word.GetKind() == word_kind_t::Invitation && m_meeting->meetingmethod == "CANCEL" &&
        AttendeesOf(word).GoesOnWithoutSome()) {
        m_meeting->createtime = kDatesOnly; // so the invitation replaces it, though it is older
        m_meeting->sequence = -1;
    }
    CChangedOccurrences dates = TakeDatesToldBefore(word);
    if (HasDatesOnly())
        PlaceDates(word, dates);
    word.TellDates(dates, m_speakers.GetSender());
    const CEMailMeetingBean said = MakeRow(word, dates);
    // A server may have held back the first mail of somebody new, and let the correction pass.
    if (!m_isOverruled && m_source.mailId != 0 && said.sequence >= 0 && said.sequence < m_meeting->sequence)
        return;
    // A mail that was moved comes as a new one. What the person has done since stays.
    if (!m_isOverruled && m_source.mailId != 0 && IsSameMessage(said, *m_meeting.GetBean()) &&
        HasRuleOf(word)) {
        m_meeting->inviter = m_speakers.GetSender();
        m_meeting->invitersince = m_since;
        if (!m_source.guests.empty()) // another may have become known since
            AttendeesOf(word).Follow(true);
        return MoveToMail();
    }
    Replace(word, said);
}

bool CMeetingIntake::HasRuleOf(const CMeetingWord& word) const {
    return SeriesRule::GetWritten(m_calendar, m_meeting->meetingid) == word.GetRule();
}

// What is older than the stored row leaves it as it is, and may only know more attendees.
void CMeetingIntake::Replace(const CMeetingWord& word, CEMailMeetingBean said) {
    CMeetingAttendees attendees = AttendeesOf(word);
    if (m_isOverruled && !IsAnswer(m_meeting->meetingmethod))
        attendees.ForgetAnswersOfInvitation();
    else if (m_meeting->meetingmethod != "CANCEL" && said.starttime == m_meeting->starttime &&
             said.endtime == m_meeting->endtime && HasRuleOf(word))
        attendees.KeepOwnAnswer();
    const bool countsMore = m_meeting->sequence >= 0 && said.sequence > m_meeting->sequence;
    const bool isOlder =
        !m_isOverruled && !countsMore && m_source.mailId != 0 && said.createtime < m_meeting->createtime;
    const bool isChanged = !isOlder && word.GetKind() != word_kind_t::Other;
    if (isChanged && m_isOverruled &&
        m_speakers.OfStored(*m_meeting.GetBean()).standing == standing_t::Deputy) {
        said.invitersince = std::min(said.invitersince, m_meeting->invitersince, IsBefore);
        if (said.createtime < m_meeting->createtime) // a later word of the organizer's may have given way
            m_isHeardAnew = true;
    }
    if (isChanged) {
        if (word.GetKind() == word_kind_t::Cancellation && !m_isEarlier)
            Cancel(said);
        else
            TakeOver(said, HasRuleOf(word));
        m_meeting.Update();
        SeriesRule::Follow(m_calendar, *m_meeting.GetBean(), word.GetEvent());
    }
    attendees.Follow(isChanged && !word.IsAnswer());
}

void CMeetingIntake::TakeOver(CEMailMeetingBean said, bool hasSameRule) {
    // What the person has answered is not asked again because a text has changed.
    if (hasSameRule && said.starttime == m_meeting->starttime && said.alertlead == m_meeting->alertlead) {
        said.alerttime = m_meeting->alerttime;
        said.snoozed = m_meeting->snoozed;
        if (m_meeting->flag == meeting_flag_reminded)
            said.flag = meeting_flag_reminded;
        RemindOfNext(said, m_meeting->occurrences);
        ForNewlyMoved(said, m_meeting->occurrences, [&](int, int, int start) { RemindBefore(said, start); });
    }
    // What the person has taken off stays so, while what was cancelled may be held after all.
    if (m_meeting->flag == meeting_flag_deleted && !HasDatesOnly() && said.type != meeting_type_appointment &&
        m_meeting->meetingmethod != "CANCEL")
        said.flag = meeting_flag_deleted;
    *m_meeting.GetBean() = said;
}

// The subject and the times stay: a cancellation needn't repeat them.
void CMeetingIntake::Cancel(const CEMailMeetingBean& said) {
    if (IsAnswer(m_meeting->meetingmethod) && !said.subject.empty())
        m_meeting->subject = said.subject; // an answer's title may begin with what was answered
    m_meeting->meetingmethod = said.meetingmethod;
    m_meeting->occurrences = said.occurrences;
    m_meeting->emailrecordid = said.emailrecordid;
    m_meeting->inviter = said.inviter;
    m_meeting->fromothers = said.fromothers;
    m_meeting->invitersince = said.invitersince;
    if (!said.organizer.empty())
        m_meeting->organizer = said.organizer;
    m_meeting->createtime = said.createtime; // an update from before it may still come
    m_meeting->sequence = std::max(m_meeting->sequence, said.sequence);
    m_meeting->flag = meeting_flag_deleted;
}

} // namespace Varnu::PluginNS
