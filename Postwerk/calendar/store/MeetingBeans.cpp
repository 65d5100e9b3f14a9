/*
 * Describes the three calendar tables to the ORM. Each TableMetaInfo hands its visitor one field
 * object per column, built from the column's name and the bean's own member. Answers and rules
 * belong to a meeting through their meetingid column, which MeetingColumn builds for both.
 */
#include "Postwerk/calendar/store/MeetingBeans.h"

#include "OrmLib/orm/OrmField.h"

namespace Varnu::PluginNS::EMailNS {

using namespace ZQ::ORM;

namespace {

// A foreign key to the meeting's meetingid. Its cascades take a meeting's answers and rules along
// when the meeting is deleted, and keep them attached when its id changes.
OrmFieldT<std::string> MeetingColumn(std::string& meetingid) {
    return {"meetingid", meetingid,
            0,           CEMailMeetingBean::GetClassName(),
            "meetingid", kDeleteCascade | kUpdateCascade};
}

} // namespace

// The column takes the member's exact spelling, so renaming a member also renames its column.
#define COLUMN(name) OrmFieldT(#name, name)

void CEMailMeetingBean::TableMetaInfo(IColumnVisitor& visitor) {
    // The key is the text id itself, so no two meetings can share one.
    visitor& OrmFieldT("meetingid", meetingid, kPrimaryKey) & COLUMN(meetingmethod) & COLUMN(members) &
        COLUMN(subject) & COLUMN(address) & COLUMN(starttime) & COLUMN(endtime) & COLUMN(organizer) &
        COLUMN(createtime) & COLUMN(summary) & COLUMN(emailrecordid) & COLUMN(alerttime) & COLUMN(alertlead) &
        COLUMN(snoozed) & COLUMN(flag) & COLUMN(bAllDay) & COLUMN(type) & COLUMN(linkEmailId) &
        COLUMN(rawinfo) & COLUMN(occurrences) & COLUMN(sequence) & COLUMN(inviter) & COLUMN(fromothers) &
        COLUMN(invitersince);
}

void CEMailMeetingResponseBean::TableMetaInfo(IColumnVisitor& visitor) {
    visitor& OrmFieldT("recordid", recordid, kPrimaryKey | kAutoIncrement) &
        OrmFieldT("email", email, kIndexed) & MeetingColumn(meetingid) & COLUMN(response) &
        COLUMN(createtime) & COLUMN(required) & COLUMN(syncflag) & COLUMN(emailrecordid) &
        COLUMN(answeredsequence) & COLUMN(answeredstart) & COLUMN(uninvited);
}

void CEMailMeetingRuleBean::TableMetaInfo(IColumnVisitor& visitor) {
    visitor& OrmFieldT("recordid", recordid, kPrimaryKey | kAutoIncrement) & MeetingColumn(meetingid) &
        COLUMN(freq) & COLUMN(interval) & COLUMN(count) & COLUMN(start) & COLUMN(until) & COLUMN(BYSECOND) &
        COLUMN(BYMINUTE) & COLUMN(BYHOUR) & COLUMN(BYDAY) & COLUMN(BYMONTHDAY) & COLUMN(BYYEARDAY) &
        COLUMN(BYWEEKNO) & COLUMN(BYMONTH) & COLUMN(BYSETPOS) & COLUMN(WKST) & COLUMN(rawInfo) &
        COLUMN(clockchanges);
}

#undef COLUMN

} // namespace Varnu::PluginNS::EMailNS
