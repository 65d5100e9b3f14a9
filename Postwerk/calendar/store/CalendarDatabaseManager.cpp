/*
 * Keeps an account's meetings, the answers to them and their recurrence rules in one SQLite file,
 * and turns questions about them into queries on its three tables. A new manager has opened
 * nothing: one of the three Init methods comes first, and the one taken decides whether the file
 * is brought up to date and how it is closed. Opening for writing makes the tables of a new file,
 * then adds columns and indexes that an older one lacks. The queries by time share a condition
 * that leaves out removed meetings; those by meeting id return them too.
 */
#include "Postwerk/calendar/store/CalendarDatabaseManager.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "OrmLib/orm/DatabaseError.h"
#include "Postwerk/calendar/store/MeetingIds.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/store/listener/EMailDatabaseListener.h"
#include "Postwerk/email/store/query/Queries.h"

#include <mutex>

namespace Varnu::PluginNS::EMailNS {

namespace {

constexpr int kVersion = 0x5500;
// Begins with the bare column name so that a join can put a table alias before it, as
// GetMeetingRulesByTime does with "ib.". Anything placed in front of "flag" here would break that
// query.
const std::string kStands = "flag not in (" + std::to_string(meeting_flag_deleted) + "," +
                            std::to_string(meeting_flag_junk) + "," + std::to_string(meeting_flag_trash) +
                            ")";

// For the opening of all accounts' calendars.
std::mutex g_ical_db_locker;

template <class Bean>
std::vector<ZQ::ORM::BeanPointerT<Bean>> AllRows(ZQ::ORM::PrepareQueryT<Bean>& query) {
    std::vector<ZQ::ORM::BeanPointerT<Bean>> rows;
    query.Query(rows);
    return rows;
}

} // namespace

boost::shared_ptr<ICalendarDatabaseReadManager>
ICalendarDatabaseReadManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CCalendarDatabaseManager>(context);
}

CCalendarDatabaseManager::CCalendarDatabaseManager(const boost::shared_ptr<CEMailContext>& context)
    : ICalendarDatabaseReadManager(context)
    , m_database(context) {}

void CCalendarDatabaseManager::Init() {
    const std::lock_guard lock(g_ical_db_locker);
    // Set before the file is opened, so that Close goes through the write loop even when a later
    // step throws.
    m_isWriter = true;
    __Open();
    // Has to come before the indexes, which name tables that a new file gets only here.
    __CheckVersion();
    GuardedCall([this] { __AddQueryIndexes(); }); // without them it is only slower
}

// A calendar that can't be read is an empty one: the account's mail doesn't depend on it.
void CCalendarDatabaseManager::InitForRead() {
    const std::lock_guard lock(g_ical_db_locker);
    InitAfterFailure();
}

// InitForRead calls this with the lock held, and a std::mutex can't be taken twice by one thread,
// so this must not take it as well.
void CCalendarDatabaseManager::InitAfterFailure() {
    __InitModule();
    m_database.OpenPrivateFileOrEmpty("calendar.db", kVersion);
}

void CCalendarDatabaseManager::Close() {
    if (m_isWriter)
        CEMailWriteDatabaseLoop::GetInstance()->Run([this] { m_database.Close(); });
    else
        m_database.Close();
}

void CCalendarDatabaseManager::__Open() {
    m_database.OpenPrivateFile("calendar.db");
    __InitModule();
}

void CCalendarDatabaseManager::__InitModule() {
    m_database.RegisterBeanClass<CEMailMeetingBean>();
    m_database.RegisterBeanClass<CEMailMeetingResponseBean>();
    m_database.RegisterBeanClass<CEMailMeetingRuleBean>();
}

// Tables are made only at version 0, and a file with a higher number keeps it. The column checks
// don't look at the version and run at each opening for writing, so an opening cut short after the
// number was raised is made good by the next one.
void CCalendarDatabaseManager::__CheckVersion() {
    int version = 0;
    if (!m_database.QueryDatabaseVersion(&version))
        throw ZQ::ORM::CDatabaseError("database error: the calendar's version can't be read");
    if (version == 0)
        __OnNeedNewModule();
    if (version < kVersion)
        m_database.SetDatabaseVersion(kVersion);
    __AddReminderColumns();
    // An existing file gets a new column only through this list. Its rows take the default given,
    // so an old meeting has sequence -1. The types start with a blank because they are joined
    // straight onto the column's name.
    for (const auto& [table, column, type] :
         {std::tuple(CEMailMeetingBean::GetClassName(), "occurrences", " TEXT DEFAULT ''"),
          {CEMailMeetingBean::GetClassName(), "sequence", " INTEGER DEFAULT -1"},
          {CEMailMeetingBean::GetClassName(), "inviter", " TEXT DEFAULT ''"},
          {CEMailMeetingBean::GetClassName(), "fromothers", " INTEGER DEFAULT 0"},
          {CEMailMeetingBean::GetClassName(), "invitersince", " INTEGER DEFAULT 0"},
          {CEMailMeetingResponseBean::GetClassName(), "answeredsequence", " INTEGER DEFAULT 0"},
          {CEMailMeetingResponseBean::GetClassName(), "answeredstart", " INTEGER DEFAULT 0"},
          {CEMailMeetingResponseBean::GetClassName(), "uninvited", " INTEGER DEFAULT 0"},
          {CEMailMeetingRuleBean::GetClassName(), "clockchanges", " TEXT DEFAULT ''"}})
        if (!__HasColumn(table, column))
            m_database.ExecuteSql(std::string("alter table ") + table + " add column " + column + type);
}

// SQLite's table function returns one row per column, so both names can be bound as values. A
// table that doesn't exist has no rows and gives false.
bool CCalendarDatabaseManager::__HasColumn(const std::string& table, const std::string& column) {
    return Count(m_database, "from pragma_table_info({table}) where name={column}", table, column) != 0;
}

// Older programs leave them alone, so they need no version.
void CCalendarDatabaseManager::__AddReminderColumns() {
    const std::string table = CEMailMeetingBean::GetClassName();
    // One column answers for both: they are added in one transaction, so neither is there without
    // the other. It also keeps the update below from running a second time over leads set since.
    if (__HasColumn(table, "snoozed"))
        return;
    InTransaction([&] {
        m_database.ExecuteSql("alter table " + table + " add column alertlead INTEGER DEFAULT " +
                              std::to_string(kUsualLead));
        m_database.ExecuteSql("alter table " + table + " add column snoozed INTEGER DEFAULT 0");
        // Derives the lead from the stored times: a start of 10000 with an alert at 9100 gives 900
        // seconds. Rows without an alert, or with one not before the start or more than 14 days
        // ahead of it, keep the usual lead.
        m_database.ExecuteSql("update " + table +
                              " set alertlead=starttime-alerttime where alerttime>0 and "
                              "starttime-alerttime between 1 and 1209600");
    });
}

// An index that exists under its name is left as it is, so changed columns need a new name to
// reach existing files.
void CCalendarDatabaseManager::__AddQueryIndexes() {
    for (const std::string index : {"meeting_by_time on emailMeetingBean_t(endtime, starttime)",
                                    "response_by_meeting on emailMeetingResponseBean_t(meetingid)",
                                    "rule_by_meeting on emailMeetingRuleBean_t(meetingid)"})
        m_database.ExecuteSql("create index if not exists " + index);
}

void CCalendarDatabaseManager::InTransaction(const std::function<void()>& work) {
    const auto require = [this](int result) {
        if (result != 0)
            throw ZQ::ORM::CDatabaseError("database error: " + m_database.GetTransactionError());
    };
    // Outside the try block, since a transaction that didn't begin has nothing to roll back. A
    // failed commit, by contrast, is undone like a failure of the work.
    require(m_database.BeginTransaction());
    const auto mark = CBaseListener::GetMark();
    try {
        work();
        require(m_database.CommitTransaction());
    } catch (...) {
        m_database.RollbackTransaction();
        // The rollback has undone these changes in the file, so the listeners must not go on to
        // report them.
        if (const auto listeners = IEMailDatabaseListener::Of(*this))
            listeners->ForgetMeetingChangesSince(mark);
        throw;
    }
}

meeting_ptr_t CCalendarDatabaseManager::CreateMeetingBean(const CEMailMeetingBean& meeting) {
    return m_database.CopyBean(meeting);
}

meeting_response_ptr_t
CCalendarDatabaseManager::CreateMeetingMemberBean(const CEMailMeetingResponseBean& member) {
    return m_database.CopyBean(member);
}

meeting_rule_ptr_t CCalendarDatabaseManager::CreateMeetingRuleBean(const CEMailMeetingRuleBean& rule) {
    return m_database.CopyBean(rule);
}

meeting_ptr_t CCalendarDatabaseManager::QueryMeetingBean(const std::string& meetingId) {
    return m_database.QueryForId<CEMailMeetingBean>(meetingId);
}

// Finds the ids by range, which takes "%" and "_" literally where a LIKE pattern would not. It
// relies on BySender putting the sender last: "~" sorts after the ASCII letters and digits.
std::vector<meeting_ptr_t> CCalendarDatabaseManager::ListProposed(const std::string& meetingId) {
    const auto query = m_database.PrepareQuery<CEMailMeetingBean>();
    query->Set("where meetingid >= {FIRST} and meetingid < {END}");
    query->Bind("FIRST", MeetingIds::BySender(meetingId, ""));
    return AllRows(query->Bind("END", MeetingIds::BySender(meetingId, "~")));
}

std::vector<meeting_response_ptr_t>
CCalendarDatabaseManager::GetMeetingMembers(const std::string& meetingId) {
    const auto query = m_database.PrepareQuery<CEMailMeetingResponseBean>();
    return AllRows(query->Set("where meetingid={meetingid}").Bind("meetingid", meetingId));
}

meeting_rule_ptr_t CCalendarDatabaseManager::QueryMeetingRuleBean(const std::string& meetingId) {
    const auto query = m_database.PrepareQuery<CEMailMeetingRuleBean>();
    return query->Set("where meetingid={MEETINGID}").Bind("MEETINGID", meetingId).QueryOne();
}

std::vector<meeting_ptr_t> CCalendarDatabaseManager::GetMeetingInfoListByTime(unsigned int start,
                                                                              unsigned int end) {
    const auto query = m_database.PrepareQuery<CEMailMeetingBean>();
    // Both bounds are strict: for 1000 to 2000, a meeting from 900 to 1000 is out and one from
    // 1999 to 2500 is in. A bound of 0 drops its condition, and its placeholder is then not bound
    // either.
    query->Set(
        std::string("where me.meetingid not in (select distinct meetingid from emailMeetingRuleBean_t)") +
        (start ? " and endtime > {STARTTIME}" : "") + (end ? " and starttime < {ENDTIME}" : "") + " and " +
        kStands + " order by me.starttime desc");
    if (start)
        query->Bind("STARTTIME", start);
    if (end)
        query->Bind("ENDTIME", end);
    return AllRows(*query);
}

std::vector<meeting_ptr_t> CCalendarDatabaseManager::GetMeetingInfoListByAlertTimeAndNum(int num,
                                                                                         unsigned int end) {
    const auto query = m_database.PrepareQuery<CEMailMeetingBean>();
    // SQLite takes a negative limit as none, while 0 gives no rows. An alert time of 0 means no
    // reminder.
    query->Set("where alerttime <={ENDTIME} and alerttime !=0 and " + kStands +
               " order by me.alerttime desc limit {NUM}");
    return AllRows(query->Bind("ENDTIME", end).Bind("NUM", num));
}

std::vector<meeting_ptr_t> CCalendarDatabaseManager::GetAlertMeetingInfoList(unsigned int end,
                                                                             unsigned int since) {
    const auto query = m_database.PrepareQuery<CEMailMeetingBean>();
    // With `since` 500 and `end` 900, a single meeting's alert at 500 is out and one at 501 is in.
    // A recurring meeting with an alert at 300 still comes, so callers can't take each result for
    // a new reminder.
    query->Set("where alerttime <={ENDTIME} and alerttime !=0 and " + kStands +
               " and (alerttime >{SINCE} or me.meetingid in (select meetingid from emailMeetingRuleBean_t)) "
               "order by me.alerttime desc");
    return AllRows(query->Bind("ENDTIME", end).Bind("SINCE", since));
}

std::vector<meeting_rule_ptr_t> CCalendarDatabaseManager::GetMeetingRulesByTime(unsigned int start,
                                                                                unsigned int end) {
    const auto query = m_database.PrepareQuery<CEMailMeetingRuleBean>();
    // Unlike the query for single meetings, both bounds count as inside and 0 is an ordinary time,
    // not a missing bound. For 1000 to 2000, a rule starting at 2000 or ending at 1000 is in; an
    // `until` of 0 never ends. A match only means that the rule's span meets the range, not that
    // an occurrence falls in it.
    query->Set("inner join emailMeetingBean_t ib on me.meetingid = ib.meetingid where start <={ENDTIME} "
               "and (until = 0 or until>={STARTTIME}) and ib." +
               kStands);
    return AllRows(query->Bind("STARTTIME", start).Bind("ENDTIME", end));
}

} // namespace Varnu::PluginNS::EMailNS
