/*
 * Hands out an account's meetings, rules and occurrences, and passes changes to the writer.
 * Lookups by id try m_meetings and m_rules before the database, so that callers share one object
 * per id; m_series keeps the whole list of rules after its first use. The writing methods don't
 * touch these caches. Once stored rows have changed, the methods at the end must be called with
 * their ids, or old data goes on being shown.
 */
#include "Postwerk/calendar/model/MeetingManager.h"

#include "OrmLib/orm/DatabaseError.h"
#include "Postwerk/calendar/model/EMailMeetingRuleInfo.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/store/CalendarDatabaseManager.h"
#include "Postwerk/calendar/store/MeetingIds.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"

#include <boost/algorithm/string/predicate.hpp>
#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

using namespace EMailNS;

namespace {

// How far the midnight of a whole day may be from the stored one, after a journey.
constexpr unsigned kJourney = 26 * 3600, kLastTime = std::numeric_limits<int>::max();

template <class Bean>
boost::shared_ptr<Bean> CopyOf(const ZQ::ORM::BeanPointerT<Bean>& row) {
    return boost::make_shared<Bean>(*row.GetBean());
}

} // namespace

bool CMeetingShowItem::operator<(const CMeetingShowItem& other) const {
    // At the same start whole days come before timed meetings, as false sorts before true. The id
    // settles what is left, so the order doesn't hinge on how the items came in.
    const auto key = [](const CMeetingShowItem& item) {
        return std::tuple(item.start, !item.meeting->IsAllDay(),
                          std::string_view(item.meeting->GetMeetingId()));
    };
    return key(*this) < key(other);
}

boost::shared_ptr<CMeetingManager> CMeetingManager::Of(const boost::shared_ptr<CEMailContext>& context) {
    const auto services = context ? context->AppRes() : nullptr;
    return services ? services->MeetingManager() : nullptr;
}

// Throws once the account's services are gone, whereas Of gives null then.
boost::shared_ptr<ICalendarDatabaseReadManager> CMeetingManager::__Database() const {
    const auto services = GetContext()->AppRes();
    if (!services)
        throw ZQ::ORM::CDatabaseError("database error: the account has stopped");
    return services->CalendarDatabaseManager();
}

// Rows go through the cache so that a meeting known already keeps its object. The bean is copied
// because the model may change its row in memory, as SetResponse does.
meeting_info_ptr CMeetingManager::__Adopt(const meeting_ptr_t& row) {
    return m_meetings.FindOrAdd(row->meetingid,
                                [&] { return CEMailMeetingInfo::CreateNew(GetContext(), CopyOf(row)); });
}

rule_info_ptr CMeetingManager::__Adopt(const meeting_rule_ptr_t& row) {
    return m_rules.FindOrAdd(row->meetingid,
                             [&] { return boost::make_shared<CEMailMeetingRuleInfo>(CopyOf(row)); });
}

meeting_list_t CMeetingManager::__AdoptAll(const std::vector<meeting_ptr_t>& rows) {
    meeting_list_t meetings;
    for (const auto& row : rows)
        meetings.push_back(__Adopt(row));
    return meetings;
}

// A miss isn't remembered, so an id that isn't stored costs a query each time.
meeting_info_ptr CMeetingManager::GetMeeting(const std::string& id) {
    if (auto known = m_meetings.Find(id))
        return known;
    const auto row = __Database()->QueryMeetingBean(id);
    return row.IsValid() ? __Adopt(row) : nullptr;
}

// Gives the meeting that a cancellation is about. A row with the method "cancel" that isn't
// deleted is returned itself. If it is deleted, the meeting under the bare UID is considered
// instead, and has to match it.
meeting_info_ptr CMeetingManager::FindCancelled(const std::string& id) {
    const auto told = GetMeeting(id);
    if (!told || AsciiText::Lower(told->GetMeetingMethod()) != "cancel")
        return nullptr;
    if (!told->IsDeleted())
        return told;
    // Any guest may call something else by its id, and one date may be off of a series.
    const auto meeting = GetMeeting(MeetingIds::UidOf(id));
    // The subject need only contain the meeting's, so "Cancelled: Lunch" fits "Lunch". The last
    // condition holds when both recur or neither does.
    const bool isMeant = meeting && !meeting->IsDeleted() && !meeting->IsOwn() &&
                         meeting->GetOrganizer() == told->GetOrganizer() &&
                         meeting->GetStartTime() == told->GetStartTime() &&
                         boost::icontains(told->GetSubject(), meeting->GetSubject()) &&
                         !meeting->GetRule() == !told->GetRule();
    return isMeant ? meeting : nullptr;
}

rule_info_ptr CMeetingManager::GetRule(const std::string& id) {
    if (auto known = m_rules.Find(id))
        return known;
    const auto row = __Database()->QueryMeetingRuleBean(id);
    return row.IsValid() ? __Adopt(row) : nullptr;
}

// Builds new objects on every call; the meeting is what keeps them, until ResetMembers.
std::vector<member_ptr> CMeetingManager::GetMeetingMembers(const std::string& id) {
    std::vector<member_ptr> members;
    for (const auto& row : __Database()->GetMeetingMembers(id))
        members.push_back(boost::make_shared<CEMailMeetingResponseInfo>(CopyOf(row)));
    return members;
}

std::optional<meeting_summary_t> CMeetingManager::GetMeetingSummary(const std::string& id) {
    const auto meeting = GetMeeting(id);
    if (!meeting)
        return std::nullopt;
    meeting_summary_t summary{meeting->GetMeetingMethod(),
                              meeting->GetOrganizer(),
                              meeting->GetEMailRecordId(),
                              {},
                              meeting->GetDisplayStr(false)};
    for (const auto& member : meeting->GetMembers())
        summary.members.push_back({member->GetEMail(), member->GetResult()});
    return summary;
}

meeting_list_t CMeetingManager::GetMeetingList(unsigned from, unsigned to) {
    // The query reaches 26 hours further on both sides, and the filter below then goes by the
    // local times. The bounds are unsigned, so a `from` of 3600 would wrap around without the min;
    // with it, it becomes 0. A `to` of 0 means no upper bound.
    meeting_list_t meetings = __AdoptAll(__Database()->GetMeetingInfoListByTime(
        from - std::min(from, kJourney), to == 0 ? 0 : std::min(to, kLastTime - kJourney) + kJourney));
    std::erase_if(meetings, [&](const auto& meeting) {
        const std::int64_t start = meeting->GetStartTime(), end = meeting->GetEndTime();
        return (from != 0 && start < from && end <= from) || (to != 0 && start >= to);
    });
    return meetings;
}

std::vector<rule_info_ptr> CMeetingManager::GetRules(unsigned from, unsigned to) {
    if (!m_series) {
        // Filled aside and moved in at the end, so that a failing query doesn't leave half a list
        // behind that would pass for the whole.
        std::vector<rule_info_ptr> series;
        for (const auto& row : __Database()->GetMeetingRulesByTime(0, std::numeric_limits<int>::max()))
            series.push_back(__Adopt(row));
        m_series = std::move(series);
    }
    std::vector<rule_info_ptr> rules;
    std::ranges::copy_if(*m_series, back_inserter(rules), [&](const auto& rule) {
        return rule->CanOccur(LocalDays::ClampTime(from), LocalDays::ClampTime(to));
    });
    return rules;
}

// Gives the order of the visit, not of time: first meetings by their own start, then the
// occurrences of one rule after another.
show_list_t CMeetingManager::GetDisplayMeetingList(int from, int to) {
    show_list_t items;
    VisitOccurrences(from, to, [&](const CMeetingShowItem& item) {
        items.push_back(item);
        return true;
    });
    return items;
}

void CMeetingManager::VisitOccurrences(int from, int to,
                                       const std::function<bool(const CMeetingShowItem&)>& visit) {
    if (to <= 0) // which the store takes for no bound
        return;
    // A negative bound would become a huge one when GetMeetingList takes it as unsigned.
    from = std::max(from, 0);
    for (const auto& meeting : GetMeetingList(from, to))
        if (!visit({meeting, meeting->GetStartTime()}))
            return;
    for (const auto& rule : GetRules(from, to))
        if (const auto meeting = GetMeeting(rule->GetMeetingId()))
            for (const int start : rule->GetStartTimes(from, to))
                if (!visit({meeting, start}))
                    return;
}

meeting_list_t CMeetingManager::GetAlertList(int count, unsigned end) {
    return __AdoptAll(__Database()->GetMeetingInfoListByAlertTimeAndNum(count, end));
}

meeting_list_t CMeetingManager::GetAllAlertList(unsigned now) {
    constexpr unsigned kForgottenAfter = 30 * LocalDays::kSeconds;
    // The first bound is widened as in GetMeetingList, so reminders that aren't due yet come along
    // and are taken out below. The second lies 30 days back, or at 0 where `now` is less than
    // those 2,592,000 seconds.
    meeting_list_t meetings = __AdoptAll(__Database()->GetAlertMeetingInfoList(
        std::min(now, kLastTime - kJourney) + kJourney, now - std::min(now, kForgottenAfter)));
    std::erase_if(meetings, [&](const auto& meeting) { return meeting->GetAlertTime() > std::int64_t(now); });
    return meetings;
}

// The object is built from the given row, so the caller can use it without waiting for the write.
// It isn't added to m_meetings here.
meeting_info_ptr CMeetingManager::CreateMeeting(const CEMailMeetingBean& row) {
    CModelServices(*this).Writer()->ASyncCreateMeetingBean(row);
    return CEMailMeetingInfo::CreateNew(GetContext(), boost::make_shared<CEMailMeetingBean>(row));
}

member_ptr CMeetingManager::CreateMeetingMember(const CEMailMeetingResponseBean& row) {
    CModelServices(*this).Writer()->ASynCreateMeetingMember(row);
    return boost::make_shared<CEMailMeetingResponseInfo>(boost::make_shared<CEMailMeetingResponseBean>(row));
}

void CMeetingManager::UpdateMeetingTime(const ids_t& ids, int alertTime) {
    if (!ids.empty())
        CModelServices(*this).Writer()->ASyncUpdateMeetingTime(ids, alertTime, {});
}

void CMeetingManager::SnoozeReminder(const std::string& id, int seconds) {
    if (const auto meeting = GetMeeting(id))
        CModelServices(*this).Writer()->ASyncSnoozeMeeting(
            id, ReminderTimes::Snoozed(meeting->GetStarts(), meeting->GetReminder().lead, TimeHelper::Now(),
                                       seconds));
}

void CMeetingManager::DismissReminders(const ids_t& ids) {
    // Grouped by the next reminder, as one write can serve all meetings that share it: three ids,
    // two of them next due at the same time, take two writes.
    std::map<int, ids_t> byNextTime;
    for (const std::string& id : ids)
        if (const auto meeting = GetMeeting(id))
            byNextTime[ReminderTimes::Next(meeting->GetStarts(), meeting->GetReminder().lead,
                                           TimeHelper::Now())]
                .insert(id);
    for (const auto& [time, meetings] : byNextTime)
        UpdateMeetingTime(meetings, time);
}

void CMeetingManager::UpdateMeetingFlag(const std::string& id, meeting_flag_t flag) {
    CModelServices(*this).Writer()->ASyncUpdateMeetingFlag(id, flag);
}

void CMeetingManager::DeleteMeeting(const std::string& id) {
    if (GetMeeting(id))
        UpdateMeetingFlag(id, meeting_flag_deleted);
}

void CMeetingManager::DeleteCancelledMeeting(const std::string& id) {
    // The meeting found may have another id than the one given, namely the bare UID, so the flag
    // must go to the one returned.
    if (const auto meeting = FindCancelled(id))
        UpdateMeetingFlag(meeting->GetMeetingId(), meeting_flag_deleted);
}

void CMeetingManager::RemoveAppointment(const std::string& id) {
    CModelServices(*this).Writer()->ASyncDeleteAppointment(id);
}

void CMeetingManager::UpdateIfExists(const ids_t& ids) {
    for (const auto& meeting : m_meetings.FindAll(ids))
        meeting->Reload();
    CMeetingManager::UpdateRuleIfExists(ids); // a rule knows how long its meeting lasts
}

void CMeetingManager::UpdateRuleIfExists(const ids_t& ids) {
    // A rule is held by the list of series, by m_rules and by the meeting itself. If one of them
    // kept it, its callers would go on with the old times.
    m_series.reset();
    m_rules.Remove(ids);
    for (const auto& meeting : m_meetings.FindAll(ids))
        meeting->ResetRule();
}

void CMeetingManager::UpdateMembersIfExists(const ids_t& ids) {
    for (const auto& meeting : m_meetings.FindAll(ids))
        meeting->ResetMembers();
}

// Whoever still holds one of these objects keeps it; the next lookup by id reads the database
// again.
void CMeetingManager::RemoveFromCache(const ids_t& ids) {
    m_series.reset();
    m_meetings.Remove(ids);
    m_rules.Remove(ids);
}

} // namespace Varnu::PluginNS
