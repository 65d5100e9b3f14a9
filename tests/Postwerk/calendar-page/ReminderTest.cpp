/*
 * Runs calendar reminders through made-up days in March 2026 and checks which come up, at what
 * minute, and what is left after each is dismissed, snoozed or just closed. Meetings enter the
 * store either directly through a Diary or as iCalendar text, as mail would bring them. A test
 * then sets the clock, has the timer proxy check by hand, lets store and windows settle, and reads
 * the reminder windows, the reminder list or the stored alert time. Settling after each change
 * matters, since storing and showing both go on outside the calling code.
 */
#include "DllUIWrapper/platform/DllApplication.h"
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/calendar/store/SeriesChanges.h"
#include "Postwerk/calendar/ui/reminder/CalendarAlarmForm.h"
#include "Postwerk/calendar/ui/reminder/CalendarAlarmTimerProxy.h"
#include "Postwerk/calendar/ui/reminder/Reminders.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "tests/Postwerk/calendar-page/Diary.h"
#include "tests/Postwerk/main/MainWindow.h"

#include <deque>
#include <future>

using namespace Varnu;
using namespace ZQ::Testing;
using PluginNS::MeetingTexts::Text;

namespace {

// MarchInBerlin stands first among the bases, so it is constructed before the test base, the timer
// and the diary, and goes last. Hours without a Z in these tests are Berlin hours unless a test
// changes the zone.
class Reminder : MarchInBerlin, public testing::Test {
protected:
    Reminder() {
        timer.Register();
        diary.emplace();
        Written();
    }

    // To be called after whatever changes the store, before windows or stored values are looked
    // at. The store is settled first, so that what it sets off in the windows is still caught by
    // the second call.
    static void Written() {
        StoreAccount::Settle();
        Settle();
    }
    // Without a window the button is looked for in all of them. Pass one where several windows
    // have a button of that name, otherwise the click may land in another.
    static void Press(const char* button, ZQ::UI::IUIObject* window = nullptr) {
        Click(window ? window->FindChild(button) : FindInWindows(button));
        Written();
    }

    // Lets the minutes pass, and gives "hour subject" for each reminder. They are answered with the buttons
    // in turn, and then only closed.
    Texts Pass(const char* from, const char* until, std::deque<const char*> buttons = {}, int second = 10) {
        // The hour noted is that of the check which found the window, not that for which the
        // reminder was set. A window still open from before the call is therefore listed too, with
        // the hour of the first check.
        Texts shown;
        // Checks lie a minute apart and `until` is left out: from 08:40 to 09:10 they fall at
        // 08:40:10, 08:41:10 and so on up to 09:09:10. The last value set stays as the current
        // time after the call.
        for (int now = At(from) + second; now < At(until); now += 60) {
            TimeHelper::SetNow(now);
            timer.__CheckRemindItem();
            Settle();
            // Several reminders can come with one check, so this goes on until no window is left.
            // Each round has to get rid of the window it found, or the loop wouldn't end.
            while (ZQ::UI::IUIObject* const panel = FindInWindows("meeting_item_panel")) {
                // The text is read before the answer, because answering takes the window away.
                shown.push_back(TimeHelper::TimeToFormatedTime(now, "%H:%M ") +
                                panel->FindChild("ical_name")->GetText());
                // Closing is no answer: the reminder isn't dismissed, so the meeting can still
                // remind once more when it starts.
                if (buttons.empty())
                    panel->GetWindow()->Close(0);
                else {
                    Press(buttons.front());
                    buttons.pop_front();
                }
                Written();
            }
        }
        return shown;
    }

    // A Diary entry is found again by its subject, which is why tests ask for GetMeeting("Call").
    // The times are 15 minutes before the start and the start itself; an empty frequency makes it
    // a single meeting.
    void AddCall(const char* frequency = "") {
        diary->Add({{.subject = "Call",
                     .start = At("2026-03-12 09:00"),
                     .reminder = At("2026-03-12 08:45"),
                     .frequency = frequency}});
    }

    // Takes the way of a received invitation, so changes and cancellations are worked into what is
    // stored already, unlike with Diary::Add. `events` may hold several events, each ending in a
    // line break, as Event() gives them.
    void Hear(const std::string& events, const std::string& method = "REQUEST") {
        diary->Services().EMailSyncToDbLoop()->ASyncSaveAppointment(
            "BEGIN:VCALENDAR\nMETHOD:" + method + "\n" + events + "END:VCALENDAR", {});
        Written();
    }
    // The name serves as UID and title, so a later event of the same name is about the same
    // meeting. With no alarm in it, the reminder comes 15 minutes before the start. Times with a Z
    // are an hour behind Berlin here: 080000Z is 09:00, reminded of at 08:45.
    static std::string Event(const std::string& name, const std::string& lines) {
        return "BEGIN:VEVENT\nUID:" + name + "\nSUMMARY:" + name + "\n" + lines + "\nEND:VEVENT\n";
    }

    // Declared before the diary, so the diary is destroyed first and the timer outlives the
    // accounts that it checks.
    UI::CCalendarAlarmTimerProxy timer;
    // Optional so that it can be made in the constructor's body, after the timer is registered.
    std::optional<Diary> diary;
};

// Closed and not dismissed at 08:45, it has to come again at 09:00, and not at the checks in
// between or after.
TEST_F(Reminder, ComesAtItsTimeAndAtTheStartOnceEach) {
    AddCall();
    EXPECT_EQ(Pass("2026-03-12 08:40", "2026-03-12 09:10"), (Texts{L"08:45 Call", L"09:00 Call"}));
}

// Checks fall at 28 seconds past. At 08:59:28 the start is 32 seconds ahead, at 09:00:28 it is 28
// seconds gone, so both are near enough to show it. It has to come with the first and not again
// with the second.
TEST_F(Reminder, AStartThatTwoChecksSeeComesOnce) {
    AddCall();
    EXPECT_EQ(Pass("2026-03-12 08:40", "2026-03-12 09:10", {}, 28), (Texts{L"08:45 Call", L"08:59 Call"}));
}

// Each snooze puts it off by five minutes, from 08:45 to 08:50 to 08:55. Dismissing at 08:55 also
// takes away the one at the start, though the checks go on past 09:00.
TEST_F(Reminder, SnoozedItComesAgainAndDismissedNever) {
    AddCall();
    EXPECT_EQ(Pass("2026-03-12 08:40", "2026-03-12 09:10", {"btn_snooze", "btn_snooze", "dismiss"}),
              (Texts{L"08:45 Call", L"08:50 Call", L"08:55 Call"}));
}

// At the first check, 08:50:10, the reminder of 08:45 is late but its meeting still lies ahead.
// \"Begun\" started at 08:30 and is too late. The checks end before 09:00 to keep the reminder at
// the start out of it.
TEST_F(Reminder, AMissedOneIsMadeUpForUntilTheMeetingBegins) {
    AddCall();
    diary->Add({{.subject = "Begun", .start = At("2026-03-12 08:30"), .reminder = At("2026-03-12 08:15")},
                {.subject = "Deleted", .start = At("2026-03-12 09:00"), .reminder = At("2026-03-12 08:52")}});
    diary->Meetings().DeleteMeeting("Deleted");
    Written();
    EXPECT_EQ(Pass("2026-03-12 08:50", "2026-03-12 08:58"), Texts{L"08:50 Call"});
}

// The start of the one before comes in between.
TEST_F(Reminder, OfTheNextDayIsMadeUpForThoughTodaysHasBegun) {
    // The lead is a whole day: the reminder for the 13th is due on the 12th at 09:00, just when
    // the class of the 12th starts. At 10:00 that class has begun, yet the reminder for the 13th
    // is still owed.
    diary->Add({{.subject = "Class",
                 .start = At("2026-03-12 09:00"),
                 .reminder = At("2026-03-11 09:00"),
                 .frequency = "DAILY"}});
    EXPECT_EQ(Pass("2026-03-11 09:00", "2026-03-11 09:01", {"dismiss"}), Texts{L"09:00 Class"});
    EXPECT_EQ(Pass("2026-03-12 10:00", "2026-03-12 10:03"), Texts{L"10:00 Class"});
}

// Otherwise who switches the computer off at night is never reminded of any. Some programs write them as 24
// hours.
TEST_F(Reminder, OfAWholeDayThatWasMissedIsMadeUpForInTheMorning) {
    // The reminder lies 15 minutes before midnight, on the evening before, when no check runs in
    // this test.
    const auto add = [&](const char* subject, const char* midnight, const char* frequency, bool allDay) {
        diary->Add({{.subject = subject,
                     .start = At(midnight),
                     .minutes = 24 * 60,
                     .reminder = At(midnight) - 15 * 60,
                     .frequency = frequency,
                     .allDay = allDay}});
    };
    // Ended at midnight, nine hours before the first check, so it must not be made up for. The
    // other three cover the 13th.
    add("Over", "2026-03-12 00:00", "", true);
    add("Rent", "2026-03-13 00:00", "", true);
    // Weekly from the 6th, so its second date is the 13th. The missed reminder has to be worked
    // out for that date and not for the first.
    add("Bins", "2026-03-06 00:00", "WEEKLY", true);
    // Lasts 24 hours without being marked as a whole day, and has to be treated as one all the
    // same.
    add("Trip", "2026-03-13 00:00", "", false);
    EXPECT_THAT(Pass("2026-03-13 09:00", "2026-03-13 09:03"),
                testing::UnorderedElementsAre(L"09:00 Rent", L"09:00 Bins", L"09:00 Trip"));
    // The clock stands at 09:02:10 by now. Counted from midnight the day would be nine hours
    // overdue, but while it lasts it counts as now.
    EXPECT_EQ(UI::Reminders::RelativeTime(*diary->Meetings().GetMeeting("Rent"), At("2026-03-13 00:00")),
              Said("Now"));
}

TEST_F(Reminder, DismissingAnOccurrenceLeavesTheRestOfTheSeries) {
    AddCall("DAILY");
    EXPECT_EQ(Pass("2026-03-12 08:40", "2026-03-12 09:10", {"dismiss"}), Texts{L"08:45 Call"});
    EXPECT_EQ(Pass("2026-03-13 08:40", "2026-03-13 09:10", {"dismiss"}), Texts{L"08:45 Call"});
    // No check runs on the 14th. That day's reminder is not made up for on the 15th, and the one
    // of the 15th, being closed only, comes at its start too.
    EXPECT_EQ(Pass("2026-03-15 08:40", "2026-03-15 09:10"), (Texts{L"08:45 Call", L"09:00 Call"}));
}

// That it was shown is noted only after the mail that is being stored.
TEST_F(Reminder, AnsweredBeforeItIsNotedItComesAgainAllTheSame) {
    AddCall("DAILY");
    for (const auto& [time, button] :
         {std::pair("2026-03-12 08:45", "btn_snooze"), {"2026-03-12 08:50", "dismiss"}}) {
        TimeHelper::SetNow(At(time));
        std::promise<void> stored;
        // Holds up the loop that writes to the database until set_value() below. What the check
        // and the click want written has to queue behind this, so the answer is given before the
        // showing is noted.
        PluginNS::EMailNS::CEMailWriteDatabaseLoop::GetInstance()->SafePost(
            [&] { stored.get_future().wait(); });
        timer.__CheckRemindItem();
        // Settle() and a bare Click() are used up to set_value(), because Written() and Press()
        // would also settle the store while its writing is held up.
        Settle();
        EXPECT_TRUE(FindInWindows(button)) << time;
        Click(FindInWindows(button));
        stored.set_value();
        Written();
    }
    // The snooze brought it back at 08:50 and the dismissal then ended that day's. The late note
    // that it was shown must not have used up the next day's reminder.
    EXPECT_EQ(Pass("2026-03-13 08:40", "2026-03-13 08:50"), Texts{L"08:45 Call"});
}

TEST_F(Reminder, DismissedInTheEveningItComesInTheMorning) {
    AddCall("DAILY");
    EXPECT_EQ(Pass("2026-03-12 08:45", "2026-03-12 08:46"), Texts{L"08:45 Call"});
    // At 22:00 the start of the next day is nearer than the one of this morning. Dismissing now
    // has to answer the reminder shown at 08:45, not the one due tomorrow.
    TimeHelper::SetNow(At("2026-03-12 22:00"));
    UI::ICalendarAlarmFormAction::ShowForm(diary->Context());
    Written();
    Press("dismiss_all");
    EXPECT_EQ(Pass("2026-03-13 08:40", "2026-03-13 08:50"), Texts{L"08:45 Call"});
}

TEST_F(Reminder, FollowsOccurrencesThatAreMovedOrCancelled) {
    AddCall("DAILY");
    diary->Write([&](auto&) {
        PluginNS::CChangedOccurrences changes;
        // Changes are kept by the start that the series gives the date. A new start of 0 calls the
        // date off; any other is where it has moved to.
        changes.Set(At("2026-03-12 09:00"), {0, 1});
        changes.Set(At("2026-03-13 09:00"), {At("2026-03-13 15:00"), 1});
        auto meeting = diary->Writing()->QueryMeetingBean("Call");
        meeting->occurrences = changes.GetText();
        meeting.Update();
    });
    // Nothing comes on the 12th. On the 13th the lead of 15 minutes goes along to the new hour,
    // 15:00, and nothing comes at 08:45 or 09:00.
    EXPECT_EQ(Pass("2026-03-12 08:30", "2026-03-13 16:00"), (Texts{L"14:45 Call", L"15:00 Call"}));
}

// The next one's was taken for shown, and came only when the meeting began.
TEST_F(Reminder, OfADateThatIsMovedOrCalledOffWhileItStandsThereLeavesTheNextOnes) {
    Hear(Event("off", "DTSTART:20260312T080000Z\nDTEND:20260312T083000Z\nRRULE:FREQ=DAILY"));
    // Starts at 09:01, a minute after the other, so that the two come with different checks and
    // their order is certain.
    Hear(Event("moved", "DTSTART:20260312T080100Z\nDTEND:20260312T083000Z\nRRULE:FREQ=DAILY"));
    EXPECT_EQ(Pass("2026-03-12 08:40", "2026-03-12 08:50"), (Texts{L"08:45 off", L"08:46 moved"}));
    // RECURRENCE-ID names the date by its original start, so this cancels the 12th alone and the
    // series goes on.
    Hear(Event("off", "RECURRENCE-ID:20260312T080000Z\nDTSTART:20260312T080000Z"), "CANCEL");
    Hear(Event("moved", "RECURRENCE-ID:20260312T080100Z\nDTSTART:20260312T100000Z\nDTEND:20260312T103000Z"));
    // Both windows were closed without an answer. The called-off date must not come at 09:00, and
    // the moved one comes 15 minutes before its new start, 11:00.
    EXPECT_EQ(Pass("2026-03-12 08:50", "2026-03-12 11:10", {"dismiss"}), Texts{L"10:45 moved"});
    EXPECT_EQ(Pass("2026-03-13 08:40", "2026-03-13 08:50"), (Texts{L"08:45 off", L"08:46 moved"}));
}

TEST_F(Reminder, ComesOfADateThatAWordOnTheWholeSeriesPutsEarlier) {
    const std::string series =
        Event("team", "DTSTART:20260312T140000Z\nDTEND:20260312T143000Z\nRRULE:FREQ=DAILY");
    Hear(series);
    EXPECT_EQ(Pass("2026-03-12 14:40", "2026-03-12 14:50", {"dismiss"}), Texts{L"14:45 team"});
    // The series is sent whole again, together with its exception: the 13th moves from 15:00 to
    // 10:00. By then the next reminder was already set for 14:45 and has to be brought forward to
    // 09:45.
    Hear(series +
         Event("team", "RECURRENCE-ID:20260313T140000Z\nDTSTART:20260313T090000Z\nDTEND:20260313T093000Z"));
    EXPECT_EQ(Pass("2026-03-13 09:40", "2026-03-13 10:10", {"dismiss"}), Texts{L"09:45 team"});
    // Covers two afternoons but expects one reminder. That of the 13th was moved away and
    // answered, so the 14:45 listed is the one of the 14th.
    EXPECT_EQ(Pass("2026-03-13 14:40", "2026-03-14 14:50", {"dismiss"}), Texts{L"14:45 team"});
}

// It came at the time that no longer held, and named that of another date.
TEST_F(Reminder, GoesWithAMovedDateThatIsCalledOffOrMovedAgain) {
    // The part shared by all changes: the date is still named by its original start, 15:00 in
    // Berlin, even when it has been moved before. The new hour is added behind it.
    const std::string date = "RECURRENCE-ID:20260312T140000Z\nDTSTART:20260312T";
    for (const char* name : {"off", "off late", "moved"}) {
        Hear(Event(name, "DTSTART:20260312T140000Z\nDTEND:20260312T143000Z\nRRULE:FREQ=DAILY"));
        // Moves the 12th to 10:00 for all three, which sets their reminders to 09:45.
        Hear(Event(name, date + "090000Z\nDTEND:20260312T093000Z"));
    }
    Hear(Event("off", date + "090000Z"), "CANCEL");
    // Moved a second time, to 12:00, so the reminder goes from 09:45 to 11:45.
    Hear(Event("moved", date + "110000Z\nDTEND:20260312T113000Z"));
    EXPECT_EQ(Pass("2026-03-12 09:40", "2026-03-12 09:50"), Texts{L"09:45 off late"});
    // Here the reminder has been shown already when the date is called off. It must go from the
    // due ones too, or it would come again at 10:00.
    Hear(Event("off late", date + "090000Z"), "CANCEL");
    EXPECT_TRUE(diary->Meetings().GetAllAlertList(At("2026-03-12 09:50")).empty());
    // Runs past 14:45 and 15:00, the hours of the series, to see that a date called off or moved
    // doesn't fall back to its original time.
    EXPECT_EQ(Pass("2026-03-12 09:50", "2026-03-12 15:10", {"dismiss"}), Texts{L"11:45 moved"});
    EXPECT_THAT(Pass("2026-03-13 14:40", "2026-03-13 14:50"),
                testing::UnorderedElementsAre(L"14:45 off", L"14:45 off late", L"14:45 moved"));
}

// Summer time begins in Berlin on 29 March, between the two dates. Seven times 24 hours after
// 18:00 on the 23rd would be 19:00 on the 30th; the meeting has to stay at 18:00, with its
// reminder at 17:45.
TEST_F(Reminder, OfAnAppointmentStoredByAnOlderProgramKeepsItsHourInSummer) {
    diary->Add({{.subject = "Gym",
                 .start = At("2026-03-23 18:00"),
                 .reminder = At("2026-03-23 17:45"),
                 .frequency = "WEEKLY",
                 .appointment = true}});
    EXPECT_EQ(Pass("2026-03-23 17:00", "2026-03-23 18:30", {"dismiss"}), Texts{L"17:45 Gym"});
    EXPECT_EQ(Pass("2026-03-30 17:00", "2026-03-30 18:30", {"dismiss"}), Texts{L"17:45 Gym"});
}

TEST_F(Reminder, AHundredAtOnceDoNotCoverTheScreen) {
    for (int i = 0; i < 100; ++i)
        diary->Add({{.subject = std::to_string(i),
                     .start = At("2026-03-12 09:00"),
                     .reminder = At("2026-03-12 08:45")}});
    // Counted before the check, so that only windows added by the reminders matter. All hundred
    // have to be counted in the list even though fewer than ten windows may open.
    const auto windows = CDllApplication::GetWindows().size();
    TimeHelper::SetNow(At("2026-03-12 08:45"));
    timer.__CheckRemindItem();
    Written();
    EXPECT_LT(CDllApplication::GetWindows().size(), windows + 10);
    EXPECT_EQ(FindInWindows("reminder_num")->GetText(), Text("%1% Reminder(s)", 100));
    Press("dismiss_all");
    // Dismissing all from the list has to take away the single windows as well.
    EXPECT_TRUE(
        WaitFor([] { return !FindInWindows("reminder_num") && !FindInWindows("meeting_item_panel"); }));
}

TEST_F(Reminder, OfWhatThePersonHasAcceptedStandsBeforeAllThatStrangersInviteTo) {
    const auto add = [&](const std::string& subject, const char* answer, const char* organizer) {
        diary->Add({{.subject = subject,
                     .start = At("2026-03-12 09:00"),
                     .reminder = At("2026-03-12 08:45"),
                     .organizer = organizer,
                     .answer = answer,
                     .inviter = "dan@example.org"}});
    };
    // Sixty unanswered invitations with the same start and reminder as the accepted one, so time
    // can't decide the order. The accepted one is added in the middle, so the order of adding
    // can't bring it to the front either.
    for (int i = 0; i < 60; ++i) {
        // Some answer invitations that the person has never sent.
        add("Offer " + std::to_string(i), "NEEDS-ACTION", i % 2 ? "dan@example.org" : "me@example.org");
        if (i == 30)
            add("Surgery", "ACCEPTED", "dan@example.org");
    }
    TimeHelper::SetNow(At("2026-03-12 08:45"));
    timer.__CheckRemindItem();
    Written();
    ASSERT_TRUE(FindInWindows("meeting_item_panel"));
    EXPECT_STREQ(FindInWindows("meeting_item_panel")->FindChild("ical_name")->GetText(), L"Surgery");
    EXPECT_EQ(Rows(FindInWindows("meeting_list"), "ical_name").Titles().at(0), L"Surgery");
    Press("dismiss_all");
    EXPECT_TRUE(
        WaitFor([] { return !FindInWindows("reminder_num") && !FindInWindows("meeting_item_panel"); }));
}

// It was made with a phone or a web calendar, whose invitations lie in no mailbox.
TEST_F(Reminder, OfAMeetingOfWhichOnlyAnswersAreKnownStandsWithThoseOfThePersonWhenAFriendHasAnswered) {
    // Makes dan a known correspondent. Of the three speakers he alone has been written to, so his
    // answer alone lets the meeting count as agreed to.
    diary->WriteTo("dan@example.org");
    for (const std::string speaker : {"dan@example.org", "eve@example.net", "?"}) {
        diary->Add({{.subject = speaker,
                     .start = At("2026-03-12 09:00"),
                     .organizer = "me@example.org",
                     .inviter = speaker}});
        Written();
        EXPECT_EQ(UI::Reminders::IsAgreedTo(diary->Meetings().GetMeeting(speaker)),
                  speaker == "dan@example.org")
            << speaker;
    }
    // The stored organizer is the person, but as the meeting is known only from dan's message, his
    // address is what has to be shown.
    EXPECT_THAT(PluginNS::MeetingTexts::Organizer(*diary->Meetings().GetMeeting("dan@example.org")),
                testing::EndsWith(L" (dan@example.org)"));
}

// Behind other windows the list is as good as closed.
TEST_F(Reminder, WhoeverLetsTheListLieSeesWhatComesNext) {
    const auto add = [](const Diary& to, const std::string& subject, const char* reminder) {
        to.Add({{.subject = subject, .start = At("2026-03-12 10:00"), .reminder = At(reminder)}});
    };
    const auto look = [this](const char* time) {
        TimeHelper::SetNow(At(time));
        timer.__CheckRemindItem();
        Written();
    };
    const Diary other("other@example.org");
    // Nine due together bring up the list. \"Late\" follows five minutes after in the same
    // account, and \"Call\" another five later in the other one.
    for (int i = 0; i < 9; ++i)
        add(*diary, std::to_string(i), "2026-03-12 08:45");
    add(*diary, "Late", "2026-03-12 08:50");
    add(other, "Call", "2026-03-12 08:55");
    look("2026-03-12 08:45");
    ASSERT_TRUE(FindInWindows("reminder_num"));
    ZQ::UI::INativeWindow* const window = FindInWindows("reminder_num")->GetWindow();
    window->SetShowState(ZQ::UI::ShowMinimized);
    look("2026-03-12 08:50");
    // A new reminder has to bring the minimized list back rather than be added to it unseen.
    EXPECT_EQ(window->GetShowState(), ZQ::UI::ShowNormal);

    look("2026-03-12 08:55");
    // Each account has a list of its own: the one found now holds the other account's single
    // reminder and none of the first's.
    EXPECT_EQ(Rows(FindInWindows("meeting_list"), "ical_name").Titles(), Texts{L"Call"});
    UI::ICalendarAlarmFormAction::ShowForm(diary->Context());
    Written();
    // Nine and \"Late\". The other account's reminder isn't counted.
    EXPECT_EQ(FindInWindows("reminder_num")->GetText(), Text("%1% Reminder(s)", 10));
    Press("dismiss_all");
    EXPECT_TRUE(WaitFor([] { return !FindInWindows("reminder_num"); }));
}

TEST_F(Reminder, DismissAllAnswersOnlyWhatIsListed) {
    AddCall();
    diary->Add({{.subject = "Next", .start = At("2026-03-12 09:30"), .reminder = At("2026-03-12 08:46")}});
    TimeHelper::SetNow(At("2026-03-12 08:45"));
    UI::ICalendarAlarmFormAction::ShowForm(diary->Context());
    Written();
    // \"Next\" falls due at this moment, but no check has run, so the list on screen still shows
    // \"Call\" alone.
    TimeHelper::SetNow(At("2026-03-12 08:46"));
    Press("dismiss_all");
    // An alert time of 0 means that no reminder is left. That of \"Next\" stays as it was, since
    // it wasn't listed when the button was pressed.
    EXPECT_EQ(diary->Meetings().GetMeeting("Call")->GetAlertTime(), 0);
    EXPECT_EQ(diary->Meetings().GetMeeting("Next")->GetAlertTime(), At("2026-03-12 08:46"));
    Press("dismiss_all");
}

// The second half of the click falls on the next row, or on the window that lay under the first.
TEST_F(Reminder, ADoubleClickAnswersOne) {
    AddCall();
    diary->Add({{.subject = "Next", .start = At("2026-03-12 09:00"), .reminder = At("2026-03-12 08:45")}});
    // Rounds 0 and 1 try the single windows, 2 and 3 the list; even rounds dismiss and odd ones
    // snooze.
    for (int round = 0; round < 4; ++round) {
        const int now = At("2026-03-12 08:46") + 60 * round;
        TimeHelper::SetNow(now);
        const char* const button = round % 2 ? "btn_snooze" : "dismiss";
        // Makes both due again at this minute, whatever the round before did to them.
        diary->Meetings().UpdateMeetingTime({"Call", "Next"}, now);
        Written();
        round < 2 ? timer.__CheckRemindItem() : UI::ICalendarAlarmFormAction::ShowForm(diary->Context());
        Written();
        Press(button);
        // Looked up anew after the first click, so this is the button that now lies where the
        // second half of a double click would go: the other window's, or the list's for its next
        // row.
        ZQ::UI::IUIObject* const left = FindInWindows(button);
        ASSERT_TRUE(left);
        ClickAgain(left);
        Written();
        // One answered, one still due. With 0 the second half would have answered the other
        // reminder too.
        EXPECT_EQ(diary->Meetings().GetAllAlertList(now).size(), 1u) << round;
        left->GetWindow()->Close(0);
        Written();
    }
}

TEST_F(Reminder, GoesWithItsMeeting) {
    AddCall();
    TimeHelper::SetNow(At("2026-03-12 08:45"));
    timer.__CheckRemindItem();
    Written();
    ASSERT_TRUE(FindInWindows("meeting_item_panel"));
    diary->Meetings().DeleteMeeting("Call");
    Written();
    EXPECT_FALSE(FindInWindows("meeting_item_panel"));
}

TEST_F(Reminder, OpensAMeetingWhoseMailIsGone) {
    AddCall();
    TimeHelper::SetNow(At("2026-03-12 08:45"));
    timer.__CheckRemindItem();
    Written();
    const auto windows = CDllApplication::GetWindows().size();
    Click(FindInWindows("meeting_item_panel"));
    EXPECT_TRUE(WaitFor([] { return !FindInWindows("meeting_item_panel"); }));
    // The number stays the same because one window closes and one opens.
    EXPECT_EQ(CDllApplication::GetWindows().size(), windows) << "its page instead of the reminder";
}

// With a daily meeting, one that is snoozed, one that is cancelled and one that is moved. Berlin on Thursday,
// New York from Saturday and Tokyo from Monday.
TEST_F(Reminder, AWeekHasEachOnceAtItsTime) {
    const auto put = [&](const std::string& id, const std::string& lines,
                         const std::string& method = "REQUEST") {
        diary->Services().EMailSyncToDbLoop()->ASyncSaveAppointment(
            "BEGIN:VCALENDAR\nMETHOD:" + method + "\nBEGIN:VEVENT\nUID:" + id + "\nSUMMARY:" + id + "\n" +
                lines + "\nEND:VEVENT\nEND:VCALENDAR",
            {});
        Written();
    };
    const auto alarm = [](const std::string& lead) {
        return "\nBEGIN:VALARM\nACTION:DISPLAY\nTRIGGER:-PT" + lead + "\nEND:VALARM";
    };
    // At() and the hours shown follow the zone that is set, so this has to be called before the
    // times of the next Pass() are worked out.
    const auto travel = [](const char* zone) {
        setenv("TZ", zone, 1);
        tzset();
    };
    // 13:00 UTC is 14:00 in Berlin, 09:00 in New York, which has summer time already, and 22:00 in
    // Tokyo. With two hours' lead the reminders come at 12:00, 07:00 and 20:00.
    put("daily", "DTSTART:20260312T130000Z\nDTEND:20260312T133000Z\nRRULE:FREQ=DAILY" + alarm("2H"));
    put("once", "DTSTART:20260313T150000Z\nDTEND:20260313T160000Z" + alarm("30M"));
    put("off", "DTSTART:20260314T160000Z\nDTEND:20260314T170000Z");
    put("moved", "DTSTART:20260315T160000Z\nDTEND:20260315T170000Z");
    put("whole day", "DTSTART;VALUE=DATE:20260317" + alarm("1H"));

    EXPECT_EQ(Pass("2026-03-12 09:00", "2026-03-13 00:00", {"dismiss"}), Texts{L"12:00 daily"});
    // The buttons go by order of appearance: daily is dismissed at 12:00, once is snoozed at 15:30
    // and dismissed at 15:35.
    EXPECT_EQ(Pass("2026-03-13 00:00", "2026-03-14 00:00", {"dismiss", "btn_snooze", "dismiss"}),
              (Texts{L"12:00 daily", L"15:30 once", L"15:35 once"}));
    put("off", "DTSTART:20260314T160000Z", "CANCEL");
    travel("America/New_York");
    EXPECT_EQ(Pass("2026-03-14 00:00", "2026-03-15 00:00"), (Texts{L"07:00 daily", L"09:00 daily"}));
    // The same UID without a RECURRENCE-ID moves the whole meeting. 20:00 UTC is 16:00 in New
    // York, hence 15:45 and 16:00.
    put("moved", "DTSTART:20260315T200000Z\nDTEND:20260315T210000Z");
    EXPECT_EQ(Pass("2026-03-15 00:00", "2026-03-16 00:00"),
              (Texts{L"07:00 daily", L"09:00 daily", L"15:45 moved", L"16:00 moved"}));
    travel("Asia/Tokyo");
    // A whole day has a date and no zone: it begins at midnight wherever the person is, so its
    // hour of lead falls on the 16th at 23:00 in Tokyo.
    EXPECT_EQ(Pass("2026-03-16 14:00", "2026-03-17 12:00"),
              (Texts{L"20:00 daily", L"22:00 daily", L"23:00 whole day", L"00:00 whole day"}));
}

TEST_F(Reminder, OfAMeetingThatCameToBothAccountsComesOnce) {
    AddCall("DAILY");
    const Diary other("other@example.org");
    other.Add({{.subject = "Call",
                .start = At("2026-03-12 09:00"),
                .reminder = At("2026-03-12 08:45"),
                .frequency = "DAILY"}});
    // Dismissing it once has to do for both accounts, or the other's would come at 09:00.
    EXPECT_EQ(Pass("2026-03-12 08:40", "2026-03-12 09:10", {"dismiss"}), Texts{L"08:45 Call"});
    diary->Meetings().DeleteMeeting("Call");
    Written();
    // With the first account's copy gone, the other's takes over for the next day.
    EXPECT_EQ(Pass("2026-03-13 08:40", "2026-03-13 09:10", {"dismiss"}), Texts{L"08:45 Call"});
}

// A filter takes the invitation for spam, or the one who hosts that mailbox doesn't want it to be seen. What
// the person has declined is another matter.
TEST_F(Reminder, ComesInTheOtherAccountWhenTheMeetingGoesFromTheFirst) {
    const Diary other("other@example.org");
    // The answer doubles as the subject, so the titles tell the two apart.
    for (const std::string answer : {"ACCEPTED", "DECLINED"}) {
        const Diary::Entry call{.subject = answer,
                                .start = At("2026-03-12 09:00"),
                                .reminder = At("2026-03-12 08:45"),
                                .organizer = "dan@example.org",
                                .answer = answer.c_str(),
                                .inviter = "dan@example.org"};
        diary->Add({call});
        other.Add({call});
    }
    EXPECT_THAT(Pass("2026-03-12 08:40", "2026-03-12 08:48"),
                testing::UnorderedElementsAre(L"08:45 ACCEPTED", L"08:45 DECLINED"));
    diary->Meetings().DeleteMeeting("ACCEPTED");
    diary->Meetings().DeleteMeeting("DECLINED");
    Written();
    // Both windows were closed, not dismissed. At the next check the accepted meeting is owed
    // again by the other account, while the declined one stays away.
    EXPECT_EQ(Pass("2026-03-12 08:48", "2026-03-12 08:55", {"dismiss"}), Texts{L"08:48 ACCEPTED"});
}

// Whoever is invited, too, knows the meeting's id, and could send one account another place or time.
TEST_F(Reminder, ComesTwiceWhereTheAccountsWereToldDifferentThings) {
    const int start = At("2026-03-12 09:00"), reminder = At("2026-03-12 08:45");
    const auto entry = [&](const char* subject) {
        return Diary::Entry{.subject = subject, .start = start, .reminder = reminder, .frequency = "DAILY"};
    };
    const Diary other("other@example.org");
    // This account has the plain entries; the first gets the same four, each differing in one
    // thing. Every difference has to be enough for two reminders.
    other.Add({entry("Place"), entry("Time"), entry("Sender"), entry("Place of one day")});
    auto place = entry("Place"), time = entry("Time"), sender = entry("Sender");
    place.place = "evil.example";
    time.start = At("2026-03-12 10:00");
    sender.inviter = "eve@example.org"; // who could cancel it once it has reminded
    diary->Add({place, time, sender, entry("Place of one day")});
    diary->Write([&](auto&) {
        PluginNS::CChangedOccurrences changes;
        // The start stays the same and only this date's place differs, so comparing the series
        // alone would miss it.
        changes.Set(start, {.start = start, .told = 1, .place = "evil.example"});
        auto meeting = diary->Writing()->QueryMeetingBean("Place of one day");
        meeting->occurrences = changes.GetText();
        meeting.Update();
    });
    Texts twice;
    for (const wchar_t* text : {L"08:45 Place", L"08:45 Time", L"08:45 Sender", L"08:45 Place of one day"})
        twice.insert(twice.end(), 2, text);
    // Eight times \"dismiss\", for four subjects in two accounts: 8 can't become a pointer, so the
    // braces give a count and a value.
    EXPECT_THAT(Pass("2026-03-12 08:40", "2026-03-12 08:50", {8, "dismiss"}),
                testing::UnorderedElementsAreArray(twice));
}

TEST_F(Reminder, ComesOnceAlsoWhenTheLaterAccountHasTheMeetingFirst) {
    const Diary other("other@example.org");
    const Diary::Entry call{
        .subject = "Call", .start = At("2026-03-12 09:00"), .reminder = At("2026-03-12 08:45")};
    other.Add({call});
    EXPECT_EQ(Pass("2026-03-12 08:40", "2026-03-12 08:50"), Texts{L"08:45 Call"});
    // The first account learns of the meeting after the other has shown its reminder. That showing
    // has to count for it as well, so nothing comes at 08:50, and the start is then announced
    // once.
    diary->Add({call});
    EXPECT_EQ(Pass("2026-03-12 08:50", "2026-03-12 08:51"), Texts{});
    Written();
    EXPECT_EQ(Pass("2026-03-12 08:51", "2026-03-12 09:10"), Texts{L"09:00 Call"});
}

// As when the person has invited the other account, and wants no reminder or an early one in the first.
TEST_F(Reminder, ComesWhereAnotherAccountHasTheMeetingButRemindsOtherwise) {
    const Diary other("other@example.org");
    for (const char* subject : {"None", "Early"}) {
        const int start = At("2026-03-12 11:00"), early = At("2026-03-12 09:00");
        // A reminder of 0 is none at all, which is the case of \"None\". \"Early\" has one two
        // hours ahead.
        diary->Add({{.subject = subject, .start = start, .reminder = *subject == 'E' ? early : 0}});
        other.Add({{.subject = subject, .start = start, .reminder = At("2026-03-12 10:45")}});
    }
    // Dismissing the early reminder must not silence the one that the other account has for 10:45.
    EXPECT_EQ(Pass("2026-03-12 08:55", "2026-03-12 09:05", {"dismiss"}), Texts{L"09:00 Early"});
    EXPECT_THAT(Pass("2026-03-12 10:40", "2026-03-12 10:50", {"dismiss", "dismiss"}),
                testing::UnorderedElementsAre(L"10:45 None", L"10:45 Early"));
}

TEST_F(Reminder, EachAccountHasOneWindowForAMeetingWhichGoesWithIt) {
    AddCall();
    std::optional<Diary> other("other@example.org");
    // Starts at 09:30 instead of 09:00, so the accounts disagree and both show a window.
    other->Add({{.subject = "Call", .start = At("2026-03-12 09:30"), .reminder = At("2026-03-12 08:45")}});
    // The windows stay open through three checks, the last at the start of the first meeting. None
    // of them may add a second window for the same account.
    for (const char* time : {"2026-03-12 08:45", "2026-03-12 08:46", "2026-03-12 09:00"}) {
        TimeHelper::SetNow(At(time));
        timer.__CheckRemindItem();
        Written();
    }
    other.reset();
    Written();
    // Pass() lists whatever window is open, so a single entry shows both that the checks added
    // none and that the other account's went with it.
    EXPECT_EQ(Pass("2026-03-12 09:05", "2026-03-12 09:06"), Texts{L"09:05 Call"});
}

TEST_F(Reminder, TellsHowFarATimeIs) {
    // Under a minute either way is now. Minutes are rounded up, 61 seconds to 2 and 3599 to 60;
    // hours and days are rounded down, 9000 seconds to 2 hours and 74 hours to 3 days.
    const std::pair<int, std::wstring> cases[] = {{59, Said("Now")},
                                                  {-59, Said("Now")},
                                                  {-61, Text("%1% minutes overdue", 2)},
                                                  {3599, Text("%1% minutes", 60) + Said("later")},
                                                  {9000, Text("%1% hours", 2) + Said("later")},
                                                  {-86399, Text("%1% hours overdue", 23)},
                                                  {-(3 * 24 + 2) * 3600, Text("%1% days overdue", 3)}};
    for (const auto& [seconds, text] : cases)
        EXPECT_EQ(UI::Reminders::RelativeTime(TimeHelper::Now() + seconds), text);

    AddCall("DAILY");
    // Before the series its first date is shown, after that the nearest. At 21:00 the starts of
    // the 14th and 15th are both twelve hours away and the earlier one wins; a minute later it is
    // the next.
    const std::pair<const char*, const char*> nearest[] = {{"2026-03-01 09:00", "2026-03-12 09:00"},
                                                           {"2026-03-14 21:00", "2026-03-14 09:00"},
                                                           {"2026-03-14 21:01", "2026-03-15 09:00"}};
    for (const auto& [now, start] : nearest) {
        TimeHelper::SetNow(At(now));
        EXPECT_EQ(UI::Reminders::DisplayStart(*diary->Meetings().GetMeeting("Call")), At(start)) << now;
    }
}

TEST_F(Reminder, TheListAnswersItsSelectedRowAndClosesAfterTheLast) {
    // Opened while nothing is due, so the list has to fill itself when the meetings are stored.
    UI::ICalendarAlarmFormAction::ShowForm(diary->Context());
    Written();
    ASSERT_TRUE(FindInWindows("reminder_num"));
    const Rows rows(FindInWindows("meeting_list"), "ical_name");
    // After some seconds, each reminder has a window with such buttons, too.
    ZQ::UI::IUIObject* const buttons = FindInWindows("dismiss_all")->GetParent();
    diary->Add({{.subject = "A", .start = At("2026-03-12 10:00"), .reminder = At("2026-03-12 07:50")},
                {.subject = "B", .start = At("2026-03-12 08:00") + 30, .reminder = At("2026-03-12 07:40")},
                {.subject = "C", .start = At("2026-03-12 11:00"), .reminder = At("2026-03-12 07:30")},
                {.subject = "D",
                 .start = At("2026-03-12 12:00"),
                 .reminder = At("2026-03-12 07:20"),
                 .frequency = "DAILY"}});
    // The latest reminder stands first, from 07:50 down to 07:20, whatever the starts are.
    EXPECT_SOON(rows.Titles(), Texts{L"A", L"B", L"C", L"D"});
    // Second in the list, but its start is the nearest, half a minute past eight.
    EXPECT_EQ(rows.Selected(), Texts{L"B"});

    Press("dismiss", buttons);
    EXPECT_SOON(rows.Titles(), Texts{L"A", L"C", L"D"});
    // The selection goes on to the row that followed the answered one.
    EXPECT_EQ(rows.Selected(), Texts{L"C"});
    EXPECT_EQ(FindInWindows("reminder_num")->GetText(), Text("%1% Reminder(s)", 3));

    Click(rows[L"C"]);
    // Up from C selects A, so the snooze below has to act on the row chosen by key, not on the one
    // clicked last.
    PressKey(ZQ::Types::KeyUp);
    UI::CPopupButtonWrapper delay;
    delay.Attach(buttons->FindChild("cbx_delaytime"));
    delay.SetSelectedIndex(13);
    Press("btn_snooze", buttons);
    EXPECT_SOON(rows.Titles(), Texts{L"C", L"D"});
    // The chosen delay is two weeks, counted from the current time, 08:00 on the 12th, and not
    // from the reminder at 07:50.
    EXPECT_EQ(diary->Meetings().GetMeeting("A")->GetAlertTime(), At("2026-03-26 08:00"));

    Press("dismiss_all", buttons);
    EXPECT_TRUE(WaitFor([] { return !FindInWindows("reminder_num"); }));
    Written();
    EXPECT_EQ(diary->Meetings().GetMeeting("C")->GetAlertTime(), 0);
    // For a series, dismissing leads on to the next date's reminder, while the single meeting C
    // has none left.
    EXPECT_EQ(diary->Meetings().GetMeeting("D")->GetAlertTime(), At("2026-03-13 07:20"));
}

} // namespace
