#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/platform/KeptFiles.h"
#include "Postwerk/calendar/store/MeetingTypes.h"

#include <boost/enable_shared_from_this.hpp>

#include <string>

namespace ZQ::ORM {
class IColumnVisitor;
}

// The rows of an account's calendar. Times are seconds since 1970, UTC. The hooks tell the account's
// listeners of a change, on the write loop.
namespace Varnu::PluginNS::EMailNS {

// How long before its start a meeting reminds that doesn't say it, in seconds.
constexpr int kUsualLead = 15 * 60;

// The time of a meeting that only single dates of its series are known of: whatever is said of the whole
// series replaces it.
constexpr int kDatesOnly = 0;

// An inviter who writes in the person's name, which anybody can, unless the mail lies in the Sent folder.
constexpr char kSomebody[] = "?";

// A meeting or an appointment.
class CEMailMeetingBean : public boost::enable_shared_from_this<CEMailMeetingBean>,
                          public CBaseContextObject {
public:
    static const char* GetClassName() { return "emailMeetingBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);

    void OnBeanLoaded() { CKeptFiles::Relocate(rawinfo); }
    void OnCreated();
    void OnUpdated();
    void OnDeleting();

    std::string meetingid; // the event's UID
    std::string meetingmethod;
    std::string members;
    std::string subject;
    std::string address; // the place
    int starttime = 0;
    int endtime = 0;
    std::string organizer;
    int createtime = 0; // of the message that it is from
    std::string summary;
    int emailrecordid = 0; // the mail that carried that message
    int alerttime = 0;     // 0: no reminder
    int alertlead = kUsualLead;
    int snoozed = 0; // the person has chosen the reminder's time
    int flag = meeting_flag_normal;
    int bAllDay = 0;
    int type = meeting_type_invitation;
    int linkEmailId = 0;
    std::string rawinfo;
    std::string occurrences; // see CChangedOccurrences
    int sequence = -1;       // by which the organizer's program counts its changes; -1: it doesn't
    std::string inviter;     // who has sent that mail, which may be gone
    int fromothers = 0;      // other users can put any mail where that one lay
    // When the inviter's first mail on the meeting came, or that of whoever had invited in the organizer's
    // name before the organizer wrote; 0: unknown, or without mail. Negative where all of them lay in the
    // trash, or cancelled it: as an unsigned number, it is later than any date.
    int invitersince = 0;
};

// An attendee and their answer.
class CEMailMeetingResponseBean : public boost::enable_shared_from_this<CEMailMeetingResponseBean>,
                                  public CBaseContextObject {
public:
    static const char* GetClassName() { return "emailMeetingResponseBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);

    void OnBeanLoaded() {}
    void OnCreated();
    void OnUpdated();
    void OnDeleting();

    int recordid = 0;
    std::string email; // in lower case
    std::string meetingid;
    std::string response; // the participation status
    int createtime = 0;
    int required = attendee_required;
    int syncflag = response_sync_none;
    int emailrecordid = 0;
    // The number of the invitation that this answers, and its start: 0 where they aren't known.
    int answeredsequence = 0;
    int answeredstart = 0;
    int uninvited = 0; // has answered, but the invitation as it stands doesn't name them
};

// How a meeting recurs. The days in the BY columns are those of its start in UTC; rawInfo is as it was
// written.
class CEMailMeetingRuleBean : public boost::enable_shared_from_this<CEMailMeetingRuleBean>,
                              public CBaseContextObject {
public:
    static const char* GetClassName() { return "emailMeetingRuleBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);

    void OnBeanLoaded() {}
    void OnCreated();
    void OnUpdated();
    void OnDeleting();

    int recordid = 0;
    std::string meetingid;
    std::string freq;
    int interval = 1;
    int count = 0;
    int start = 0;
    int until = 0;
    std::string BYSECOND, BYMINUTE, BYHOUR, BYDAY, BYMONTHDAY, BYYEARDAY, BYWEEKNO, BYMONTH, BYSETPOS, WKST;
    std::string rawInfo;
    std::string clockchanges; // see CClockChanges
};

} // namespace Varnu::PluginNS::EMailNS
