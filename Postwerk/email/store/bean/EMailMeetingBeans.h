#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/store/bean/BeanFwd.h"

#include <boost/enable_shared_from_this.hpp>

namespace Varnu::PluginNS::EMailNS {

// The values of CEMailMeetingBean::flag.
enum meeting_flag_t : int { kMeetingLive = 0, kMeetingDeleted = 1, kMeetingReminded = 2 };

// A meeting or an appointment. The rows of these three beans lie in the calendar's database; the mail
// database has the tables too, empty. Times are seconds since 1970.
class CEMailMeetingBean : public CBaseContextObject,
                          public boost::enable_shared_from_this<CEMailMeetingBean> {
public:
    static const char* GetClassName() { return "emailMeetingBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);

    void OnBeanLoaded() {}
    void OnCreated();
    void OnUpdated();
    void OnDeleting();

    std::string meetingid; // the iCalendar UID
    std::string meetingmethod;
    std::string members;
    std::string subject;
    std::string address;
    int starttime = 0;
    int endtime = 0;
    std::string organizer;
    int createtime = 0;
    std::string summary;
    int emailrecordid = 0; // the mail that brought it
    int alerttime = 0;
    int flag = kMeetingLive;
    int bAllDay = 0;
    int type = 0;        // 1: an appointment
    int linkEmailId = 0; // the mail that an appointment was made from
    std::string rawinfo;
};

// An attendee and their answer.
class CEMailMeetingResponseBean : public CBaseContextObject,
                                  public boost::enable_shared_from_this<CEMailMeetingResponseBean> {
public:
    static const char* GetClassName() { return "emailMeetingResponseBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);

    void OnBeanLoaded() {}
    void OnCreated();
    void OnUpdated();
    void OnDeleting();

    int recordid = 0;
    std::string email;
    std::string meetingid;
    std::string response; // PARTSTAT
    int createtime = 0;
    int required = 0; // 0: required, 1: optional
    int syncflag = 0;
    int emailrecordid = 0;
};

// How a meeting recurs: the parts of its RRULE as they came.
class CEMailMeetingRuleBean : public CBaseContextObject,
                              public boost::enable_shared_from_this<CEMailMeetingRuleBean> {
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
    int interval = 0;
    int count = 0;
    int start = 0;
    int until = 0;
    std::string BYSECOND;
    std::string BYMINUTE;
    std::string BYHOUR;
    std::string BYDAY;
    std::string BYMONTHDAY;
    std::string BYYEARDAY;
    std::string BYWEEKNO;
    std::string BYMONTH;
    std::string BYSETPOS;
    std::string WKST;
    std::string rawInfo;
};

} // namespace Varnu::PluginNS::EMailNS
