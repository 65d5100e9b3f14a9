/*
 * Gives the calendar tests a fixed local date and an account whose calendar is filled without any
 * mail. Times are seconds since the epoch, read from text in the zone in force, so MarchInBerlin
 * has to exist before an At call that is meant for Berlin. Add turns each Entry into a meeting,
 * the person's own answer and, if it repeats, a rule, joined by the meeting id.
 */
#pragma once

#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/store/CalendarDatabaseManager.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <ctime>

// "2026-03-17 10:00" on the local clock.
inline int At(const std::string& text) {
    std::tm local{};
    strptime(text.c_str(), "%Y-%m-%d %H:%M", &local);
    // Lets mktime find out whether summer time holds on that date; 0 would put times after the
    // change an hour late.
    local.tm_isdst = -1;
    return int(std::mktime(&local));
}

// While it lives it is Thursday, 12 March 2026, in Berlin, where summer time begins on the 29th.
struct MarchInBerlin {
    MarchInBerlin() {
        setenv("TZ", "Europe/Berlin", 1);
        tzset();
        // The zone must be set first, as At reads the local clock.
        Varnu::TimeHelper::SetNow(At("2026-03-12 08:00"));
    }
    ~MarchInBerlin() {
        Varnu::TimeHelper::SetNow(0);
        unsetenv("TZ");
        tzset();
    }
};

// An account into whose calendar entries are written directly.
class Diary : public StoreAccount {
public:
    using Calendar = Varnu::PluginNS::EMailNS::CCalendarDatabaseManager;

    // Designated initializers must keep the order of these fields. With its defaults an entry is
    // an unanswered invitation from dan for one hour, without reminder or repetition.
    struct Entry {
        std::string subject; // and its id
        int start = 0;
        int minutes = 60;
        // a moment, not a lead: 08:00 for a start at 08:15 is stored with a lead of 900 seconds; 0
        // means none
        int reminder = 0;
        std::string frequency = {};
        std::string organizer = "dan@example.org";
        std::string answer = "NEEDS-ACTION";
        bool allDay = false;
        bool appointment = false;
        int linkedMail = 0;
        std::string place = "Room 2";
        std::string inviter = {}; // who has sent the mail
    };

    explicit Diary(const std::string& address = "me@example.org")
        : StoreAccount(address)
        , m_address(address) {}

    void Add(const std::vector<Entry>& entries) const {
        const auto calendar = Writing();
        Write([&](Store&) {
            calendar->InTransaction([&] {
                for (const Entry& entry : entries)
                    Insert(*calendar, entry);
            });
        });
    }
    // So that they are a friend.
    void WriteTo(const std::string& address) {
        // What makes the friend is the link below: the address becomes a recipient of a mail in
        // the Sent folder.
        const int sent = AddMail({.folderId = AddFolder("Sent", 2), .from = m_address});
        Write([&](Store& store) {
            Varnu::PluginNS::EMailNS::CEMailAddressLinkBean link;
            link.addressid = store.GetOrCreatePureEMailAddress(address)->addressid;
            link.contentid = sent;
            link.linktype = Varnu::PluginNS::EMailNS::kRecipientLink;
            store.CreateAddressLink(link);
        });
    }
    Varnu::PluginNS::CMeetingManager& Meetings() const {
        return *Varnu::PluginNS::CMeetingManager::Of(Context());
    }

    // For use within Write.
    boost::shared_ptr<Calendar> Writing() const { return Services().CalendarDatabaseWriteManager(); }

private:
    void Insert(Calendar& calendar, const Entry& entry) const {
        using namespace Varnu::PluginNS::EMailNS;
        CEMailMeetingBean meeting;
        meeting.meetingid = meeting.subject = entry.subject;
        meeting.address = entry.place;
        meeting.starttime = entry.start;
        // Elapsed time, not clock time: 24 hours from 00:00 on 29 March end at 01:00 on the 30th.
        meeting.endtime = entry.start + entry.minutes * 60;
        meeting.alerttime = entry.reminder;
        meeting.alertlead = entry.reminder ? entry.start - entry.reminder : 0;
        meeting.organizer = entry.organizer;
        meeting.inviter = entry.inviter;
        meeting.bAllDay = entry.allDay;
        meeting.type = entry.appointment ? meeting_type_appointment : meeting_type_invitation;
        meeting.linkEmailId = entry.linkedMail;
        calendar.CreateMeetingBean(meeting);

        CEMailMeetingResponseBean member;
        member.meetingid = entry.subject;
        member.email = m_address;
        member.response = entry.answer;
        calendar.CreateMeetingMemberBean(member);

        if (entry.frequency.empty())
            return;
        CEMailMeetingRuleBean rule;
        rule.meetingid = entry.subject;
        rule.freq = entry.frequency;
        rule.start = entry.start;
        // Without COUNT or UNTIL the series has no end.
        rule.rawInfo = "FREQ=" + entry.frequency;
        calendar.CreateMeetingRuleBean(rule);
    }

    const std::string m_address;
};
