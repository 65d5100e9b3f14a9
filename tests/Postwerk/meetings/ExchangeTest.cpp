/*
 * Takes one weekly meeting from the invitation to the cancellation between two accounts on the
 * same mail server. After each mail, Receive waits for it, lets the account fetch it and returns
 * what a Python reader makes of it, while bothShow compares the two calendars. Starts have the
 * same form throughout, a space, the date and the time by the zone of the case, so that calendars,
 * Python output and expectations can be compared as plain strings.
 */
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "tests/Postwerk/compose/Compose.h"
#include "tests/Postwerk/meetings/Diary.h"
#include "tests/Postwerk/support/SyncedAccount.h"
#include "tests/mailwire/servers/Command.h"
#include "tests/mailwire/servers/Postfix.h"

namespace {

using namespace Varnu::PluginNS;
using namespace ZQ::Testing;
using namespace ZQ::UI;
using namespace MeetingTexts;
using testing::IsEmpty;

// Reads a mail's meeting, and says when it takes place by the clock of the given zone.
constexpr const char* kReadWithPython = R"(
import email, sys, zoneinfo
import icalendar
from dateutil import rrule
part, = (part for part in email.message_from_binary_file(sys.stdin.buffer).walk() if part.get_content_type() == "text/calendar")
calendar = icalendar.Calendar.from_ical(part.get_payload(decode=True))
event, = calendar.walk("VEVENT")
assert part.get_param("method") == calendar["METHOD"]
start, guest = event.decoded("DTSTART"), event["ATTENDEE"]
starts = rrule.rrulestr(event["RRULE"].to_ical().decode(), dtstart=start) if "RRULE" in event else [start]
print(calendar["METHOD"], event["UID"], event["SUMMARY"], event["ORGANIZER"][7:], guest[7:], guest.params.get("PARTSTAT", "asked"),
      event.decoded("DTEND") - start, *(f"{time.astimezone(zoneinfo.ZoneInfo(sys.argv[1])):%Y-%m-%d %H:%M}" for time in starts), end="")
)";

// The hours have two digits because they serve twice, as numbers for the time lists and as text in
// the expected starts.
struct place_t {
    const char* zone;
    const char* hour;
    const char* movedHour;
};

// GoogleTest calls this to show the parameter in its output, where it would otherwise print the
// bytes of the struct.
void PrintTo(const place_t& place, std::ostream* out) {
    *out << place.zone;
}

// Ann invites Bob, through the compose window and real servers. In January and July 2036 the 7th is a Monday.
class Exchange : public testing::TestWithParam<std::tuple<place_t, const char*>> {
protected:
    Exchange() { Compose::Prepare(); }

    static CMeetingManager& CalendarOf(const SyncedAccount& person) {
        return *person.Services().MeetingManager();
    }
    // Asks for the whole range of time, so that an occurrence too many shows as well as a missing
    // one.
    static std::string StartsFor(const SyncedAccount& person) {
        std::string starts;
        for (const auto& item : CalendarOf(person).GetDisplayMeetingList(0, INT_MAX))
            starts += " " + Varnu::Utf8(DateAndClock(item.start));
        return starts;
    }
    // For "09" in January this gives " 2036-01-07 09:00 2036-01-14 09:00 2036-01-21 09:00".
    std::string Mondays(const char* hour,
                        std::initializer_list<const char*> days = {"07", "14", "21"}) const {
        std::string starts;
        for (const char* const day : days)
            starts += " " + month + "-" + day + " " + hour + ":00";
        return starts;
    }

    static void Check(const char* name, bool checked) {
        static_cast<ICheckableAction*>(FindInWindows(name)->GetAction("ICheckableAction"))
            ->SetChecked(checked);
    }
    // Half an hour on Mondays until the 21st, which is included.
    void FillInTheRule(const Compose& window, const std::string& hour) const {
        Click(window["btn_set_rule"]);
        Settle();
        Click(FindInWindows("combo_freq"));
        ASSERT_TRUE(PickFromMenu(Text("By Week")));
        // Sets every box and not just Monday's, so that a day which was ticked beforehand doesn't
        // stay.
        for (const std::string day : kWeekdays)
            Check(day.c_str(), day == "Mon");
        Click(FindInWindows("radio_end_date"));
        FindInWindows("st_date")->SetText(Varnu::Wide(month + "-07").c_str());
        FindInWindows("end_date")->SetText(Varnu::Wide(month + "-21").c_str());
        // The lists go by half hours: for "09" the start is entry 18, which is 09:00, and the end
        // is entry 19, which is 09:30.
        for (const auto& [list, half] : {std::pair("st_time", 0), {"end_time", 1}})
            static_cast<IPopupButtonAction*>(FindInWindows(list)->GetAction("IPopupButtonAction"))
                ->SetSelectedIndex(2 * std::stoi(hour) + half);
        Click(FindInWindows("ok"));
        Settle();
    }
    // The closed window tells only that the program has taken the mail. Its arrival is what
    // Receive waits for.
    static void Send(Compose& window) {
        EXPECT_THAT(window.Press("tb_send"), IsEmpty());
        EXPECT_TRUE(WaitFor([&] { return !window->IsOpen(); }));
    }

    // Waits for that mail of the inbox, lets the account fetch it, and gives what the other program reads in
    // it.
    std::string Receive(const SyncedAccount& person, std::size_t number) const {
        EXPECT_TRUE(WaitFor([&] { return person.OnServer().size() >= number; }));
        person.Sync();
        const std::string printed =
            person.Admin({"fetch"}, {"text", "mailbox", "INBOX", std::to_string(number)});
        // The fetch prints a line of its own before the mail, which the reader must not get.
        return RunCommand({"/usr/bin/python3", "-c", kReadWithPython, place.zone},
                          printed.substr(printed.find('\n') + 1));
    }

    // The order of the members matters: the clock needs the zone, and the accounts need both
    // servers. They are destroyed in reverse, so the accounts go before the servers they talk to.
    const place_t place = std::get<0>(GetParam());
    const std::string month = std::get<1>(GetParam());
    TestClock clock{place.zone};
    Dovecot imap;
    Postfix smtp{imap};
    SyncedAccount ann{imap, "ann@example.org", {}, &smtp}, bob{imap, "bob@example.org", {}, &smtp};
};

TEST_P(Exchange, AWeeklyMeetingIsSentAcceptedMovedAndCancelled) {
    // The result of the wait is dropped, because the comparisons after it fail with both texts to
    // look at.
    const auto bothShow = [&](const std::string& starts) {
        WaitFor([&] { return StartsFor(ann) == starts && StartsFor(bob) == starts; });
        EXPECT_EQ(StartsFor(ann), starts);
        EXPECT_EQ(StartsFor(bob), starts);
    };
    IEMailEditorAction::CreateNewCalendar(ann.Context(), -1);
    {
        Compose window;
        window.TypeInto("to", L"bob@example.org;");
        // iCalendar escapes commas and semicolons, so this subject tests that they are written and
        // read back rightly.
        window["subject"]->SetText(L"Plan, then; go");
        FillInTheRule(window, place.hour);
        Send(window);
    }
    // Kept for the comparison further down, which needs the meeting's id from Ann's calendar.
    const std::string invitation = Receive(bob, 1);
    bothShow(Mondays(place.hour));
    // A failed assertion in a helper ends only that helper. This stops the test before it takes
    // the first entry of a list that may be empty.
    ASSERT_FALSE(HasFailure());
    const std::string id = CalendarOf(ann).GetDisplayMeetingList(0, INT_MAX)[0].meeting->GetMeetingId();
    // Puts together what the Python reader prints, in the same order. "0:30:00" is how Python
    // writes half an hour, and "asked" is the reader's word for a guest without PARTSTAT.
    const auto meaning = [&](const std::string& method, const std::string& answer,
                             const std::string& starts) {
        return method + " " + id + " Plan, then; go ann@example.org bob@example.org " + answer + " 0:30:00" +
               starts;
    };
    EXPECT_EQ(invitation, meaning("REQUEST", "asked", Mondays(place.hour)));

    CalendarOf(bob).UpdateMeeting(id); // which only the organizer can
    EXPECT_EQ(FindInWindows("tb_send"), nullptr);
    CalendarOf(bob).ReplyMeeting(id, ical_response_accepted);
    // The reply brings no rule, so the reader finds only the first Monday.
    EXPECT_EQ(Receive(ann, 1), meaning("REPLY", "ACCEPTED", Mondays(place.hour, {"07"})));
    for (const SyncedAccount* const person : {&ann, &bob})
        EXPECT_TRUE(WaitFor([&] {
            return std::ranges::any_of(CalendarOf(*person).GetMeeting(id)->GetMembers(),
                                       [](const auto& member) {
                                           return member->GetEMail() == "bob@example.org" &&
                                                  member->GetResponseType() == ical_response_accepted;
                                       });
        }));
    // And that reply must not cut the series down to its one date.
    bothShow(Mondays(place.hour));

    CalendarOf(ann).UpdateMeeting(id);
    {
        Compose window;
        // Only the time is filled in again. The subject and the guest have to come from the
        // meeting.
        FillInTheRule(window, place.movedHour);
        Send(window);
    }
    // Bob had accepted the old time, so the move asks him anew, under the same id.
    EXPECT_EQ(Receive(bob, 2), meaning("REQUEST", "asked", Mondays(place.movedHour)));
    bothShow(Mondays(place.movedHour));

    CalendarOf(ann).CancelMeeting(id);
    {
        Compose window;
        Send(window);
    }
    EXPECT_EQ(Receive(bob, 3), meaning("CANCEL", "asked", Mondays(place.movedHour)));
    bothShow("");
    // The meeting has left the lists but can still be got by its id. Its summary is read afresh at
    // each call, since it changes when the cancellation is taken in.
    const auto summary = [&] { return CalendarOf(bob).GetMeeting(id)->GetInvitation()->GetSummary(); };
    const std::string cancelled = Varnu::Utf8(Text("This Meeting Has Been Cancelled"));
    WaitFor([&] { return summary() == cancelled; });
    EXPECT_EQ(summary(), cancelled);
}

// In the east and the west the move crosses the midnight of UTC.
INSTANTIATE_TEST_SUITE_P(InThreeZones, Exchange,
                         testing::Combine(testing::Values(place_t{"Europe/Berlin", "09", "14"},
                                                          place_t{"Asia/Singapore", "07", "08"},
                                                          place_t{"America/New_York", "21", "18"}),
                                          testing::Values("2036-01", "2036-07")));

} // namespace
