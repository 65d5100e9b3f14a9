#pragma once

#include "Postwerk/calendar/model/EMailMeetingInfo.h"
#include "Postwerk/email/model/IdentityCache.h"
#include "Postwerk/email/model/mail/MeetingSummary.h"
#include "Postwerk/email/store/StoreClients.h"

#include <functional>

namespace Varnu::PluginNS {

namespace EMailNS {
class ICalendarDatabaseReadManager;
}

// One occurrence of a meeting.
struct CMeetingShowItem {
    meeting_info_ptr meeting;
    int start = 0;

    // As a day lists them: by their start, and then those that last all day first.
    bool operator<(const CMeetingShowItem& other) const;
    bool operator==(const CMeetingShowItem&) const = default;
};
using show_list_t = std::vector<CMeetingShowItem>;

// An account's calendar. Changes are written later; its objects follow when the store's listeners tell of
// them. What needs a window or a mail is in CMeetingManagerImpl. UI thread.
class CMeetingManager : public CBaseContextObject, public IMeetingCache, public IMeetingSummaries {
public:
    using ids_t = std::set<std::string>;

    // Null without an account, and once it has stopped.
    static boost::shared_ptr<CMeetingManager> Of(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    meeting_info_ptr GetMeeting(const std::string& id); // null when there is none
    // What the calendar still has of a cancelled meeting. An assistant's word, say, counts less than the
    // organizer's: it stands in that mail alone.
    meeting_info_ptr FindCancelled(const std::string& id);
    rule_info_ptr GetRule(const std::string& id); // null when it doesn't recur
    std::vector<member_ptr> GetMeetingMembers(const std::string& id);
    std::optional<meeting_summary_t> GetMeetingSummary(const std::string& id) override;

    // The lists leave deleted meetings out.
    meeting_list_t GetMeetingList(unsigned from, unsigned to); // those that don't recur
    std::vector<rule_info_ptr> GetRules(unsigned from, unsigned to);
    show_list_t GetDisplayMeetingList(int from, int to); // every occurrence that overlaps the range
    // Calls visit for each of them, until it returns false.
    void VisitOccurrences(int from, int to, const std::function<bool(const CMeetingShowItem&)>& visit);
    // Whose reminder time has come, the latest first. The second forgets single meetings after 30 days.
    meeting_list_t GetAlertList(int count, unsigned end);
    meeting_list_t GetAllAlertList(unsigned now);

    // Both give an object over a copy, which is not the one that is read later.
    meeting_info_ptr CreateMeeting(const EMailNS::CEMailMeetingBean& row);
    void UpdateMeetingTime(const ids_t& ids, int alertTime); // 0: no reminder
    void SnoozeReminder(const std::string& id, int seconds);
    void DismissReminders(const ids_t& ids); // a series goes on with its next occurrence
    void UpdateMeetingFlag(const std::string& id, EMailNS::meeting_flag_t flag);
    // These tell nobody else.
    void DeleteMeeting(const std::string& id);
    void DeleteCancelledMeeting(const std::string& id);
    void RemoveAppointment(const std::string& id);

    virtual void ReplyMeeting(const std::string& id, ical_response_type_t answer) = 0;
    // For the organizer: these open a compose window.
    virtual void UpdateMeeting(const std::string& id) = 0;
    virtual void CancelMeeting(const std::string& id) = 0;
    virtual void UpdateAppointment(const std::string& id) = 0;
    // What the person deletes: it says what goes. An own meeting is cancelled, so that its attendees hear of
    // it.
    virtual void AskAndDelete(const std::string& id) = 0;

    void UpdateIfExists(const ids_t& ids) override;
    void UpdateRuleIfExists(const ids_t& ids) override;
    void UpdateMembersIfExists(const ids_t& ids) override;
    void RemoveFromCache(const ids_t& ids) override;

    // The program doesn't call what follows.
    member_ptr CreateMeetingMember(const EMailNS::CEMailMeetingResponseBean& row);

private:
    boost::shared_ptr<EMailNS::ICalendarDatabaseReadManager> __Database() const;
    meeting_info_ptr __Adopt(const ZQ::ORM::BeanPointerT<EMailNS::CEMailMeetingBean>& row);
    rule_info_ptr __Adopt(const ZQ::ORM::BeanPointerT<EMailNS::CEMailMeetingRuleBean>& row);
    meeting_list_t __AdoptAll(const std::vector<ZQ::ORM::BeanPointerT<EMailNS::CEMailMeetingBean>>& rows);

    CIdentityCacheT<std::string, CEMailMeetingInfo> m_meetings;
    CIdentityCacheT<std::string, CEMailMeetingRuleInfo> m_rules;
    // Of all series that stand: only its expansion knows where one with a count ends.
    std::optional<std::vector<rule_info_ptr>> m_series;
};

} // namespace Varnu::PluginNS
