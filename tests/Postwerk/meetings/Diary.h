#pragma once

#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/calendar/model/EMailMeetingRuleInfo.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <boost/date_time/posix_time/posix_time.hpp>
#include <gmock/gmock.h>

// From 20260105T090000.
inline int Utc(const std::string& text) {
    return int(to_time_t(boost::posix_time::from_iso_string(text)));
}

// The zone and the time of a test; both are the computer's again after it.
struct TestClock {
    explicit TestClock(const char* zone = "Europe/Berlin") { SetZone(zone); }
    ~TestClock() {
        Varnu::TimeHelper::SetNow(0);
        unsetenv("TZ");
        tzset();
    }
    static void SetZone(const char* name) {
        setenv("TZ", name, 1);
        tzset();
    }
};

// An account whose calendar is filled from iCalendar texts, the way that invitations take.
class Diary : public testing::Test {
protected:
    using Texts = std::vector<std::string>;

    Varnu::PluginNS::CMeetingManager& Meetings() const { return *account.Services().MeetingManager(); }

    Varnu::PluginNS::meeting_info_ptr Put(const std::string& id, const std::string& lines,
                                          const Varnu::PluginNS::EMailNS::CalendarContext& kind = {}) {
        account.Services().EMailSyncToDbLoop()->ASyncSaveAppointment(
            "BEGIN:VCALENDAR\nMETHOD:REQUEST\nBEGIN:VEVENT\nUID:" + id + "\n" + lines +
                "\nEND:VEVENT\nEND:VCALENDAR",
            kind);
        StoreAccount::Settle();
        return Meetings().GetMeeting(id);
    }

    TestClock clock;
    StoreAccount account{"Me@example.org"};
};
