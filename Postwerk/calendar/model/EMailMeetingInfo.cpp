/*
 * Answers what the calendar asks about one meeting, from its database row and the changes to
 * single occurrences that the row carries as text. Stored times of whole days are first turned
 * into the days of the present time zone, and changed occurrences are then looked up by their new
 * start. Rule, members and own member are fetched at the first request and kept. The facts of
 * changed occurrences are kept as well, but are built again when the start has moved or after
 * Reload.
 */
#include "Postwerk/calendar/model/EMailMeetingInfo.h"

#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/calendar/model/EMailMeetingRuleInfo.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/calendar/model/RuleText.h"
#include "Postwerk/calendar/store/CalendarDatabaseManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/notify/AppActions.h"
#include "platform/json11/ParseOrNull.h"

#include <algorithm>
#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

using namespace MeetingTexts;

namespace {

// In seconds; a stranger's may be longer than all times that are known here.
std::int64_t LengthOf(const CEMailMeetingInfo& meeting) {
    // Widened before the subtraction, as the difference of two ints may not fit into an int.
    return std::int64_t(meeting.GetEndTime()) - meeting.GetStartTime();
}

// Among whole days. One of them may have been given a time; the others are moved by their stored midnight.
int StartAmongDays(const CChangedOccurrences::change_t& change) {
    // A day on which the clocks go forward is an hour short, so a length counts as a time of day
    // only when it is below that. An hour's length leads to the midnight before the start; 0 means
    // that no length was given.
    constexpr int kShortestDay = LocalDays::kSeconds - 3600;
    const bool hasTime = change.length > 0 && change.length < kShortestDay;
    return hasTime ? LocalDays::Start(LocalDays::Of(change.start)) : LocalDays::StartHere(change.start);
}

} // namespace

meeting_info_ptr CEMailMeetingInfo::CreateNew(const boost::shared_ptr<CEMailContext>& context,
                                              const row_t& row) {
    return boost::make_shared<CEMailMeetingInfo>(context, row);
}

int CEMailMeetingInfo::__ByTheClock(int time) const {
    // Whole days are stored as a moment, and that moment need not be midnight in the present zone.
    return IsAllDay() ? LocalDays::StartHere(time) : time;
}

int CEMailMeetingInfo::__StartOf(const CChangedOccurrences::change_t& change) const {
    // A start of 0 is a mark that there is no new time, and must not be moved to some midnight.
    return IsAllDay() && change.start != 0 ? StartAmongDays(change) : change.start;
}

std::set<int> CEMailMeetingInfo::GetStartTimes(int from, int to) {
    const auto rule = GetRule();
    // Without a rule the one start is returned even when it lies outside the range.
    return rule ? rule->GetStartTimes(from, to) : std::set{GetStartTime()};
}

std::map<int, int> CEMailMeetingInfo::GetChangedOccurrences() const {
    std::map<int, int> changed;
    const CChangedOccurrences told(m_row->occurrences);
    for (const auto& [original, change] : told.Get())
        changed[__ByTheClock(original)] = __StartOf(change);
    return changed;
}

// Finds the occurrence that a mail speaks of by the mail's time, and asks for the mail's id only
// when several fit. With the series last changed at 1000, a mail of 1200 needs an entry told at
// 1200; one of 900 needs an entry whose alone is 900 and which has no new start.
std::optional<std::pair<int, int>> CEMailMeetingInfo::FindOccurrenceToldBy(int mailId, int time) const {
    if (mailId == GetEMailRecordId()) // which tells of the whole series
        return std::nullopt;
    auto told = CChangedOccurrences(m_row->occurrences).GetTold();
    // A word on the whole series also names occurrences, and may have moved them since. Who joins a series
    // gets its moved ones in mails of the same second.
    const int series = GetLastModifiedTime();
    const auto isMeant = [=](const auto& one) {
        return time > series ? one.second.told == time
                             : one.second.alone == time && (one.second.start == 0 || time == series);
    };
    std::erase_if(told, std::not_fn(isMeant));
    if (told.size() > 1)
        std::erase_if(told, [=](const auto& one) { return one.second.mail != mailId; });
    // Without the time of the series' last change, or unless exactly one entry is left, there is
    // no answer rather than a guess.
    if (GetLastModifiedTime() == 0 || told.size() != 1)
        return std::nullopt;
    const auto& [original, change] = *told.begin();
    return std::pair(__ByTheClock(original), __StartOf(change));
}

int CEMailMeetingInfo::GetAlertTime() {
    // 0 means no reminder. A snoozed one is a moment by itself and isn't tied to the start of a
    // day.
    if (m_row->alerttime == 0 || m_row->snoozed)
        return m_row->alerttime;
    // The start is moved, not the alert, so the lead stays the same: with alert 9100 and lead 900
    // the start is 10000; if that day begins here at 13600, the alert is at 12700.
    const int start = __ByTheClock(m_row->alerttime + m_row->alertlead), time = start - m_row->alertlead;
    const auto rule = m_row->occurrences.empty() ? nullptr : GetRule();
    // An occurrence that was moved away or dropped leaves its reminder without a meeting, so the
    // next start takes its place. Where no occurrence has changed, the rule needn't be loaded.
    return rule && rule->IsVacated(start) ? ReminderTimes::Next(GetStarts(), m_row->alertlead, time) : time;
}

ReminderTimes::reminder_t CEMailMeetingInfo::GetReminder() {
    return {GetAlertTime(), m_row->alertlead, !NeedRemind(),
            LastsDays() ? LocalDays::ClampTime(LengthOf(*this)) : 0};
}

bool CEMailMeetingInfo::LastsDays() const {
    return IsAllDay() || LengthOf(*this) >= LocalDays::kSeconds;
}

// Every look at the calendar asks for each occurrence. Whole days begin elsewhere after a journey.
const std::map<int, CChangedOccurrences::change_t>& CEMailMeetingInfo::__OwnFacts() const {
    // Stores the present start and compares the earlier one with it. While they are equal the map
    // isn't touched, so the callers below may call this twice and compare the iterators.
    if (std::exchange(m_factsAsOf, GetStartTime()) == GetStartTime())
        return m_ownFacts;
    m_ownFacts.clear();
    const CChangedOccurrences told(m_row->occurrences);
    for (const auto& [original, change] : told.Get())
        if (change.start != 0)
            m_ownFacts[__StartOf(change)] = change;
    return m_ownFacts;
}

std::string CEMailMeetingInfo::GetSubjectOf(int occurrenceStart) const {
    const auto own = __OwnFacts().find(occurrenceStart);
    // The later word counts: with the series changed at 1000, a subject told at 1200 holds, while
    // one told at 900 gives way to the series' own. An empty subject gives way too.
    const bool isOwn = own != __OwnFacts().end() && own->second.told >= GetLastModifiedTime();
    return isOwn && !own->second.subject.empty() ? own->second.subject : GetSubject();
}

std::string CEMailMeetingInfo::GetAddressOf(int occurrenceStart) const {
    const auto own = __OwnFacts().find(occurrenceStart);
    const bool isOwn = own != __OwnFacts().end() && own->second.told >= GetLastModifiedTime();
    return isOwn && !own->second.place.empty() ? own->second.place : GetAddress();
}

std::string CEMailMeetingInfo::GetNotesOf(int occurrenceStart) const {
    const auto own = __OwnFacts().find(occurrenceStart);
    // Notes belong to the one occurrence: they count whatever their age, and the series' notes
    // don't stand in for them.
    return own == __OwnFacts().end() ? "" : own->second.notes;
}

int CEMailMeetingInfo::GetEndOf(int occurrenceStart) const {
    using namespace LocalDays;
    const auto own = __OwnFacts().find(occurrenceStart);
    const bool hasOwn = own != __OwnFacts().end() && own->second.length != 0;
    const std::int64_t length = hasOwn ? own->second.length : LengthOf(*this);
    if (IsAllDay()) // not all days have 24 hours
        return Start(Of(occurrenceStart) + std::max(int((length + kSeconds / 2) / kSeconds), 1));
    return ClampTime(occurrenceStart + length);
}

std::string CEMailMeetingInfo::__OwnAddress() const {
    return AsciiText::Lower(GetOwnAddress(*GetContext()));
}

bool CEMailMeetingInfo::IsOwn() const {
    return AsciiText::Lower(GetOrganizer()) == __OwnAddress();
}

// Older programs didn't keep who spoke.
bool CEMailMeetingInfo::IsOnlyToldOf() const {
    return IsOwn() && !GetInviter().empty() && GetInviter() != GetOrganizer();
}

// A stranger may also have answered an invitation that the person has never sent, but friends answer what was
// sent with another program.
bool CEMailMeetingInfo::MayBeForged() const {
    return IsOnlyToldOf() && (GetInviter() == EMailNS::kSomebody || !IsFriend(GetContext(), GetInviter()));
}

bool CEMailMeetingInfo::HasAttachmet() const {
    // An invitation has the files of its mail; an appointment lists them in its own record, under
    // "attachment" or else "attach". Entries without a true bAttachment don't count.
    if (!IsAppointment()) {
        const auto mail = GetInvitation();
        return mail && mail->GetAttachmentCount() > 0;
    }
    const auto record = json11::ParseOrNull(GetRawInfo());
    const auto& files = record["attachment"].is_null() ? record["attach"] : record["attachment"];
    return std::ranges::any_of(files.array_items(),
                               [](const auto& file) { return file["bAttachment"].bool_value(); });
}

rule_info_ptr CEMailMeetingInfo::GetRule() {
    // An unset m_rule means not asked yet, a null one that there is no rule. The null is kept too,
    // so that single meetings don't ask again each time.
    if (!m_rule) {
        const auto manager = CMeetingManager::Of(GetContext());
        m_rule = manager ? manager->GetRule(GetMeetingId()) : nullptr;
    }
    // Done at each call, since the rule is kept while the time zone may change.
    if (*m_rule)
        (*m_rule)->FollowZone();
    return *m_rule;
}

std::vector<member_ptr> CEMailMeetingInfo::GetMembers() {
    if (!m_members) {
        const auto manager = CMeetingManager::Of(GetContext());
        m_members = manager ? manager->GetMeetingMembers(GetMeetingId()) : std::vector<member_ptr>();
    }
    return *m_members;
}

// The calendar asks for each occurrence, and a stranger may have named a thousand guests.
member_ptr CEMailMeetingInfo::GetOwnMember() {
    if (!m_ownMember) {
        const auto members = GetMembers();
        const auto own = std::ranges::find(
            members, __OwnAddress(), [](const auto& member) { return AsciiText::Lower(member->GetEMail()); });
        // Null when the account isn't among the guests; this answer is kept as well.
        m_ownMember = own == members.end() ? nullptr : *own;
    }
    return *m_ownMember;
}

boost::shared_ptr<CEMailInfo> CEMailMeetingInfo::GetInvitation() const {
    return GetEMailRecordId() ? CModelServices(*this).Mails()->GetEMail(GetEMailRecordId()) : nullptr;
}

boost::shared_ptr<CEMailInfo> CEMailMeetingInfo::GetLinkEmail() const {
    return GetLinkEmailId() ? CModelServices(*this).Mails()->GetEMail(GetLinkEmailId()) : nullptr;
}

void CEMailMeetingInfo::OpenLinkEmail() const {
    // The id may outlast its mail, so the mail is looked up before the window is asked for.
    if (GetLinkEmail())
        CAppActions::Table().displaySingleEMail(GetContext(), GetLinkEmailId());
}

std::string CEMailMeetingInfo::GetDisplayStr(bool withSubject) const {
    const span_t span{GetStartTime(), GetEndTime(), IsAllDay()};
    return (withSubject && !GetSubject().empty() ? GetSubject() + ": " : "") +
           Utf8(StartWithWeekday(span) + L" - " + EndWithWeekday(span));
}

std::string CEMailMeetingInfo::GetDisplayRuleStr() {
    const auto rule = GetRule();
    if (!rule)
        return {};
    // A rule without a frequency, or one that is a list, names its days singly, so they are
    // written out with commas over the whole range of time. A real repetition is put into words
    // below.
    if (rule->GetRawInfo()->freq.empty() || rule->IsList()) { // single days
        std::wstring days;
        for (const int start : GetStartTimes(0, std::numeric_limits<int>::max()))
            days += (days.empty() ? L"" : L", ") + LocalDays::Text(LocalDays::Of(start));
        return Utf8(days);
    }
    const auto last = rule->GetLastDay();
    return Utf8(RuleText::Complete(
        rule->GetReadableRule(),
        {.first = LocalDays::Text(LocalDays::Of(GetStartTime())),
         .last = last ? LocalDays::Text(*last) : L"",
         .times = rule->GetRawInfo()->count,
         .clock = IsAllDay() ? Text("all day")
                             : RuleText::ClockRange(Clock(GetStartTime()), Clock(GetEndTime()))}));
}

void CEMailMeetingInfo::Reload() {
    const auto services = GetContext()->AppRes();
    if (!services)
        return;
    // A meeting that is no longer in the database keeps its old row, so the object still has
    // something to show.
    if (const auto row = services->CalendarDatabaseManager()->QueryMeetingBean(GetMeetingId()); row.IsValid())
        m_row = boost::make_shared<EMailNS::CEMailMeetingBean>(*row.GetBean());
    // The start alone can't tell that the occurrences have changed; without this, __OwnFacts would
    // go on with the old ones.
    m_factsAsOf.reset();
}

} // namespace Varnu::PluginNS
