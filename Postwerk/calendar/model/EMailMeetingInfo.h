#pragma once

#include "Postwerk/calendar/model/EMailMeetingResponseInfo.h"
#include "Postwerk/calendar/model/ReminderTimes.h"
#include "Postwerk/calendar/store/SeriesChanges.h"
#include "Postwerk/email/model/Forward.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <optional>
#include <vector>

namespace Varnu::PluginNS {

class CEMailMeetingInfo;
class CEMailMeetingRuleInfo;
using meeting_info_ptr = boost::shared_ptr<CEMailMeetingInfo>;
using meeting_list_t = std::vector<meeting_info_ptr>;
using rule_info_ptr = boost::shared_ptr<CEMailMeetingRuleInfo>;
using member_ptr = boost::shared_ptr<CEMailMeetingResponseInfo>;

// One meeting or appointment, shared by all who show it. Rule and attendees are read when they are first
// asked for; nothing here writes. UI thread.
class CEMailMeetingInfo : public CBaseContextObject {
public:
    using row_t = boost::shared_ptr<EMailNS::CEMailMeetingBean>;

    static meeting_info_ptr CreateNew(const boost::shared_ptr<CEMailContext>& context, const row_t& row);
    CEMailMeetingInfo(const boost::shared_ptr<CEMailContext>& context, const row_t& row)
        : CBaseContextObject(context)
        , m_row(row) {}

    const std::string& GetMeetingId() const { return m_row->meetingid; }
    const std::string& GetMeetingMethod() const { return m_row->meetingmethod; }
    const std::string& GetOrganizer() const { return m_row->organizer; }
    // Whose mail it came in, where that is known.
    const std::string& GetInviter() const { return m_row->inviter; }
    const std::string& GetAddress() const { return m_row->address; } // the place
    const std::string& GetSubject() const { return m_row->subject; }
    const std::string& GetDescription() const { return m_row->summary; }
    const std::string& GetRawInfo() const { return m_row->rawinfo; } // an appointment's JSON record
    // Whole days begin at the person's midnight, wherever that is by now.
    int GetStartTime() const { return __ByTheClock(m_row->starttime); }
    int GetEndTime() const { return __ByTheClock(m_row->endtime); }
    int GetEndOf(int occurrenceStart) const;
    // A single one may have others, by the organizer's latest word.
    std::string GetSubjectOf(int occurrenceStart) const;
    std::string GetAddressOf(int occurrenceStart) const;
    std::string GetNotesOf(int occurrenceStart) const; // said of that one alone
    // Of its occurrences, as those of a rule.
    std::set<int> GetStartTimes(int from, int to);
    ReminderTimes::starts_t GetStarts() {
        return [this](int from, int to) { return GetStartTimes(from, to); };
    }
    int GetLastModifiedTime() const { return m_row->createtime; }
    int GetSequence() const { return m_row->sequence; } // negative: its changes aren't counted
    // Of the organizer's next change.
    std::int64_t GetNextSequence() const { return std::max<std::int64_t>(m_row->sequence, 0) + 1; }
    // Of a series, by the starts that its rule gives them; 0 where one was cancelled.
    std::map<int, int> GetChangedOccurrences() const;
    // The single occurrence that this mail of that time was about: when it was to start, and when it does.
    std::optional<std::pair<int, int>> FindOccurrenceToldBy(int mailId, int time) const;
    int GetAlertTime(); // 0: no reminder
    ReminderTimes::reminder_t GetReminder();
    int GetEMailRecordId() const { return m_row->emailrecordid; }
    int GetLinkEmailId() const { return m_row->linkEmailId; }
    bool IsDeleted() const { return EMailNS::IsOff(m_row->flag); }
    bool NeedRemind() const { return m_row->flag == EMailNS::meeting_flag_normal; }
    bool IsAllDay() const { return m_row->bAllDay != 0; }
    bool LastsDays() const; // some programs write a whole day as 24 hours
    bool IsAppointment() const { return m_row->type == EMailNS::meeting_type_appointment; }
    bool IsOwn() const; // the account is its organizer
    // The person's own, but known from others' mail alone, such as answers.
    bool IsOnlyToldOf() const;
    // Anybody can invite in the person's name, and Sent doesn't have this one.
    bool MayBeForged() const;
    bool HasAttachmet() const;

    rule_info_ptr GetRule(); // null when it doesn't recur
    std::vector<member_ptr> GetMembers();
    member_ptr GetOwnMember(); // null when the account is no attendee

    // Null when the mail isn't stored.
    boost::shared_ptr<CEMailInfo> GetInvitation() const;
    boost::shared_ptr<CEMailInfo> GetLinkEmail() const; // that an appointment was made from
    void OpenLinkEmail() const;

    std::string GetDisplayStr(bool withSubject) const; // its start and end
    std::string GetDisplayRuleStr();                   // empty when it doesn't recur

    void SetResponse(const std::string& text) { m_row->meetingmethod = text; } // in memory only
    void Reload(); // a meeting that is gone keeps its last row
    void ResetRule() { m_rule.reset(); }
    void ResetMembers() {
        m_members.reset();
        m_ownMember.reset();
    }

private:
    std::string __OwnAddress() const;
    int __ByTheClock(int time) const;
    int __StartOf(const CChangedOccurrences::change_t& change) const; // 0: it was cancelled
    const std::map<int, CChangedOccurrences::change_t>& __OwnFacts() const;

    row_t m_row;
    mutable std::map<int, CChangedOccurrences::change_t> m_ownFacts; // by the starts of changed occurrences
    mutable std::optional<int> m_factsAsOf;
    std::optional<rule_info_ptr> m_rule;
    std::optional<std::vector<member_ptr>> m_members;
    std::optional<member_ptr> m_ownMember;
};

} // namespace Varnu::PluginNS
