#pragma once

#include "Postwerk/calendar/store/MeetingBeans.h"
#include "Postwerk/email/store/EMailDatabase.h"

#include <functional>
#include <vector>

namespace Varnu::PluginNS::EMailNS {

using meeting_ptr_t = ZQ::ORM::BeanPointerT<CEMailMeetingBean>;
using meeting_response_ptr_t = ZQ::ORM::BeanPointerT<CEMailMeetingResponseBean>;
using meeting_rule_ptr_t = ZQ::ORM::BeanPointerT<CEMailMeetingRuleBean>;

// Reads one account's "calendar.db", on the UI thread. Times are seconds since 1970, UTC. The lists by time
// leave deleted meetings out. Failures throw CDatabaseError.
class ICalendarDatabaseReadManager : public CBaseContextObject {
public:
    static boost::shared_ptr<ICalendarDatabaseReadManager>
    CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    virtual void InitForRead() = 0;
    // In its place, when a database of the account could not be opened.
    virtual void InitAfterFailure() = 0;
    virtual void Close() = 0;

    virtual meeting_ptr_t QueryMeetingBean(const std::string& meetingId) = 0;
    virtual std::vector<meeting_response_ptr_t> GetMeetingMembers(const std::string& meetingId) = 0;
    // Those that don't recur and overlap the range, latest first. 0: no bound.
    virtual std::vector<meeting_ptr_t> GetMeetingInfoListByTime(unsigned int start, unsigned int end) = 0;
    // Those whose reminder is due by `end`, latest first. A negative number: all.
    virtual std::vector<meeting_ptr_t> GetMeetingInfoListByAlertTimeAndNum(int num, unsigned int end) = 0;
    // All of them, but of those that don't recur only the reminders after `since`.
    virtual std::vector<meeting_ptr_t> GetAlertMeetingInfoList(unsigned int end, unsigned int since = 0) = 0;
    virtual std::vector<meeting_rule_ptr_t> GetMeetingRulesByTime(unsigned int start, unsigned int end) = 0;
    virtual meeting_rule_ptr_t QueryMeetingRuleBean(const std::string& meetingId) = 0;
    // What others than the organizer have said of the meeting.
    virtual std::vector<meeting_ptr_t> ListProposed(const std::string& meetingId) = 0;
};

using CCalendarDatabase = CEMailDatabase;

// An account has two: one behind the interface above, and one that the write loop uses.
class CCalendarDatabaseManager : public ICalendarDatabaseReadManager {
public:
    explicit CCalendarDatabaseManager(const boost::shared_ptr<CEMailContext>& context);

    // For writing; makes the tables of a new file.
    void Init();
    void InitForRead() override;
    void InitAfterFailure() override;
    // That for writing closes on the write loop, between two tasks.
    void Close() override;

    // What the work writes is kept whole or not at all.
    void InTransaction(const std::function<void()>& work);

    // Each inserts a copy.
    meeting_ptr_t CreateMeetingBean(const CEMailMeetingBean& meeting);
    meeting_response_ptr_t CreateMeetingMemberBean(const CEMailMeetingResponseBean& member);
    meeting_rule_ptr_t CreateMeetingRuleBean(const CEMailMeetingRuleBean& rule);

    meeting_ptr_t QueryMeetingBean(const std::string& meetingId) override;
    std::vector<meeting_response_ptr_t> GetMeetingMembers(const std::string& meetingId) override;
    std::vector<meeting_ptr_t> GetMeetingInfoListByTime(unsigned int start, unsigned int end) override;
    std::vector<meeting_ptr_t> GetMeetingInfoListByAlertTimeAndNum(int num, unsigned int end) override;
    std::vector<meeting_ptr_t> GetAlertMeetingInfoList(unsigned int end, unsigned int since = 0) override;
    std::vector<meeting_rule_ptr_t> GetMeetingRulesByTime(unsigned int start, unsigned int end) override;
    meeting_rule_ptr_t QueryMeetingRuleBean(const std::string& meetingId) override;
    std::vector<meeting_ptr_t> ListProposed(const std::string& meetingId) override;

private:
    void __Open();
    void __InitModule();
    void __CheckVersion();
    void __AddReminderColumns();
    bool __HasColumn(const std::string& table, const std::string& column);
    void __AddQueryIndexes();
    void __OnNeedNewModule() { m_database.CreateModel(); }

    CCalendarDatabase m_database;
    bool m_isWriter = false;
};

} // namespace Varnu::PluginNS::EMailNS
