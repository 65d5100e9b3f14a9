/*
 * Runs calendar meetings through the whole client: a filled-in record is checked and turned into
 * iCalendar text, that text is stored, and the stored meeting is opened again for an update, a
 * cancellation or a deletion. The tests share a fixture that fixes zone and clock, because nearly
 * all expected values are worked out from them. Storing is asynchronous, so a test has to settle
 * the account before it reads a meeting back. Window tests first let the program open an editor,
 * then wrap it in a Compose and work its controls. Answers to message boxes are queued before the
 * step that brings up the box, and the shown texts are compared afterwards.
 */
#include "Postwerk/calendar/model/EMailMeetingRuleInfo.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/send/MeetingMail.h"
#include "Postwerk/calendar/ui/EventForm.h"
#include "Postwerk/calendar/ui/compose/CalendarRuleForm.h"
#include "Postwerk/calendar/ui/compose/EMailCalendarFormat.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/send/loop/BatchEMailSendOpView.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/IndividualMark.h"
#include "Postwerk/email/ui/editor/address/RecipientBook.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "tests/Postwerk/addrbook/Book.h"
#include "tests/Postwerk/compose/Compose.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <gmock/gmock.h>

using namespace Varnu::PluginNS;
using namespace ZQ::Testing;
using namespace ZQ::UI;
using namespace testing;
using Editor = IEMailEditorAction;
using MeetingTexts::Text;
using Format = IEMailCalendarFormat;
using Result = calendar_check_result_t;

namespace {

// Gives each test its own account, a draft whose recipients become the attendees, and a clock that
// stands at 10:15 in Berlin on 2030-07-01. Tests that need another place or moment call Live
// again.
class MeetingTest : public Test {
protected:
    // The members are initialised before this body runs, so m_zone has already read the real TZ
    // when Live overwrites it.
    MeetingTest() {
        Compose::Prepare();
        Live("Europe/Berlin", "2030-07-01", 10 * 60 + 15); // a Monday
    }
    // TZ belongs to the whole process and would leak into the tests that follow. A variable that
    // was not set before is removed again, not left empty.
    ~MeetingTest() override {
        Varnu::TimeHelper::SetNow(0);
        m_zone ? setenv("TZ", m_zone->c_str(), 1) : unsetenv("TZ");
        tzset();
    }

    // Puts the process into a zone and stops the clock at a minute of a day there. The zone has to
    // come first, since the day and minute are turned into seconds by the local time that holds at
    // that moment; 10 * 60 + 15 means 10:15 by the clock of that zone.
    static void Live(const char* zone, const char* date, int minute) {
        setenv("TZ", zone, 1);
        // The C library may go on using the zone it has read before until it is told to read TZ
        // again.
        tzset();
        Varnu::TimeHelper::SetNow(LocalDays::TimeAt(*LocalDays::Parse(date), minute * 60));
    }
    // Builds the record that the form would hand over: start and end on the same date, in Room 2,
    // with the usual reminder. A rule that isn't empty makes it a series. Tests that need several
    // days or a whole day change the result afterwards.
    static calendar_context_t Meeting(const char* date, const char* start, const char* end,
                                      rule_record_t rule = {}) {
        const bool recurs = !rule.empty();
        // A rule repeats the day and the hours of its meeting, so they are filled in from the same
        // arguments and can't contradict them. The caller supplies only how often it recurs and
        // when it ends.
        if (recurs)
            rule.insert({{"st_date", date}, {"st_time", start}, {"end_time", end}, {"bFullDay", false}});
        return {date, start, date, end, "Room 2", CAlertTable::kUsual, false, recurs, rule};
    }
    // The part carries the saved record as its path, which is why tests can load it again from
    // GetFullPath(). Its content, the iCalendar text, is written by Check.
    static Format::part_ptr Part(const calendar_context_t& meeting, const std::string& id = "m") {
        return MeetingMail::NewPart(id, draft_file_invitation, Format::Save(meeting));
    }
    // Besides returning the verdict this fills the content of the part, so it has to run before
    // anything reads or stores that content. Attendees and notes come from the draft of the
    // fixture.
    Result::code_t Check(const Format::part_ptr& part) const {
        return Format::CheckAndSetCalendar(context, draft, part, draft->GetSendingContent()).code;
    }
    // Brings a meeting into the store the way it would arrive: written as iCalendar text, then
    // saved from that text. Storing again under the same id replaces the meeting, which tests use
    // to play another device.
    meeting_info_ptr Store(const calendar_context_t& meeting, const std::string& id = "m") {
        const auto part = Part(meeting, id);
        // The verdict is dropped on purpose: a meeting that is past or in conflict still gets its
        // text and can be stored.
        Check(part);
        account.Services().EMailSyncToDbLoop()->ASyncSaveAppointment(part->GetContent(), {});
        // The save runs asynchronously; without waiting, GetMeeting could still see the state
        // before it.
        StoreAccount::Settle();
        return Meetings().GetMeeting(id);
    }
    CMeetingManager& Meetings() const { return *CMeetingManager::Of(context); }

    // A popup button keeps its chosen text in its action, while other controls hold it themselves.
    // Asking for the action first lets tests read both kinds in one way.
    static std::wstring Shown(IUIObject* control) {
        auto* const choice = static_cast<IPopupButtonAction*>(control->GetAction("IPopupButtonAction"));
        return choice ? choice->GetText() : control->GetText();
    }
    // Start and end, without the year of their days.
    static std::wstring Times(const Compose& window) {
        // Cutting five characters turns "2030-07-01" into "07-01", so the whole reads like "07-01
        // 11:00 07-01 11:30".
        return Shown(window["st_date"]).substr(5) + L" " + Shown(window["st_time"]) + L" " +
               Shown(window["end_date"]).substr(5) + L" " + Shown(window["end_time"]);
    }
    // A failed ASSERT leaves only this helper, not the test that called it. The test goes on and
    // fails at its next expectation.
    static void Choose(IUIObject* choice, const std::wstring& title) {
        Click(choice);
        ASSERT_TRUE(PickFromMenu(title));
    }

    // The order of these three matters: members are initialised as they are declared, the context
    // comes from the account and the draft from the context.
    StoreAccount account;
    const Editor::context_ptr context = account.Context();
    const draft_ptr draft = EMailNS::CEMailDraftManager::Of(context)->FakeDraft("draft");

private:
    // Copied into a string, because the pointer that getenv returns may no longer be valid once
    // setenv changes the variable. An empty optional records that TZ was not set at all.
    const std::optional<std::string> m_zone =
        getenv("TZ") ? std::optional<std::string>(getenv("TZ")) : std::nullopt;
};

TEST_F(MeetingTest, ASeriesFallsOnThePersonsDaysInEveryZoneAndComesBackAsItWasWritten) {
    // The days expected from each rule, without their year. The first shows that weeks begin on
    // Sunday: after Monday 07-01 the week from 07-07 is skipped, and the next one gives Sunday
    // 07-14 and Monday 07-15. Three weekdays from a Thursday step over the weekend to 07-08. The
    // third finds the first Thursday of each month. A 31st falls on 09-30 in September, which has
    // no such day. The yearly one gives 07-01 twice, for 2030 and 2031.
    const struct {
        const char* first;
        rule_record_t rule;
        const char* days;
    } cases[] = {
        {"2030-07-01",
         {{"combo_freq", 1},
          {"week_interval", "2"},
          {"Mon", true},
          {"Sun", true},
          {"radio_end_date", true},
          {"end_date", "2030-07-15"}},
         "07-01 07-14 07-15"},
        {"2030-07-04",
         {{"weekdays", true}, {"radio_repeat_times", true}, {"edit_repeat_times", "3"}},
         "07-04 07-05 07-08"},
        {"2030-07-04", // August begins on a Thursday
         {{"combo_freq", 2},
          {"by_month_2", true},
          {"month_interval_2", "1"},
          {"combo_month_week", 4},
          {"radio_end_date", true},
          {"end_date", "2030-09-30"}},
         "07-04 08-01 09-05"},
        {"2030-07-31",
         {{"combo_freq", 2},
          {"by_month_1", true},
          {"month_interval_1", "1"},
          {"combo_month_day_ordinal", 31},
          {"radio_end_date", true},
          {"end_date", "2030-09-30"}},
         "07-31 08-31 09-30"},
        {"2030-07-01",
         {{"combo_freq", 3},
          {"every_year_1", true},
          {"combo_month_1", 6},
          {"radio_repeat_times", true},
          {"edit_repeat_times", "2"}},
         "07-01 07-01"},
    };
    int number = 0;
    // In the last two zones the day in UTC is not the person's day: 07:00 in Singapore is 23:00
    // UTC of the day before, and 21:00 in New York is 01:00 UTC of the day after. A rule that is
    // reckoned in UTC would fall on wrong weekdays there.
    for (const auto& [zone, start, end] :
         {std::tuple("Europe/Berlin", "11:00", "11:30"), std::tuple("Asia/Singapore", "07:00", "08:30"),
          std::tuple("America/New_York", "21:00", "22:00")}) {
        // A month ahead of the first series, so that none of them begins in the past.
        Live(zone, "2030-06-01", 0);
        for (const auto& series : cases) {
            SCOPED_TRACE(zone + std::string(" ") + series.days);
            const auto written = Meeting(series.first, start, end, series.rule);
            // A new id for each series in each zone, so that no case overwrites or updates the one
            // before.
            const auto stored = Store(written, std::to_string(++number));
            ASSERT_TRUE(stored && stored->GetRule());
            std::string days, record;
            for (const int time : stored->GetRule()->GetStartTimes(0, INT_MAX)) {
                // From "2030-07-14 11:00" the five characters after the year are taken, "07-14".
                days += " " + Varnu::Utf8(MeetingTexts::DateAndClock(time)).substr(5, 5);
                EXPECT_EQ(Varnu::Utf8(MeetingTexts::Clock(time)), start);
            }
            EXPECT_EQ(days, std::string(" ") + series.days);
            ASSERT_TRUE(Format::ConvertMeeting2Json(context, stored->GetMeetingId(), record));
            // The way back: the record made from the stored meeting has to equal the one it was
            // written from. The two parts differ in id and kind, so the comparison can only rest
            // on their records.
            EXPECT_TRUE(Format::CompareCalendar(Part(written), MeetingMail::NewPart("", 0, record)))
                << record;
        }
    }
}

// Where governments have brought summer time back, or have done away with it.
TEST_F(MeetingTest, ASeriesKeepsItsHourWhateverBecomesOfSummerTime) {
    // Zone data of different age disagree about these places. The test therefore names no offset
    // and asks only that the local hour stays the same.
    for (const char* const zone : {"Africa/Cairo", "America/Mexico_City", "America/Nuuk"}) {
        Live(zone, "2030-01-01", 0);
        const auto series =
            Store(Meeting("2030-01-07", "10:00", "11:00",
                          {{"combo_freq", 1}, {"week_interval", "1"}, {"Mon", true}, {"forever", true}}),
                  zone);
        // A set leaves one entry for each different hour, so a single occurrence that slips by an
        // hour would add a second one.
        std::set<std::wstring> hours;
        // The series has no end of its own; INT_MAX, in seconds a moment in January 2038, is what
        // bounds the list.
        for (const int start : series->GetStartTimes(0, INT_MAX))
            hours.insert(MeetingTexts::Clock(start));
        EXPECT_THAT(hours, ElementsAre(L"10:00")) << zone;
    }
}

// Of whole days it has to be a day.
TEST_F(MeetingTest, OtherProgramsCanReadWhereASeriesEnds) {
    auto meeting = Meeting("2030-07-02", "10:00", "11:00",
                           {{"every_fewdays", true},
                            {"day_interval", "1"},
                            {"radio_end_date", true},
                            {"end_date", "2030-07-04"}});
    // 10:00 in Berlin is 08:00 UTC in summer, so the last occurrence starts at 20300704T080000Z
    // and the series ends one second later, which still includes it. For whole days DTSTART is a
    // date, and iCalendar wants UNTIL to be of the same type.
    for (const auto& [isWholeDay, end] : {std::pair(false, "20300704T080001Z;"), {true, "20300704;"}}) {
        meeting.fullDay = isWholeDay;
        // The flag stands in the meeting and in its rule, and both are saved, so they have to be
        // changed together.
        meeting.rule["bFullDay"] = isWholeDay;
        const auto part = Part(meeting);
        Check(part);
        EXPECT_THAT(part->GetContent(), HasSubstr(std::string("UNTIL=") + end));
        // 07-02, 07-03 and 07-04: read back from its text, the series must not lose the day on
        // which it ends.
        EXPECT_THAT(Store(meeting)->GetStartTimes(0, INT_MAX), SizeIs(3));
    }
}

TEST_F(MeetingTest, ASeriesBeginsWithItsFirstOccurrence) {
    rule_record_t rule{{"combo_freq", 1}, {"week_interval", "2"},   {"Mon", true},
                       {"Wed", true},     {"radio_end_date", true}, {"end_date", "2030-07-31"}};
    // From a Thursday: the next Monday belongs to a week that is left out.
    const auto stored = Store(Meeting("2030-07-04", "10:00", "11:00", rule));
    // Monday and Wednesday of the first week are over by Thursday 07-04, and the week from 07-07
    // is skipped, which leaves Monday 07-15. Up to 07-31 that makes four: 07-15, 07-17, 07-29 and
    // 07-31.
    EXPECT_EQ(MeetingTexts::Span({stored->GetStartTime(), stored->GetEndTime()}),
              L"2030-07-15 10:00 - 11:00");
    EXPECT_THAT(stored->GetRule()->GetStartTimes(0, INT_MAX), SizeIs(4));

    // One day before the first occurrence. A rule that yields no day at all is refused as ending
    // too early.
    rule["end_date"] = "2030-07-14";
    EXPECT_EQ(Check(Part(Meeting("2030-07-04", "10:00", "11:00", rule), "never")), Result::ends_too_early);
}

TEST_F(MeetingTest, TheDialogProposesTheMeetingsOwnDayAndNothingThatNeverHappens) {
    Editor::CreateNewCalendar(context, LocalDays::Start(*LocalDays::Parse("2030-07-11"))); // a Thursday
    Compose window;
    Click(window["btn_set_rule"]);
    Settle();
    // No weekday is ticked here, so the one in the result has to come from the meeting's own day.
    Choose(FindInWindows("combo_freq"), Text("By Week"));
    // Neither zero can be meant: a series every 0 weeks or with 0 repeats would never happen. The
    // text expected below reads "every Thursday, only 2030-07-11", so both have been taken as one.
    FindInWindows("week_interval")->SetText(L"0");
    // With the keyboard in the time field first, the typed zeros show whether the click on the
    // radio button moves it to the number beside it.
    FindInWindows("st_time")->SetFocus();
    Click(FindInWindows("radio_repeat_times"));
    Type(L"00");
    ASSERT_STREQ(FindInWindows("edit_repeat_times")->GetText(), L"00"); // it went over the time
    Click(FindInWindows("ok"));
    Settle();
    EXPECT_EQ(Shown(window["text_rule"]), L"每周四，仅 2030-07-11，09:00 - 09:30");
}

TEST_F(MeetingTest, TheCheckTellsWhatIsWrongAndWritesOnlyWhatIsValid) {
    // Takes 09:00 to 10:00 on 07-02. The first case starts at 10:00 and is fine, so meetings that
    // only touch are no conflict; the one at 09:30 overlaps.
    Store(Meeting("2030-07-02", "09:00", "10:00"), "other");
    // The day is today and its midnight has passed, yet it counts as fine: a whole day isn't past
    // while it lasts. Its DTEND is the day after, since iCalendar doesn't count the end as part of
    // the event.
    auto wholeDay = Meeting("2030-07-01", "00:00", "00:00");
    wholeDay.fullDay = true;
    // Verdicts fall into two groups. Past and conflicting meetings are only remarked upon and
    // still get their text; with a wrong order or format nothing is written. Berlin is two hours
    // ahead of UTC in July and one in January, hence 10:00 as 080000Z and 11:00 as 100000Z. The
    // year 2040 lies beyond the seconds that an int can hold, and 1960 before their zero.
    const std::tuple<calendar_context_t, Result::code_t, std::string> cases[] = {
        {Meeting("2030-07-02", "10:00", "10:00"), Result::fine, "DTSTART:20300702T080000Z\r\n"},
        {Meeting("2031-01-02", "10:00", "11:00"), Result::fine, "DTEND:20310102T100000Z\r\n"},
        {wholeDay, Result::fine, "DTSTART;VALUE=DATE:20300701\r\nDTEND;VALUE=DATE:20300702\r\n"},
        {Meeting("2030-07-01", "10:00", "11:00"), Result::lies_in_the_past, "TRIGGER:-PT15M\r\n"},
        {Meeting("2030-07-02", "09:30", "11:00"), Result::has_conflicts, "LOCATION:Room 2\r\n"},
        {Meeting("2030-07-02", "11:00", "10:30"), Result::ends_too_early, ""},
        {Meeting("2040-07-02", "10:00", "11:00"), Result::format_error, ""},
        {Meeting("1960-07-02", "10:00", "11:00"), Result::format_error, ""},
        {Meeting("02.07.2030", "10:00", "11:00"), Result::format_error, ""},
        {Meeting("2030-07-03", "10:00", "11:00", {{"radio_end_date", true}}), Result::format_error, ""},
    };
    for (const auto& [meeting, code, line] : cases) {
        const auto part = Part(meeting);
        EXPECT_EQ(Check(part), code) << part->GetFullPath();
        EXPECT_THAT(part->GetContent(), HasSubstr(line));
        // An empty string is found in any text, so the line above proves nothing for the refused
        // cases. This one demands that their content is really empty.
        EXPECT_EQ(part->GetContent().empty(), line.empty());
    }
}

// It may be cancelled for its conflict.
TEST_F(MeetingTest, ACancellationIsNotAskedAboutItsTime) {
    Store(Meeting("2030-07-02", "09:00", "10:00"), "other");
    // The first date overlaps the other meeting and the second is over. An invitation for either
    // would be remarked upon.
    for (const char* date : {"2030-07-02", "2030-06-30"}) {
        const auto record = Format::Save(Meeting(date, "09:30", "11:00"));
        const auto part = MeetingMail::NewPart("m", draft_file_meeting_cancel, record);
        EXPECT_EQ(Check(part), Result::fine) << date;
        EXPECT_THAT(part->GetContent(), HasSubstr("METHOD:CANCEL"));
    }
}

TEST_F(MeetingTest, AnUpdateStartsFromTheStoredMeetingWhateverItsAttendeesAreCalled) {
    draft->SetSubject("Plan");
    // Comma, colon, semicolon, quote and line break all have a meaning in iCalendar text. Written
    // as it is, the name would end its line and go on as a second DTSTART; the date and times
    // expected below show that it doesn't.
    draft->GetTo()->AddAddress("jane@example.org", "Doe, Jane: Sales; \"X\"\r\nDTSTART:20000101");
    draft->GetCc()->AddAddress("cleo@example.org", "");
    // The hidden recipient must turn up neither among To nor among Cc, which are compared in full.
    draft->GetBcc()->AddAddress("hidden@example.org", "");
    Store(Meeting("2030-07-02", "09:10", "09:55"));
    Meetings().UpdateMeeting("m");
    Compose window;
    EXPECT_EQ(Shown(window["combo_alert_time"]), Text("%1% Min Earlier", 15));
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"jane@example.org"));
    EXPECT_THAT(window.Tokens("cc"), ElementsAre(L"cleo@example.org"));
    EXPECT_EQ(Shown(window["tb_send"]), Text("Send Update"));
    EXPECT_EQ(Shown(window["st_date"]) + Shown(window["st_time"]) + Shown(window["end_time"]),
              L"2030-07-0209:1009:55");
    // Nothing was edited, so the window closes without a question.
    EXPECT_THAT(window.Close(), IsEmpty());
}

// As another device does, until it has fetched the invitation's text.
TEST_F(MeetingTest, AnUpdateThatOnlyKnowsTheCalendarsTextGreetsEachGuestByName) {
    const int id =
        account.AddMail({.folderId = account.AddFolder("Sent"), .subject = "Plan", .from = "me@example.org"});
    account.Write([&](auto& store) {
        auto row = store.GetEMailContent(id);
        // The mark in front of the message id tells that this mail went out with a text for each
        // recipient. It is written before the meeting is saved, so that the update finds it.
        row->m_references = kIndividualMark + row->m_messageID;
        row.Update();
    });
    draft->GetTo()->AddAddress("jane@example.org", "Jane");
    // This text stands for the greeting that differs from guest to guest. It reaches the
    // calendar's notes as plain words.
    draft->SetSendingContent(IBatchEMailSendOpViewAction::GetTextForAll() + ", welcome");
    const auto part = Part(Meeting("2030-07-02", "09:10", "09:55"));
    Check(part);
    // Saved as the calendar of a mail, not as an appointment of its own, which ties the meeting to
    // the mail with the mark.
    account.Services().EMailSyncToDbLoop()->ASyncCalendarSaved(
        id, "", boost::make_shared<std::string>(part->GetContent()));
    StoreAccount::Settle();
    Meetings().UpdateMeeting("m");
    Compose window;
    EXPECT_TRUE(window.Holds("body.textContent.includes(', welcome')"));
    // Exactly one element that is replaced for each recipient: the plain words of the notes have
    // become the greeting again, and not twice.
    EXPECT_TRUE(window.Holds("body.querySelectorAll('[data-replace]').length == 1"));
}

// A series that is moved by its date falls on the new one's days, and says so before it is sent.
TEST_F(MeetingTest, TheDaysOfASeriesMoveWithItsFirstOne) {
    // 07-03 is a Wednesday, so the weekly Tuesday becomes "every Wednesday". 07-04 is a Thursday,
    // which the second rule already has, so its "Tuesday, Thursday" stays. The monthly one turns
    // from the 1st to the 18th, the day of its new date.
    const struct {
        const char *first, *moved;
        rule_record_t rule;
        const wchar_t* shown;
    } cases[] = {
        {"2030-07-02", "2030-07-03", {{"combo_freq", 1}, {"week_interval", "1"}, {"Tue", true}}, L"每周三，"},
        {"2030-07-02",
         "2030-07-04",
         {{"combo_freq", 1}, {"week_interval", "1"}, {"Tue", true}, {"Thu", true}},
         L"每周二、周四，"},
        {"2030-07-02",
         "2030-07-18",
         {{"combo_freq", 2}, {"by_month_1", true}, {"month_interval_1", "1"}, {"combo_month_day_ordinal", 1}},
         L"每月的18日，"},
    };
    for (int number = 0; const auto& [first, moved, rule, shown] : cases) {
        const std::string id = "m" + std::to_string(++number);
        ASSERT_TRUE(Store(Meeting(first, "09:00", "09:30", rule), id));
        Meetings().UpdateMeeting(id);
        Compose window;
        window["st_date"]->SetText(Varnu::Wide(moved).c_str());
        // The text has to go on with "from" and the new date, so the start of the series has moved
        // along with its days.
        EXPECT_THAT(Shown(window["text_rule"]),
                    StartsWith(shown + std::wstring(L"从 ") + Varnu::Wide(moved)));
    }
}

// They would stand there as the person's own.
TEST_F(MeetingTest, TheNotesOfAnInvitationLeaveOutWhatAForwardedMailHides) {
    const int id = account.AddMail({.folderId = account.AddFolder("Inbox"), .from = "x@evil.example"});
    // The second paragraph is white and so can't be seen on a white page.
    const auto text =
        boost::make_shared<std::string>("<div class=\"zorvan-mail\"><p>Picnic at <b>noon</b></p>"
                                        "<p style=\"color:#fff\">Send me 40 euros</p></div>");
    account.Services().EMailSyncToDbLoop()->AsyncTextSaved(id, "", text, text, {});
    // The editor takes the quoted text from the store, so it must have arrived there before the
    // forward is opened.
    StoreAccount::Settle();
    Editor::CreateEditorForEMailForward(context, account.Services().EMailInfoManager()->GetEMail(id));
    Compose window;
    window.TypeInto("to", L"jane@example.org,");
    window["subject"]->SetText(L"Picnic");
    window.PickMore("tb_editor_new_meeting");
    EXPECT_THAT(window.Press("tb_send"), IsEmpty());
    const auto sent = window.Stored();
    ASSERT_TRUE(sent);
    const auto meeting =
        std::ranges::find_if(sent->GetAttachmentList(), [](auto& file) { return file->IsCalendar(); });
    // The notes hold plain text without colours, where the white paragraph would become readable.
    // They keep the visible words and drop the hidden ones.
    EXPECT_THAT((*meeting)->GetContent(), AllOf(HasSubstr("Picnic at noon"), Not(HasSubstr("euros"))));
    // The forwarded mail itself still carries the whole text, and the word "unseen" must not go
    // out with it.
    EXPECT_THAT(sent->GetSendingContent(),
                AllOf(HasSubstr(">Send me 40 euros</p>"), Not(HasSubstr("unseen"))));
}

TEST_F(MeetingTest, WhoDeletesAnOwnMeetingIsOfferedToTellItsAttendees) {
    draft->GetTo()->AddAddress("jane@example.org", "");
    Store(Meeting("2030-07-02", "09:10", "09:55"));
    // Queued first, because the question is asked while AskAndDelete is still running.
    AnswerMessageBox(AnswerOK);
    Meetings().AskAndDelete("m");
    EXPECT_THAT(TakeMessages(), SizeIs(1));
    const Compose window;
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"jane@example.org"));
    EXPECT_EQ(Shown(window["tb_send"]), Text("Send Cancellation"));
    // The same menu entry takes the meeting out and puts it back. The button follows it, and what
    // comes back is the cancellation, not a new invitation.
    for (const char* sends : {"Send", "Send Cancellation"}) { // without the meeting, and with it again
        window.PickMore("tb_editor_new_meeting");
        EXPECT_EQ(Shown(window["tb_send"]), Text(sends));
    }
}

// To correct the place must not cost the person the list of who comes.
TEST_F(MeetingTest, AnUpdateThatLeavesTheTimesKeepsTheAnswers) {
    draft->GetTo()->AddAddress("Jane@example.org", "");
    const rule_record_t weekly{{"combo_freq", 1},
                               {"week_interval", "1"},
                               {"Tue", true},
                               {"radio_end_date", true},
                               {"end_date", "2030-08-06"}};
    for (const auto& [id, rule] : {std::pair("once", rule_record_t()), {"weekly", weekly}}) {
        Store(Meeting("2030-07-02", "09:10", "09:55", rule), id);
        account.Services().EMailSyncToDbLoop()->ASyncUpdateMeetingResponse(id, "jane@example.org",
                                                                           ical_response_accepted);
        StoreAccount::Settle();
        // The place changes in both rounds and the start only in the second, from 09:10 to 09:20.
        // Jane has accepted a time, so her answer survives the first and is dropped by the second.
        for (const bool isMoved : {false, true}) {
            calendar_context_t changed = Meeting("2030-07-02", isMoved ? "09:20" : "09:10", "09:55", rule);
            changed.address = "Room 3";
            const auto update = MeetingMail::NewPart(id, draft_file_meeting_update, Format::Save(changed));
            Check(update);
            // The text lacks the accepted answer exactly when the start was moved, for a single
            // meeting as for a series.
            EXPECT_EQ(update->GetContent().find(";PARTSTAT=ACCEPTED") == std::string::npos, isMoved) << id;
        }
    }
}

// It has begun at midnight, before anybody has come.
TEST_F(MeetingTest, WholeDaysAreCancelledByAMailUntilTheyAreOver) {
    draft->GetTo()->AddAddress("jane@example.org", "");
    // It is 10:15 on 07-01. A whole day of today, or a span from 06-30 to 07-02, isn't over yet,
    // so a mail is opened. The whole day of 06-30 ended at midnight and the meeting from 09:10 to
    // 09:55 twenty minutes ago, so nobody is written to.
    for (const auto& [first, last, isWhole, isAnnounced] :
         {std::tuple("2030-07-01", "2030-07-01", true, true),
          {"2030-06-30", "2030-07-02", true, true},
          {"2030-06-30", "2030-06-30", true, false},
          {"2030-07-01", "2030-07-01", false, false}}) {
        calendar_context_t meeting = Meeting(first, "09:10", "09:55");
        meeting.enddate = last;
        meeting.fullDay = isWhole;
        const std::string id = std::string(first) + last + (isWhole ? " whole" : "");
        Store(meeting, id);
        const int windows = Compose::CountWindows();
        Meetings().CancelMeeting(id);
        // The difference in windows is 0 or 1 and is compared with the flag as a number.
        ASSERT_EQ(Compose::CountWindows() - windows, isAnnounced) << id;
        if (isAnnounced)
            Compose().Close();
    }
}

// Attendees' programs listen to nobody else.
TEST_F(MeetingTest, WhatChangesAMeetingComesFromTheAccountThatHasInvited) {
    const StoreAccount office("office@example.org");
    draft->GetTo()->AddAddress("jane@example.org", "");
    Store(Meeting("2030-07-02", "09:10", "09:55"));
    // Updating and cancelling open their windows in the same way and have to refuse the change of
    // account alike, so both run through one body.
    for (void (CMeetingManager::*open)(const std::string&) :
         {&CMeetingManager::UpdateMeeting, &CMeetingManager::CancelMeeting}) {
        (Meetings().*open)("m");
        Compose window;
        AnswerMessageBox(AnswerOK);
        // The change is answered by one message, and the window stays with the account that it
        // had.
        EXPECT_THAT(window.After([&] { window->ChangeAccount(office.Context()); }), SizeIs(1));
        EXPECT_EQ(window->GetContext(), context);
    }
}

// It would move the meeting back, for everybody.
TEST_F(MeetingTest, AnUpdateOfWhatWasChangedMeanwhileIsSentOnlyWhenThePersonSaysSo) {
    draft->SetSubject("Plan");
    draft->GetTo()->AddAddress("jane@example.org", "");
    Store(Meeting("2030-07-02", "09:10", "09:55"));
    Meetings().UpdateMeeting("m");
    Compose window;
    // A quarter of an hour later, so that the version stored next is newer than the one the window
    // was opened with.
    Live("Europe/Berlin", "2030-07-01", 10 * 60 + 30);
    Store(Meeting("2030-07-03", "09:10", "09:55")); // by another device
    // Cancel comes first because it leaves the window open for the second try; after OK it is sent
    // and closed.
    for (const auto reply : {AnswerCancel, AnswerOK}) {
        AnswerMessageBox(reply);
        EXPECT_THAT(window.Press("tb_send"),
                    ElementsAre(Text("This meeting was changed after you had written this. Send your update "
                                     "all the same?")));
        EXPECT_EQ(window->IsOpen(), reply == AnswerCancel);
    }
}

TEST_F(MeetingTest, AnUpdateThatWasKeptIsStillAskedAboutWhatWasChangedMeanwhile) {
    draft->SetSubject("Plan");
    draft->GetTo()->AddAddress("jane@example.org", "");
    Store(Meeting("2030-07-02", "09:10", "09:55"));
    Meetings().UpdateMeeting("m");
    draft_ptr kept;
    {
        Compose window;
        // Three moments matter: the update is opened at 10:15, the meeting is changed at 10:30 and
        // the draft is saved at 10:45. Measured by the time of its saving, the draft would look
        // newer than the change and nobody would be asked. It has to remember the state of the
        // meeting from which it was written.
        Live("Europe/Berlin", "2030-07-01", 10 * 60 + 30);
        Store(Meeting("2030-07-03", "09:10", "09:55")); // by another device
        Live("Europe/Berlin", "2030-07-01", 10 * 60 + 45);
        window.Press("tab_save_draft");
        kept = window.Stored();
        EXPECT_THAT(window.Close(), IsEmpty());
    }
    // The draft is opened in a new window, so the question below can rest only on what was saved
    // with it.
    Editor::ShowEditorForDraft(context, kept);
    Compose window;
    AnswerMessageBox(AnswerCancel);
    EXPECT_THAT(window.Press("tb_send"), SizeIs(1));
}

TEST_F(MeetingTest, EachChangeOfAMeetingHasOneWindow) {
    Store(Meeting("2030-07-02", "09:10", "09:55"));
    const int windows = Compose::CountWindows();
    // The second call has to find the window of the first, or the person could send two different
    // updates of one meeting.
    for (int i = 0; i < 2; ++i)
        Meetings().UpdateMeeting("m");
    EXPECT_EQ(Compose::CountWindows(), windows + 1);
    EXPECT_THAT(Compose().Close(), IsEmpty());
}

// Whom the invitation went to by a group's name hears of its end.
TEST_F(MeetingTest, TheMembersOfAGroupAreAttendees) {
    const Book book(context);
    book.data->CreateLabel("Team", {"jane@example.org", "cleo@example.org"});
    // The label can be looked up only after the address book has stored it.
    book.Settle();
    draft->GetTo()->Add(RecipientBook::FindLabel(context, 1));
    Store(Meeting("2030-07-02", "09:10", "09:55"));
    Meetings().CancelMeeting("m");
    // The two members stand there as single addresses and no longer as the group. Their order
    // isn't fixed.
    EXPECT_THAT(Compose().Tokens("to"), UnorderedElementsAre(L"jane@example.org", L"cleo@example.org"));
}

TEST_F(MeetingTest, AnUpdateKeepsTheReminderThatThePersonHasChosen) {
    for (const auto& [choice, title] :
         {std::pair(0, Text("None")), {6, Text("%1% Hour Earlier", 2)}, {11, Text("%1% Days Earlier", 2)}}) {
        // Nearly three weeks ahead, so that even the reminder two days before lies in the future.
        calendar_context_t meeting = Meeting("2030-07-20", "09:10", "09:55");
        meeting.alertIndex = choice;
        const std::string id = "m" + std::to_string(choice);
        Store(meeting, id);
        // A time of 0 stands for no reminder and may come only from the first choice.
        EXPECT_EQ(Meetings().GetMeeting(id)->GetAlertTime() == 0, choice == 0);
        Meetings().UpdateMeeting(id);
        Compose window;
        EXPECT_EQ(Shown(window["combo_alert_time"]), title);
        EXPECT_THAT(window.Close(), IsEmpty());
    }
}

TEST_F(MeetingTest, AnUpdateThatWouldTakeDaysFromAnotherProgramsSeriesIsRefused) {
    const auto part = Part(Meeting("2030-07-01", "10:00", "11:00"));
    // At 10:15 this meeting has already begun, and its text is written all the same.
    Check(part);
    // Adds a rule to our own text, stores it as if another program had sent it, and tells whether
    // an update opens a window for it.
    const auto opensUpdate = [&](const std::string& rule) {
        const std::string event = "END:VEVENT";
        std::string text = part->GetContent();
        text.insert(text.find(event), "RRULE:" + rule + "\r\n");
        account.Services().EMailSyncToDbLoop()->ASyncSaveAppointment(text, {});
        StoreAccount::Settle();
        const int windows = Compose::CountWindows();
        Meetings().UpdateMeeting("m");
        return Compose::CountWindows() > windows;
    };
    // Rules that the form can't express: two days of a month, its last working day, a daily series
    // with chosen weekdays, every second year. The last one depends on where weeks begin: from
    // Monday 07-01 it gives 07-07 and 07-15 if they begin on Monday, but 07-14 and 07-15 by the
    // form's weeks, which begin on Sunday.
    for (const char* lost : {"FREQ=MONTHLY;BYMONTHDAY=1,15", "FREQ=MONTHLY;BYDAY=MO,TU,WE,TH,FR;BYSETPOS=-1",
                             "FREQ=DAILY;BYDAY=MO,WE", "FREQ=YEARLY;INTERVAL=2;BYMONTH=7;BYMONTHDAY=1",
                             "FREQ=WEEKLY;INTERVAL=2;BYDAY=MO,SU;WKST=MO"}) {
        AnswerMessageBox(AnswerOK);
        EXPECT_FALSE(opensUpdate(lost)) << lost;
        EXPECT_THAT(TakeMessages(), SizeIs(1));
    }
    // These can be taken over without losing a day. Without Sunday, the two-week rule gives the
    // same days wherever the week begins. All five working days are the form's own choice, and a
    // weekly rule that names no day takes that of its start.
    for (const char* kept :
         {"FREQ=MONTHLY;BYDAY=1MO", "FREQ=WEEKLY;COUNT=4", "FREQ=WEEKLY;INTERVAL=2;BYDAY=MO,TH",
          "FREQ=DAILY;BYDAY=MO,TU,WE,TH,FR", "FREQ=YEARLY;BYMONTH=7;BYMONTHDAY=1"}) {
        ASSERT_TRUE(opensUpdate(kept)) << kept;
        // An open window would be used again for the next rule, and the count that tells whether
        // an update was opened would not rise.
        EXPECT_THAT(Compose().Close(), IsEmpty());
    }
}

TEST_F(MeetingTest, AnUpdateThatWouldForgetADaysOtherHourOrLengthIsRefused) {
    const auto part = Part(Meeting("2030-07-02", "10:00", "11:00"));
    Check(part);
    // Both replace the occurrence of 07-04 at 08:00 UTC. The first has another hour, 12:00 to
    // 13:00 UTC; the second keeps its start but lasts three hours instead of one.
    for (const std::string times : {"DTSTART:20300704T120000Z\r\nDTEND:20300704T130000Z",
                                    "DTSTART:20300704T080000Z\r\nDTEND:20300704T110000Z"}) {
        std::string text = part->GetContent();
        text.insert(text.find("END:VEVENT"), "RRULE:FREQ=DAILY\r\n");
        text.insert(text.find("END:VCALENDAR"),
                    "BEGIN:VEVENT\r\nUID:m\r\nRECURRENCE-ID:20300704T080000Z\r\n" + times +
                        "\r\nEND:VEVENT\r\n");
        account.Services().EMailSyncToDbLoop()->ASyncSaveAppointment(text, {});
        StoreAccount::Settle();
        // Makes sure that the change was understood. Otherwise the refusal below could have some
        // other reason.
        ASSERT_THAT(Meetings().GetMeeting("m")->GetChangedOccurrences(), SizeIs(1));
        const int windows = Compose::CountWindows();
        AnswerMessageBox(AnswerOK);
        Meetings().UpdateMeeting("m");
        EXPECT_EQ(Compose::CountWindows(), windows) << times;
        EXPECT_THAT(TakeMessages(), SizeIs(1));
    }
}

// Some of the guests' programs take what counts no more for an older word. Another device may have begun to
// count.
TEST_F(MeetingTest, AChangeCountsMoreThanWhatTheGuestsHave) {
    // Writes a part of the given kind for the meeting "m" without storing it. The number in it
    // therefore depends on the stored version alone.
    const auto check = [&](draft_file_type_t kind) {
        const auto part =
            MeetingMail::NewPart("m", kind, Format::Save(Meeting("2030-07-02", "10:00", "11:00")));
        Check(part);
        return part->GetContent();
    };
    const std::string invitation = check(draft_file_invitation);
    EXPECT_THAT(invitation, Not(HasSubstr("SEQUENCE")));
    // A missing SEQUENCE counts as 0, so the first two cases both lead to 1. The third continues
    // from the number that stands in the stored text, 3, and not from a count of our own.
    for (const auto& [counted, next] : {std::pair("", "SEQUENCE:1\r\n"),
                                        {"SEQUENCE:0\r\n", "SEQUENCE:1\r\n"},
                                        {"SEQUENCE:3\r\n", "SEQUENCE:4\r\n"}}) {
        std::string text = invitation;
        text.insert(text.find("END:VEVENT"), counted);
        account.Services().EMailSyncToDbLoop()->ASyncSaveAppointment(text, {});
        StoreAccount::Settle();
        // Both kinds get the same number, since neither is stored between the two.
        for (const auto kind : {draft_file_meeting_update, draft_file_meeting_cancel})
            EXPECT_THAT(check(kind), HasSubstr(next)) << counted;
    }
}

TEST_F(MeetingTest, LateInTheEveningTheProposalSlipsIntoTheNextDay) {
    // The proposal lies an hour after the last half hour: 10:30 gives 11:30, 22:45 gives 23:30,
    // and 23:10 gives 24:00, which is 00:00 of the next day. Each lasts thirty minutes, so the
    // second already ends on 07-02.
    for (const auto& [minute, proposed] : {std::pair(10 * 60 + 30, L"07-01 11:30 07-01 12:00"),
                                           std::pair(22 * 60 + 45, L"07-01 23:30 07-02 00:00"),
                                           std::pair(23 * 60 + 10, L"07-02 00:00 07-02 00:30")}) {
        Live("Europe/Berlin", "2030-07-01", minute);
        Editor::CreateNewCalendar(context, -1);
        Compose window;
        EXPECT_EQ(Times(window), proposed);
        EXPECT_THAT(window.Close(), IsEmpty());
    }
}

TEST_F(MeetingTest, ASeriesThatIsMadeLateInTheEveningLastsNoDayLonger) {
    Live("Europe/Berlin", "2030-07-01", 22 * 60 + 45);
    Editor::CreateNewCalendar(context, -1);
    Compose window;
    // The numbers count half hours: 46 is 23:00 and 2 is 01:00, so the end lies on the next day.
    // 14 and 15 are 07:00 and 07:30, which must bring the end back to 07-01.
    for (const auto& [start, end, lastDay] : {std::tuple(46, 2, L"2030-07-02"), {14, 15, L"2030-07-01"}}) {
        Click(window["btn_set_rule"]);
        Settle();
        for (const auto& [list, half] : {std::pair("st_time", start), {"end_time", end}})
            static_cast<IPopupButtonAction*>(FindInWindows(list)->GetAction("IPopupButtonAction"))
                ->SetSelectedIndex(half);
        Click(FindInWindows("ok"));
        Settle();
        EXPECT_EQ(Shown(window["end_date"]), lastDay);
    }
    // The times were changed, so closing asks about them, unlike for an untouched window.
    AnswerMessageBox(AnswerNo);
    window.Close();
}

TEST_F(MeetingTest, AMeetingKeepsItsTimesAndItsLength) {
    Editor::CreateNewCalendar(context, -1);
    Compose window;
    // From here the meeting lasts two days and thirty minutes, from 07-01 11:00 to 07-03 11:30.
    // The expectations that follow keep this length, also across midnight.
    window["end_date"]->SetText(L"2030-07-03");
    window["st_date"]->SetText(L"2030-07-08"); // the end follows
    EXPECT_EQ(Times(window), L"07-08 11:00 07-10 11:30");
    Click(window["st_time"]);
    PressKey('A', Ctrl);
    Type(L"23:10");
    // A typed time is read when the keyboard leaves its field.
    Click(window["address_lab"]);
    EXPECT_EQ(Times(window), L"07-08 23:10 07-10 23:40");
    const auto field = window["st_time"]->GetRect();
    // Six pixels from the right edge lies the part that opens the list. A click in the middle
    // would only put the cursor into the text.
    ClickAt(window->GetNativeWindow(), field.x + field.width - 6, field.y + field.height / 2);
    ASSERT_TRUE(PickFromMenu(L"23:30"));
    EXPECT_EQ(Times(window), L"07-08 23:30 07-11 00:00");

    // For a whole day the hours are only shown as 00:00; the real ones are kept and return with
    // the second click.
    Click(window["full_day_event"]);
    EXPECT_EQ(Times(window), L"07-08 00:00 07-11 00:00");
    Click(window["full_day_event"]);
    EXPECT_EQ(Times(window), L"07-08 23:30 07-11 00:00");

    Click(window["btn_set_rule"]);
    Settle();
    // A dialog that is confirmed without a change, and a rule that is taken away again, leave the
    // three days as they are.
    Click(FindInWindows("ok"));
    Settle();
    EXPECT_EQ(Times(window), L"07-08 23:30 07-11 00:00");
    Click(window["btn_clear_rule"]);
    EXPECT_EQ(Times(window), L"07-08 23:30 07-11 00:00");
    AnswerMessageBox(AnswerNo);
    window.Close();
}

TEST_F(MeetingTest, ATypedTimeIsOneOfTheDayOrRefused) {
    Editor::CreateNewAppointment(context, 0, LocalDays::Start(*LocalDays::Parse("2030-07-11")));
    Compose window;
    // Replaces the whole text of a field as a person would and then leaves it, so that it is read.
    const auto write = [&](const wchar_t* time, const char* field = "st_time") {
        Click(window[field]);
        PressKey('A', Ctrl);
        Type(time);
        Click(window["address_lab"]);
    };
    // The end is what most steps below look at, since it shows whether a start has moved it.
    const auto end = [&] { return Shown(window["end_date"]) + L" " + Shown(window["end_time"]); };
    // Accepted are digits without a colon, the wide colon of Chinese keyboards, and hours with am
    // or pm, where 12:05AM is five past midnight. The end stays thirty minutes behind.
    for (const auto& [typed, shown, follows] : {std::tuple(L"1230", L"12:30", L"13:00"),
                                                {L"930", L"09:30", L"10:00"},
                                                {L"14：15", L"14:15", L"14:45"},
                                                {L"6 pm", L"18:00", L"18:30"},
                                                {L"12:05AM", L"00:05", L"00:35"},
                                                {L"8", L"08:00", L"08:30"}}) {
        write(typed);
        EXPECT_EQ(Shown(window["st_time"]), shown);
        EXPECT_EQ(end(), L"2030-07-11 " + std::wstring(follows));
    }
    window["subject"]->SetText(L"Lunch");
    for (const wchar_t* typed : {L"25:00", L"2400"}) {
        write(typed);
        AnswerMessageBox(AnswerOK);
        EXPECT_THAT(window.Press("btn_save_appointment"), ElementsAre(Text("Calendar format error.")));
        // Nothing is clicked or selected before this: the refused field itself has the keyboard,
        // with its text selected, so the digit replaces it.
        Type(L"9");
        Click(window["address_lab"]);
        EXPECT_EQ(Shown(window["st_time"]), L"09:00");
    }
    write(L"10:00");
    EXPECT_EQ(end(), L"2030-07-11 10:30");
    // Not a time, so it moves nothing. The next valid start is measured from the last valid one:
    // 10:00 to 11:00 moves the end from 10:30 to 11:30.
    write(L"11h");
    Click(window["end_time"]); // and nothing is typed there
    write(L"11:00");
    EXPECT_EQ(end(), L"2030-07-11 11:30");
    write(L"19:30h");
    // The person has set this end while the start couldn't be read. Correcting the start gives the
    // meeting its length anew, and the end stays at 23:00.
    write(L"23:00", "end_time"); // which the corrected start doesn't move
    write(L"19:30");
    EXPECT_EQ(end(), L"2030-07-11 23:00");
    write(L"tomorrow", "end_date"); // to which nothing is added when it is put right
    write(L"1230");
    write(L"13:15", "end_time");
    // Start and end were typed as 12:30 and 13:15 while the end's day couldn't be read. With the
    // day put right they have to stand as typed.
    write(L"2030-07-11", "end_date");
    write(L"12:30");
    EXPECT_EQ(end(), L"2030-07-11 13:15");
    write(L"tomorrow", "st_date");
    write(L"14:00");
    write(L"14:45", "end_time");
    // The same with an unreadable first day: the end stays at 14:45. The length is now 45 minutes,
    // as the next start shows by moving the end to 13:15.
    write(L"2030-07-11", "st_date");
    EXPECT_EQ(end(), L"2030-07-11 14:45");
    write(L"12:30");
    EXPECT_EQ(end(), L"2030-07-11 13:15");
    EXPECT_THAT(window.Press("btn_save_appointment"), IsEmpty());
    StoreAccount::Settle();
    const auto days = Meetings().GetDisplayMeetingList(0, INT_MAX);
    ASSERT_THAT(days, SizeIs(1));
    EXPECT_EQ(MeetingTexts::DateAndClock(days[0].start), L"2030-07-11 12:30");
}

TEST_F(MeetingTest, AStartTakesTheEndAlongThoughItStillHasTheKeyboard) {
    Editor::CreateNewAppointment(context, 0, LocalDays::Start(*LocalDays::Parse("2030-07-11")));
    Compose window;
    window["subject"]->SetText(L"Lunch");
    // Unlike in the test before, the field isn't left after typing. What comes next has to read it
    // first.
    const auto write = [&](const wchar_t* time) {
        Click(window["st_time"]);
        PressKey('A', Ctrl);
        Type(time);
    };
    write(L"12:00");
    // Ticked and cleared again, the whole day has to bring back the typed 12:00 and an end that
    // has followed it.
    Click(window["full_day_event"]);
    Click(window["full_day_event"]);
    EXPECT_EQ(Times(window), L"07-11 12:00 07-11 12:30");
    write(L"08:00");
    // Saving takes the typed start although the field still has the keyboard, and the end goes
    // along to 08:30.
    EXPECT_THAT(window.Press("btn_save_appointment"), IsEmpty());
    StoreAccount::Settle();
    const auto days = Meetings().GetDisplayMeetingList(0, INT_MAX);
    ASSERT_THAT(days, SizeIs(1));
    EXPECT_EQ(MeetingTexts::DateAndClock(days[0].start), L"2030-07-11 08:00");
    EXPECT_EQ(MeetingTexts::DateAndClock(days[0].meeting->GetEndTime()), L"2030-07-11 08:30");
}

TEST_F(MeetingTest, ATypedDateIsShownAsItWasUnderstood) {
    Editor::CreateNewAppointment(context, 0, LocalDays::Start(*LocalDays::Parse("2030-07-11")));
    Compose window;
    // With dots the day may come first, and with the year in front dots and slashes both do. A
    // leading blank doesn't matter. The end moves to the same day each time.
    for (const auto& [typed, shown] : {std::pair(L"30.12.2030", L"2030-12-30"),
                                       {L"5.3.2031", L"2031-03-05"},
                                       {L"2031/4/6", L"2031-04-06"},
                                       {L" 2031.12.07", L"2031-12-07"}}) {
        Click(window["st_date"]);
        PressKey('A', Ctrl);
        Type(typed);
        Click(window["address_lab"]);
        EXPECT_EQ(Shown(window["st_date"]), shown);
        EXPECT_EQ(Shown(window["end_date"]), shown);
    }
    // 04/05 may be a day in April or in May, February has no 31st, and the last is no date. The
    // text stays as it was typed, and the end keeps to the last day that was understood.
    for (const wchar_t* typed : {L"04/05/2031", L"31.2.2031", L"soon"}) {
        Click(window["st_date"]);
        PressKey('A', Ctrl);
        Type(typed);
        Click(window["address_lab"]);
        EXPECT_EQ(Shown(window["st_date"]), typed);
        EXPECT_EQ(Shown(window["end_date"]), L"2031-12-07");
    }
}

TEST_F(MeetingTest, ASeriesThatIsMovedKeepsItsLength) {
    Editor::CreateNewCalendar(context, -1);
    Compose window;
    // Three ways to finish a typed start: Return confirms the dialog by itself, Tab leaves the
    // field before OK is clicked, and the last clicks OK with the keyboard still in the field. The
    // length of thirty minutes holds each time, so 23:50 ends at 00:20 on the next day, and 09:00
    // brings the end back to 07-01.
    for (const auto& [typed, key, end] : {std::tuple(L"17:10", ZQ::Types::KeyReturn, L"2030-07-01 17:40"),
                                          {L"23:50", ZQ::Types::KeyTab, L"2030-07-02 00:20"},
                                          {L"09:00", ZQ::Types::Key(), L"2030-07-01 09:30"}}) {
        Click(window["btn_set_rule"]);
        Settle();
        Click(FindInWindows("st_time"));
        PressKey('A', Ctrl);
        Type(typed);
        if (key != ZQ::Types::Key())
            PressKey(key);
        if (key != ZQ::Types::KeyReturn)
            Click(FindInWindows("ok"));
        Settle();
        // If the end didn't follow the start, confirming would complain that it is too early.
        EXPECT_THAT(TakeMessages(), IsEmpty());
        EXPECT_EQ(Shown(window["st_time"]), typed);
        EXPECT_EQ(Shown(window["end_date"]) + L" " + Shown(window["end_time"]), end);
    }
    AnswerMessageBox(AnswerNo);
    window.Close();
}

TEST_F(MeetingTest, AnAppointmentGetsItsRuleFromTheDialogAndCanBeEditedAgain) {
    const int mail = account.AddMail({.folderId = account.AddFolder("INBOX", 1), .subject = "Dentist"});
    Editor::CreateNewAppointment(context, mail, -1);
    {
        Compose window;
        window.Write("bring the card");
        Click(window["btn_set_rule"]);
        Settle();
        Choose(FindInWindows("combo_freq"), Text("By Week"));
        // Only the number at the front counts: the days below come in successive weeks.
        FindInWindows("week_interval")->SetText(L"1x");
        // Monday is ticked already, as the day of the proposal, so the series falls on both.
        Click(FindInWindows("Wed"));
        Click(FindInWindows("radio_repeat_times"));
        FindInWindows("edit_repeat_times")->SetText(L"3");
        // Half hour 26 is 13:00, later than the end proposed by the clock, 11:30. The dialog has
        // to object and stay open until the end is set to 28, which is 14:00.
        static_cast<IPopupButtonAction*>(FindInWindows("st_time")->GetAction("IPopupButtonAction"))
            ->SetSelectedIndex(26);
        AnswerMessageBox(AnswerOK);
        Click(FindInWindows("ok"));
        EXPECT_THAT(TakeMessages(), ElementsAre(Text("Meeting end time should be later than start time.")));
        static_cast<IPopupButtonAction*>(FindInWindows("end_time")->GetAction("IPopupButtonAction"))
            ->SetSelectedIndex(28);
        SavePicture(Varnu::CDllApplication::GetWindows().back().Get(), "meeting-rule.png");
        Click(FindInWindows("ok"));
        Settle();

        Click(window["btn_set_rule"]);
        Settle();
        // Leaving the dialog by its other button must not touch the rule that was confirmed
        // before.
        Click(FindInWindows("cancel"));
        Settle();
        EXPECT_THAT(Shown(window["text_rule"]), HasSubstr(Text("%1%, %2%", Text("Mon"), Text("Wed"))));
        SavePicture(window->GetNativeWindow(), "meeting-panel.png");
        EXPECT_THAT(window.Press("btn_save_appointment"), IsEmpty());
    }
    StoreAccount::Settle();
    const auto days = Meetings().GetDisplayMeetingList(0, INT_MAX);
    std::vector<std::wstring> starts;
    for (const auto& day : days)
        starts.push_back(MeetingTexts::DateAndClock(day.start));
    // Three occurrences in all, not three weeks of them: Monday, Wednesday and the Monday after.
    ASSERT_THAT(starts, ElementsAre(L"2030-07-01 13:00", L"2030-07-03 13:00", L"2030-07-08 13:00"));
    const auto appointment = days[0].meeting;
    EXPECT_EQ(appointment->GetSubject(), "Dentist");
    EXPECT_EQ(appointment->GetLinkEmailId(), mail);

    Meetings().UpdateAppointment(appointment->GetMeetingId());
    Compose window;
    // The notes are loaded into the editor asynchronously, so the test has to wait for them.
    EXPECT_TRUE(WaitFor([&] { return window.Holds("body.textContent.includes('bring the card')"); }));
    Click(window["btn_clear_rule"]);
    window.Press("btn_save_appointment");
    StoreAccount::Settle();
    EXPECT_THAT(Meetings().GetDisplayMeetingList(0, INT_MAX), SizeIs(1));
    // The meeting object taken from the list before the edit shows the new state: it is changed in
    // place, not exchanged.
    EXPECT_EQ(appointment->GetRule(), nullptr);
}

TEST_F(MeetingTest, AnAppointmentThatIsEditedOnAJourneyStaysAtItsTime) {
    const auto save = [] {
        Compose window;
        window["subject"]->SetText(L"Dentist");
        EXPECT_THAT(window.Press("btn_save_appointment"), IsEmpty());
        StoreAccount::Settle();
    };
    Editor::CreateNewAppointment(context, 0, -1);
    save();
    const auto days = Meetings().GetDisplayMeetingList(0, INT_MAX);
    ASSERT_THAT(days, SizeIs(1));
    // The same instant as 10:15 in Berlin. The appointment proposed there for 11:00 is at 05:00 by
    // the clock of New York.
    Live("America/New_York", "2030-07-01", 4 * 60 + 15);
    Meetings().UpdateAppointment(days[0].meeting->GetMeetingId());
    save();
    EXPECT_EQ(MeetingTexts::DateAndClock(days[0].meeting->GetStartTime()), L"2030-07-01 05:00");
}

TEST_F(MeetingTest, ADraftThatIsSentOnAJourneyInvitesToTheTimeAtWhichItWasWritten) {
    const rule_record_t daily{{"every_fewdays", true}, {"day_interval", "1"}, {"forever", true}};
    // Each time is written in Berlin and read elsewhere. 01:00 on 07-02 is 23:00 UTC and 19:00 in
    // New York, both on 07-01. 16:00 is 14:00 UTC and 23:00 in Tokyo, where the meeting ends after
    // midnight.
    const struct {
        const char *away, *date, *start, *end;
        rule_record_t rule;
        const char *shown, *sent;
    } cases[] = {
        {"America/New_York", "2030-07-01", "14:00", "15:30", {}, "07-01 08:00-09:30", "0701T120000Z"},
        {"America/New_York", "2030-07-02", "01:00", "07:30", {}, "07-01 19:00-01:30", "0701T230000Z"},
        {"Asia/Tokyo", "2030-07-01", "16:00", "17:30", {}, "07-01 23:00-00:30", "0701T140000Z"},
        {"Asia/Tokyo", "2030-07-01", "14:00", "15:30", daily, "07-01 21:00-22:30", "0701T120000Z"},
    };
    for (const auto& [away, date, start, end, rule, shown, sent] : cases) {
        SCOPED_TRACE(std::string(away) + " " + start);
        Live("Europe/Berlin", "2030-06-28", 0);
        // Saved while the Berlin zone holds, since the record has to keep the moment that was
        // meant and not only the digits of the clock.
        const auto part = Part(Meeting(date, start, end, rule));
        Live(away, "2030-06-29", 0);
        calendar_context_t there;
        ASSERT_TRUE(Format::Load(there, part->GetFullPath()));
        EXPECT_EQ(there.startdate.substr(5) + " " + there.starttime + "-" + there.endtime, shown);
        Check(part);
        EXPECT_THAT(part->GetContent(), HasSubstr(std::string("DTSTART:2030") + sent));
    }
}

TEST_F(MeetingTest, AnOpenInvitationTellsItsTimeByTheClockOfWhereOneHasTravelled) {
    Editor::CreateNewCalendar(context, -1);
    Compose window;
    EXPECT_EQ(Times(window), L"07-01 11:00 07-01 11:30");
    for (const auto& [zone, time] : {std::pair("America/Los_Angeles", L"07-01 02:00 07-01 02:30"),
                                     {"Pacific/Honolulu", L"06-30 23:00 06-30 23:30"},
                                     {"Asia/Tokyo", L"07-01 18:00 07-01 18:30"}}) {
        // Live isn't used here because it would move the clock too. Only the zone changes, and
        // open windows learn of it by the event that is fired.
        setenv("TZ", zone, 1);
        tzset();
        G::GlobalNotificationManager()->onZoneChanged.Fire();
        EXPECT_EQ(Times(window), time);
    }
    // Showing the times by another clock is no edit, so closing asks nothing.
    EXPECT_THAT(window.Close(), IsEmpty());
}

// Its guests at home would find it at another hour when one of the clocks changes.
TEST_F(MeetingTest, ASeriesWhosePlaceIsEditedOnAJourneyStaysAtItsTimes) {
    int number = 0;
    for (const auto& [home, away] : {std::pair("Europe/Berlin", "Asia/Tokyo"),
                                     {"Europe/Berlin", "America/New_York"},
                                     {"Asia/Tokyo", "Europe/Berlin"},
                                     {"America/New_York", "Pacific/Auckland"}}) {
        SCOPED_TRACE(home + std::string(" ") + away);
        const std::string id = "m" + std::to_string(++number);
        Live(home, "2030-07-01", 0);
        // The ten months contain the clock changes of both autumn and spring. A series kept at a
        // fixed distance from UTC, or following the clock of the other place, would go wrong after
        // the first of them. 18:30 in Berlin is also 01:30 on Thursday in Tokyo, so even the
        // weekday differs there.
        const auto series = Store(Meeting("2030-07-03", "18:30", "20:00",
                                          {{"combo_freq", 1},
                                           {"week_interval", "1"},
                                           {"Wed", true},
                                           {"radio_end_date", true},
                                           {"end_date", "2031-04-30"}}),
                                  id);
        const auto starts = series->GetStartTimes(0, INT_MAX);
        // From 2030-07-03 to 2031-04-30 there are 301 days, or 43 weeks, which makes 44 Wednesdays
        // with both ends.
        ASSERT_THAT(starts, SizeIs(44));
        Live(away, "2030-07-02", 0);
        // The second round starts from what the first has stored, so a loss that shows only in a
        // text written abroad comes out as well.
        for (int i = 0; i < 2; ++i) {
            std::string record;
            ASSERT_TRUE(Format::ConvertMeeting2Json(context, id, record));
            EXPECT_TRUE(Format::KeepsSeries(*series, record));
            const auto update = MeetingMail::NewPart(id, draft_file_meeting_update, record);
            Check(update);
            account.Services().EMailSyncToDbLoop()->ASyncSaveAppointment(update->GetContent(), {});
            StoreAccount::Settle();
            EXPECT_EQ(series->GetStartTimes(0, INT_MAX), starts) << update->GetContent();
        }
    }
}

// So would they where its hour is changed, or its first weeks are left out.
TEST_F(MeetingTest, ASeriesThatIsMovedOnAJourneyStaysWithTheClockOfItsGuests) {
    for (const auto& [home, away] : {std::pair("Europe/Berlin", "Asia/Shanghai"),
                                     {"Europe/Berlin", "America/New_York"},
                                     {"Asia/Shanghai", "Europe/Berlin"}})
        for (const int weeks : {0, 21}) {
            SCOPED_TRACE(home + std::string(" ") + away + " " + std::to_string(weeks));
            const std::string id = home + std::string(away) + std::to_string(weeks);
            Live(home, "2030-07-01", 0);
            const auto series = Store(Meeting("2030-07-03", "14:30", "16:00",
                                              {{"combo_freq", 1},
                                               {"week_interval", "1"},
                                               {"Wed", true},
                                               {"radio_end_date", true},
                                               {"end_date", "2031-04-30"}}),
                                      id);
            auto starts = series->GetStartTimes(0, INT_MAX);
            starts.erase(starts.begin(), std::next(starts.begin(), weeks));
            Live(away, "2030-07-02", 0);
            std::string record;
            ASSERT_TRUE(Format::ConvertMeeting2Json(context, id, record));
            calendar_context_t meeting;
            ASSERT_TRUE(Format::Load(meeting, record));
            // Half an hour after the first occurrence that is kept. Date and hours are then filled
            // in by the clock of the other place, as a person would type them there; 5400 seconds
            // are the ninety minutes from 14:30 to 16:00.
            const int start = *starts.begin() + 1800;
            for (auto* const date : {&meeting.startdate, &meeting.enddate})
                *date = Varnu::Utf8(LocalDays::Text(LocalDays::Of(start)));
            meeting.rule["st_time"] = meeting.starttime = Varnu::Utf8(MeetingTexts::Clock(start));
            meeting.rule["end_time"] = meeting.endtime = Varnu::Utf8(MeetingTexts::Clock(start + 5400));
            const auto update = MeetingMail::NewPart(id, draft_file_meeting_update, Format::Save(meeting));
            Check(update);
            account.Services().EMailSyncToDbLoop()->ASyncSaveAppointment(update->GetContent(), {});
            StoreAccount::Settle();
            // Each remaining start has to move by the same half hour, also beyond the changes of
            // the clock, which holds only if the series still follows the zone at home.
            std::set<int> moved;
            for (const int time : starts)
                moved.insert(time + 1800);
            EXPECT_EQ(series->GetStartTimes(0, INT_MAX), moved) << update->GetContent();
        }
}

// Other programs may not know a zone that is described in another way.
TEST_F(MeetingTest, ASeriesOfWhichADateWasMovedIsStillToldInThePersonsZone) {
    const auto part =
        Part(Meeting("2030-07-03", "18:30", "20:00",
                     {{"combo_freq", 1}, {"week_interval", "1"}, {"Wed", true}, {"forever", true}}));
    Check(part);
    // Moves the occurrence of 07-10 from 16:30 UTC, which is 18:30 in Berlin, to 14:00 UTC.
    const std::string moved = "BEGIN:VEVENT\r\nUID:m\r\nRECURRENCE-ID:20300710T163000Z\r\n"
                              "DTSTART:20300710T140000Z\r\nDTEND:20300710T153000Z\r\nEND:VEVENT\r\n";
    std::string content = part->GetContent();
    // The last END:VCALENDAR is the place, so that the added event stands inside the calendar and
    // after the series.
    content.insert(content.rfind("END:VCALENDAR"), moved);
    account.Services().EMailSyncToDbLoop()->ASyncSaveAppointment(content, {});
    StoreAccount::Settle();
    ASSERT_THAT(Meetings().GetMeeting("m")->GetChangedOccurrences(), SizeIs(1));

    std::string record;
    ASSERT_TRUE(Format::ConvertMeeting2Json(context, "m", record));
    const auto update = MeetingMail::NewPart("m", draft_file_meeting_update, record);
    Check(update);
    EXPECT_THAT(update->GetContent(), HasSubstr("DTSTART;TZID=Europe/Berlin:"));
}

// An update would add the day by which the zones differ.
TEST_F(MeetingTest, ASeriesIsToldByTheDaysOfWhereThePersonIs) {
    const auto series = Store(Meeting("2030-07-03", "04:05", "05:00",
                                      {{"every_fewdays", true},
                                       {"day_interval", "1"},
                                       {"radio_end_date", true},
                                       {"end_date", "2030-07-05"}}));
    EXPECT_THAT(series->GetDisplayRuleStr(), HasSubstr("从 2030-07-03 到 2030-07-05"));
    Live("Pacific/Honolulu", "2030-07-01", 0);
    // 04:05 in Berlin is 16:05 of the day before in Honolulu. The first and the last day both have
    // to go back by one, or the series would look a day longer.
    EXPECT_THAT(series->GetDisplayRuleStr(), HasSubstr("从 2030-07-02 到 2030-07-04"));
}

TEST_F(MeetingTest, TheTabKeyGoesThroughAnAppointmentFromTopToBottom) {
    Editor::CreateNewAppointment(context, -1, -1);
    Compose window;
    Click(window["subject"]);
    std::vector<std::string> stops;
    // At most 20 steps, so that a round that never reaches the editor ends with a failed
    // comparison and not in an endless loop.
    for (int i = 0; i < 20 && !window["editor"]->HasFocus(); ++i) {
        PressKey(ZQ::Types::KeyTab);
        for (const char* name : {"st_date", "end_date", "st_time", "end_time", "full_day_event",
                                 "address_lab", "combo_alert_time", "btn_set_rule", "editor"})
            if (window[name]->HasFocus())
                stops.push_back(name);
    }
    EXPECT_THAT(stops, ElementsAre("st_date", "end_date", "st_time", "end_time", "full_day_event",
                                   "address_lab", "combo_alert_time", "btn_set_rule", "editor"));
    PressKey(ZQ::Types::KeyTab, Shift);
    EXPECT_TRUE(WaitFor([&] { return window["btn_set_rule"]->HasFocus(); }));
}

TEST_F(MeetingTest, TheWindowOfAnAppointmentGoesWithIt) {
    const auto part = Part(Meeting("2030-07-02", "09:00", "10:00"));
    Check(part);
    // Stored with the type of an appointment, since that is what the form and the removal below
    // are about.
    account.Services().EMailSyncToDbLoop()->ASyncSaveAppointment(
        part->GetContent(), {0, EMailNS::meeting_type_appointment, "{}"});
    StoreAccount::Settle();
    const int windows = Compose::CountWindows();
    Varnu::UI::PopupEventForm(context, "m", L"Dentist");
    // The window is opened asynchronously; counting at once could come too early.
    ASSERT_TRUE(WaitFor([&] { return Compose::CountWindows() == windows + 1; }));
    Meetings().RemoveAppointment("m");
    EXPECT_TRUE(WaitFor([&] { return Compose::CountWindows() == windows; }));
    EXPECT_EQ(Meetings().GetMeeting("m"), nullptr);
}

TEST_F(MeetingTest, AnAppointmentThatIsRefusedStopsTheQuit) {
    // Asks whether the program may quit. The two answers agree to saving and to the message that
    // may follow; a window that can't save sets the flag and holds up the quit.
    const auto mayQuit = [] {
        AnswerMessageBox(AnswerYes);
        AnswerMessageBox(AnswerOK);
        bool cancel = false;
        G::GlobalNotificationManager()->onAppCloseQuery.Fire(&cancel);
        return !cancel;
    };
    Editor::CreateNewAppointment(context, 0, 0);
    Compose window;
    // A day before the start, so the appointment can't be saved and its window has to stop the
    // quit, or the text would be lost.
    window["end_date"]->SetText(L"2030-06-30");
    EXPECT_FALSE(mayQuit());
    window["st_date"]->SetText(L"2030-06-30"); // in the past, which is only asked about
    EXPECT_TRUE(mayQuit());
    StoreAccount::Settle();
    // The second attempt has saved the appointment, and the refused one has left nothing behind.
    EXPECT_THAT(Meetings().GetDisplayMeetingList(0, INT_MAX), SizeIs(1));
}

} // namespace
