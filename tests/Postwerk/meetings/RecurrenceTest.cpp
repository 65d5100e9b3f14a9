/*
 * Feeds calendar texts into the stored diary and checks which start times, ends, labels and
 * reminders come out of their repetition rules. Text goes in through Put under a meeting id; what
 * comes back is read from the meeting's rule, from the meeting itself or from the display list for
 * a span of time. A second Put with the same id updates the same meeting, so several tests depend
 * on the order of their calls. Where a test sets no zone, the expected times are those of a clock
 * one hour ahead of UTC in winter and two in summer.
 */
#include "DllUIWrapper/helper/format/WideText.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/model/MeetingConflicts.h"
#include "tests/Postwerk/meetings/Diary.h"
#include "tests/mailwire/servers/Command.h"
#include "tests/support/ProcessorTime.h"

namespace {

using namespace Varnu;
using namespace Varnu::PluginNS;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

// Times are seconds since 1970 in an int, so the open end of a query is 19 January 2038, 03:14:07
// UTC. Expected counts below depend on it.
constexpr int kLastTime = std::numeric_limits<int>::max();

// Adds to Diary a short way from calendar lines to readable start times, for tests that need just
// the rule and not the stored meeting.
class Recurrence : public Diary {
protected:
    // As the person's clock shows them.
    Texts Starts(const std::string& lines, const char* pattern = "%m-%d %H:%M") {
        // The lines must make a meeting that repeats, by RRULE or by RDATE: GetRule() is null for
        // a single date and is dereferenced here unchecked.
        Texts texts;
        for (const int start :
             Put("m" + std::to_string(++m_count), lines)->GetRule()->GetStartTimes(0, kLastTime)) {
            // The wide text is copied character by character into a narrow string, which is enough
            // for digits and punctuation. A pattern that gives names of months or days could lose
            // letters here.
            const std::wstring text = TimeHelper::TimeToFormatedTime(start, pattern);
            texts.emplace_back(text.begin(), text.end());
        }
        return texts;
    }

private:
    // Makes a new id for each call of Starts, m1, m2 and so on, so that no call updates the
    // meeting of an earlier one, nor the plain "m" that tests store themselves.
    int m_count = 0;
};

// Section 3.8.5.3, without those that count hours or minutes: the first day, and the rule.
const std::pair<std::string, std::string> kExamples[] = {
    {"19970902", "DAILY;COUNT=10"},
    {"19970902", "DAILY;UNTIL=19971224T000000Z"},
    {"19970902", "DAILY;INTERVAL=2"},
    {"19970902", "DAILY;INTERVAL=10;COUNT=5"},
    {"19980101", "YEARLY;UNTIL=20000131T140000Z;BYMONTH=1;BYDAY=SU,MO,TU,WE,TH,FR,SA"},
    {"19980101", "DAILY;UNTIL=20000131T140000Z;BYMONTH=1"},
    {"19970902", "WEEKLY;COUNT=10"},
    {"19970902", "WEEKLY;UNTIL=19971224T000000Z"},
    {"19970902", "WEEKLY;INTERVAL=2;WKST=SU"},
    {"19970902", "WEEKLY;UNTIL=19971007T000000Z;WKST=SU;BYDAY=TU,TH"},
    {"19970902", "WEEKLY;COUNT=10;WKST=SU;BYDAY=TU,TH"},
    {"19970901", "WEEKLY;INTERVAL=2;UNTIL=19971224T000000Z;WKST=SU;BYDAY=MO,WE,FR"},
    {"19970902", "WEEKLY;INTERVAL=2;COUNT=8;WKST=SU;BYDAY=TU,TH"},
    {"19970905", "MONTHLY;COUNT=10;BYDAY=1FR"},
    {"19970905", "MONTHLY;UNTIL=19971224T000000Z;BYDAY=1FR"},
    {"19970907", "MONTHLY;INTERVAL=2;COUNT=10;BYDAY=1SU,-1SU"},
    {"19970922", "MONTHLY;COUNT=6;BYDAY=-2MO"},
    {"19970928", "MONTHLY;BYMONTHDAY=-3"},
    {"19970902", "MONTHLY;COUNT=10;BYMONTHDAY=2,15"},
    {"19970930", "MONTHLY;COUNT=10;BYMONTHDAY=1,-1"},
    {"19970910", "MONTHLY;INTERVAL=18;COUNT=10;BYMONTHDAY=10,11,12,13,14,15"},
    {"19970902", "MONTHLY;INTERVAL=2;BYDAY=TU"},
    {"19970610", "YEARLY;COUNT=10;BYMONTH=6,7"},
    {"19970310", "YEARLY;INTERVAL=2;COUNT=10;BYMONTH=1,2,3"},
    {"19970101", "YEARLY;INTERVAL=3;COUNT=10;BYYEARDAY=1,100,200"},
    {"19970519", "YEARLY;BYDAY=20MO"},
    {"19970512", "YEARLY;BYWEEKNO=20;BYDAY=MO"},
    {"19970313", "YEARLY;BYMONTH=3;BYDAY=TH"},
    {"19970605", "YEARLY;BYDAY=TH;BYMONTH=6,7,8"},
    {"19970902", "MONTHLY;BYDAY=FR;BYMONTHDAY=13"},
    {"19970913", "MONTHLY;BYDAY=SA;BYMONTHDAY=7,8,9,10,11,12,13"},
    {"19961105", "YEARLY;INTERVAL=4;BYMONTH=11;BYDAY=TU;BYMONTHDAY=2,3,4,5,6,7,8"},
    {"19970904", "MONTHLY;COUNT=3;BYDAY=TU,WE,TH;BYSETPOS=3"},
    {"19970929", "MONTHLY;BYDAY=MO,TU,WE,TH,FR;BYSETPOS=-2"},
    {"19970805", "WEEKLY;INTERVAL=2;COUNT=4;BYDAY=TU,SU;WKST=MO"},
    {"19970805", "WEEKLY;INTERVAL=2;COUNT=4;BYDAY=TU,SU;WKST=SU"},
    {"20070115", "MONTHLY;BYMONTHDAY=15,30;COUNT=5"},
};

// One line of start times for each line of a start and a rule. An endless series ends after 301, and all in
// 2038.
constexpr const char* kExpandWithPython = R"(
import itertools, sys
from dateutil import parser, rrule
for start, rule in map(str.split, sys.stdin):
    times = (int(time.timestamp()) for time in rrule.rrulestr(rule, dtstart=parser.isoparse(start)))
    print(*itertools.takewhile(lambda time: time < 2**31, itertools.islice(times, 301)))
)";

// Early in the east and late in the west, the organizer's dates are not those of UTC.
TEST_F(Recurrence, ExpandsTheExamplesOfRfc5545AsAnotherLibraryDoes) {
    // 07:00 in Singapore is 23:00 UTC of the day before, and 20:30 in Honolulu is 06:30 UTC of the
    // next day. Neither zone has summer time in these years, so the fixed offset given to Python
    // means the same moments as the TZID given to our side.
    for (const auto& [zone, time, offset] : {std::tuple("UTC", "T090000", "Z"),
                                             {"Asia/Singapore", "T070000", "+08:00"},
                                             {"Pacific/Honolulu", "T203000", "-10:00"}}) {
        // One line for each example, such as "19970902T090000Z FREQ=DAILY;COUNT=10". The script
        // splits at blanks, so a rule must not contain any.
        std::string questions;
        for (const auto& [day, rule] : kExamples)
            questions += day + time + offset + " FREQ=" + rule + "\n";
        // One Python process answers for the whole zone. Its lines carry no name of their rule, so
        // the loop below has to go through kExamples in the same order as the one above.
        std::istringstream answers(RunCommand({"/usr/bin/python3", "-c", kExpandWithPython}, questions));
        for (const auto& [day, rule] : kExamples) {
            std::string wanted, ours;
            // A series without dates still prints an empty line. A missing line means that the
            // script broke off, and then no further comparison would mean anything.
            ASSERT_TRUE(std::getline(answers, wanted));
            // Many examples share their first day, so the id also takes the end of the rule and
            // its hash. A rule needs at least nine characters, or the position for substr wraps
            // around and it throws; the shortest here, "DAILY;COUNT=10", has 14.
            const auto series =
                Put(zone + day + rule.substr(rule.size() - 9) +
                        std::to_string(std::hash<std::string>()(rule)),
                    std::string("DTSTART;TZID=") + zone + ":" + day + time + "\nRRULE:FREQ=" + rule)
                    ->GetRule();
            // Asking for a part first leaves the series half expanded. The second call must still
            // return the starts from the very beginning, because the whole line is compared. For
            // the examples of 1998 the first span ends before their first day.
            series->GetStartTimes(0, Utc("19971001T000000")); // it goes on from where it was
            for (const int start : series->GetStartTimes(0, kLastTime))
                ours += (ours.empty() ? "" : " ") + std::to_string(start);
            EXPECT_EQ(ours, wanted) << zone << " " << rule;
        }
    }
}

// Counting two weeks on from 2 March gives the 16th and the 30th, with a change of the clock
// between them in Berlin and New York. Midnight of the 30th in New York is 04:00 UTC, later than
// the second form of UNTIL, yet the day counts: for whole days the date decides, not the moment.
TEST_F(Recurrence, WholeDaysStayOnThePersonsDatesOverAChangeOfTheClock) {
    for (const char* const zone : {"Europe/Berlin", "Asia/Singapore", "America/New_York"})
        for (const std::string until : {"20260330", "20260330T000000Z"}) {
            clock.SetZone(zone);
            EXPECT_THAT(
                Starts("DTSTART;VALUE=DATE:20260302\nRRULE:FREQ=WEEKLY;INTERVAL=2;BYDAY=MO;UNTIL=" + until),
                ElementsAre("03-02 00:00", "03-16 00:00", "03-30 00:00"))
                << zone << until;
        }
}

// Some programs write whole days as times by the organizer's clock, and the end always as one of UTC.
TEST_F(Recurrence, WholeDaysOfAnOrganizerElsewhereEndWithTheLastOne) {
    // Each end is midnight of 30 March by the organizer's clock: 15:00 UTC of the 29th in Tokyo,
    // 22:00 in Berlin, where summer time has just begun, and 04:00 UTC of the 30th in New York.
    // The 30th therefore belongs to the series, and the person sees it from their own midnight.
    for (const auto& [zone, until] : {std::pair("Asia/Tokyo", "20260329T150000Z"),
                                      {"Europe/Berlin", "20260329T220000Z"},
                                      {"America/New_York", "20260330T040000Z"}})
        EXPECT_THAT(Starts(std::string("DTSTART;TZID=") + zone + ":20260328T000000\nRRULE:FREQ=DAILY;UNTIL=" +
                           until + "\nX-MICROSOFT-CDO-ALLDAYEVENT:TRUE"),
                    ElementsAre("03-28 00:00", "03-29 00:00", "03-30 00:00"))
            << zone;
}

// Stores whole days while the clock is in one zone and reads them in another, for each pair of the
// five. A date kept merely as a moment would slip to a neighbouring day, for instance from
// Auckland to Honolulu, which are 23 hours apart in March.
TEST_F(Recurrence, WholeDaysKeepTheirDateOnAJourney) {
    const char* const zones[] = {"Europe/Berlin", "America/New_York", "Asia/Singapore", "Pacific/Honolulu",
                                 "Pacific/Auckland"};
    for (const std::string home : zones) {
        clock.SetZone(home.c_str());
        Put("single", "DTSTART;VALUE=DATE:20260302\nSUMMARY:" + home);
        Put("series", "DTSTART;VALUE=DATE:20260302\nRRULE:FREQ=DAILY;COUNT=2\nSUMMARY:" + home);
        Put("dated", "DTSTART;VALUE=DATE:20260302\nRRULE:FREQ=DAILY;UNTIL=20260303\nSUMMARY:" + home);
        for (const char* const zone : zones) {
            clock.SetZone(zone);
            Texts days;
            // The number is the day of March, so the spans run from the 1st to the 4th. The
            // meetings lie on the 2nd and 3rd; the outer two days are there to catch a shift in
            // either direction. The bounds are worked out after SetZone, as they depend on the
            // zone.
            for (const int day : {1, 2, 3, 4})
                for (const auto& item : Meetings().GetDisplayMeetingList(
                         LocalDays::Start(*LocalDays::Parse("2026-03-01") + day - 1),
                         LocalDays::Start(*LocalDays::Parse("2026-03-01") + day)))
                    days.push_back(std::to_string(day) + item.meeting->GetMeetingId());
            EXPECT_THAT(days, UnorderedElementsAre("2single", "2series", "3series", "2dated", "3dated"))
                << home << " to " << zone;
        }
    }
}

TEST_F(Recurrence, ADayOf23HoursDoesNotReachIntoTheNext) {
    const auto sundays = Put("m", "DTSTART;VALUE=DATE:20260322\nRRULE:FREQ=WEEKLY");
    // Midnight before Monday, at two hours ahead of UTC. The Sunday began at 23:00 UTC, so it
    // lasts 23 hours; an end reckoned as start plus 86400 seconds would fall at 23:00 UTC and put
    // the Sunday into Monday's list.
    const int monday = Utc("20260329T220000");
    EXPECT_EQ(sundays->GetEndOf(Utc("20260328T230000")), monday);
    EXPECT_THAT(Meetings().GetDisplayMeetingList(monday, monday + 86400), IsEmpty());
}

// Rules by the hour are not expanded: whatever their end says, just the first start remains, here
// 09:00 UTC shown as 10:00.
TEST_F(Recurrence, ARuleOfHoursShowsItsFirstDate) {
    for (const std::string end : {"", ";COUNT=9", ";UNTIL=20260112T090000Z"})
        EXPECT_THAT(Starts("DTSTART:20260105T090000Z\nRRULE:FREQ=HOURLY;INTERVAL=8" + end),
                    ElementsAre("01-05 10:00"))
            << end;
}

TEST_F(Recurrence, EndsWithTheOccurrenceThatItsEndNames) {
    // UNTIL includes a start at that very moment. In the third case 09:00 local is 08:00 UTC in
    // March but 07:00 UTC on 6 April, exactly the end. In the last case the end is local and falls
    // in winter, at 22:59:59 UTC; read with October's summer offset it would be 21:59:59 and lose
    // the start at 22:30 UTC.
    const std::pair<std::string, std::string> cases[] = {
        {"20260105T140000Z\nRRULE:FREQ=DAILY;UNTIL=20260108T045959Z",
         "01-07"}, // the end of a day in the west
        {"20260105T000000Z\nRRULE:FREQ=DAILY;UNTIL=20260107T000000Z", "01-07"},
        {"20260323T080000Z\nRRULE:FREQ=WEEKLY;UNTIL=20260406T070000Z", "04-06"}, // by then it is summer there
        {"20260105T090000\nRRULE:FREQ=DAILY;UNTIL=20260107T090000", "01-07"},
        {"20260105T003000\nRRULE:FREQ=DAILY;UNTIL=20260107T235959", "01-07"},
        {"20260323T233000\nRRULE:FREQ=WEEKLY;UNTIL=20260406T235959", "04-06"},
        {"20261019T233000\nRRULE:FREQ=WEEKLY;UNTIL=20261102T235959", "11-02"},
    };
    // back() needs at least one start, so a case whose series is empty doesn't belong in this
    // table.
    for (const auto& [lines, last] : cases)
        EXPECT_EQ(Starts("DTSTART:" + lines, "%m-%d").back(), last) << lines;
}

// In 2026 summer time begins on 8 March in New York, and on the 29th in Berlin.
TEST_F(Recurrence, KeepsTheOrganizersTimeOfDayInSummer) {
    // The second start follows the night in which the clock changed. Adding seven times 86400
    // seconds would give 01:30.
    EXPECT_THAT(Starts("DTSTART:20260323T003000\nRRULE:FREQ=WEEKLY;COUNT=2"),
                ElementsAre("03-23 00:30", "03-30 00:30"));
    // 09:00 in New York is 14:00 UTC on 2 March and 13:00 UTC from the 9th. The person's clock
    // follows only on the 29th, so the meeting seems an hour earlier for three weeks and then
    // returns to 15:00.
    EXPECT_THAT(Starts("DTSTART;TZID=America/New_York:20260302T090000\nRRULE:FREQ=WEEKLY;COUNT=5"),
                ElementsAre("03-02 15:00", "03-09 14:00", "03-16 14:00", "03-23 14:00", "03-30 15:00"));
    // Steps of five months from October reach March and August, which both have a 31st.
    EXPECT_THAT(Starts("DTSTART;TZID=Europe/Berlin:20251031T090000\nRRULE:FREQ=MONTHLY;INTERVAL=5;COUNT=3"),
                ElementsAre("10-31 09:00", "03-31 09:00", "08-31 09:00"));
}

TEST_F(Recurrence, FollowsTheLatestWordOnEachOccurrenceInWhateverOrderTheyCome) {
    // LAST-MODIFIED ranks the texts, from the 1st to the 4th of January, independently of the
    // order in which they are stored.
    const auto said = [](const char* day, const std::string& lines) {
        return lines + "\nLAST-MODIFIED:202601" + day + "T000000Z";
    };
    const std::string wednesday = "RECURRENCE-ID:20260107T090000\nDTSTART:20260107T";
    Texts texts{said("01", "DTSTART:20260105T090000\nRRULE:FREQ=DAILY;COUNT=5\nEXDATE:20260106T090000"),
                said("02", wednesday + "180000"), said("03", wednesday + "150000"),
                said("04", "RECURRENCE-ID:20260108T090000\nDTSTART:20260108T090000\nSTATUS:CANCELLED")};
    // next_permutation reports an end after the highest order, so starting from an unsorted one
    // would stop the loop early.
    std::ranges::sort(texts);
    for (int order = 0; std::ranges::next_permutation(texts).found; ++order) {
        // A new id makes every order start from nothing. The meetings of earlier orders stay in
        // the calendar, which is why the list below is filtered by id.
        const std::string id = "order" + std::to_string(order);
        for (const std::string& text : texts)
            Put(id, text);
        Texts starts;
        for (const auto& item : Meetings().GetDisplayMeetingList(0, kLastTime))
            if (item.meeting->GetMeetingId() == id)
                starts.push_back(Utf8(TimeHelper::TimeToFormatedTime(item.start, "%d %H")));
        // Of the days from the 5th to the 9th, the 6th is excluded, the 7th is at 15:00 because
        // the word of the 3rd outranks 18:00 from the 2nd, and the 8th is cancelled.
        EXPECT_THAT(starts, ElementsAre("05 09", "07 15", "09 09")) << testing::PrintToString(texts);
    }
}

// EXDATE removes the occurrence that the rule puts on the 6th, not the one moved there from the
// 5th. An exclusion applies to the original date, never to the new start.
TEST_F(Recurrence, ADayCanTakeThePlaceOfAnother) {
    Put("m", "DTSTART:20260105T090000\nRRULE:FREQ=DAILY;COUNT=3\nEXDATE:20260106T090000");
    Put("m", "RECURRENCE-ID:20260105T090000\nDTSTART:20260106T090000");
    const auto meeting = Meetings().GetMeeting("m");
    EXPECT_THAT(meeting->GetStartTimes(0, kLastTime),
                ElementsAre(Utc("20260106T080000"), Utc("20260107T080000")));
}

TEST_F(Recurrence, ADayCanHaveAnotherLengthThanTheRest) {
    Put("m", "DTSTART:20260105T090000Z\nDTEND:20260105T100000Z\nRRULE:FREQ=DAILY;COUNT=2");
    Put("m", "RECURRENCE-ID:20260106T090000Z\nDTSTART:20260106T090000Z\nDTEND:20260106T120000Z");
    const auto meeting = Meetings().GetMeeting("m");
    EXPECT_EQ(meeting->GetEndOf(Utc("20260105T090000")), Utc("20260105T100000"));
    EXPECT_EQ(meeting->GetEndOf(Utc("20260106T090000")), Utc("20260106T120000"));
}

TEST_F(Recurrence, ADayCanHaveAnotherSubjectAndPlaceThanTheRest) {
    // Stores the lines as said on the given day of January, then gives subject and place for each
    // start, so that a change to one day shows next to the untouched one.
    const auto told = [this](const std::string& day, const std::string& lines) {
        const auto meeting = Put("m", lines + "\nLAST-MODIFIED:202601" + day + "T000000Z");
        Texts texts;
        for (const int start : meeting->GetStartTimes(0, kLastTime))
            texts.push_back(meeting->GetSubjectOf(start) + " in " + meeting->GetAddressOf(start));
        return texts;
    };
    const std::string series = "SUMMARY:Choir\nDTSTART:20260105T090000Z\nRRULE:FREQ=DAILY;COUNT=2\nLOCATION:",
                      tuesday = "RECURRENCE-ID:20260106T090000Z\nDTSTART:20260106T090000Z\n";
    told("01", series + "room 1");
    EXPECT_THAT(told("02", tuesday + "SUMMARY:Concert\nLOCATION:texts, declined"),
                ElementsAre("Choir in room 1", "Concert in texts, declined"));
    // A newer word on Tuesday replaces the older one entirely: without a subject and place of its
    // own, the day takes those of the series again.
    EXPECT_THAT(told("03", tuesday), ElementsAre("Choir in room 1", "Choir in room 1"));
    told("04", tuesday + "LOCATION:hall");
    // The series is now newer than Tuesday's hall, so its room holds for both days.
    EXPECT_THAT(told("05", series + "room 2"), ElementsAre("Choir in room 2", "Choir in room 2"));
}

// A rule can't say them all, and some programs write none.
TEST_F(Recurrence, HasTheDatesThatAreListed) {
    const std::string monday = "DTSTART:20260105T090000\n";
    // The first RDATE repeats DTSTART and counts once. Of a period only the start matters, whether
    // it is written with a length or with an end.
    EXPECT_THAT(Starts(monday + "RDATE:20260105T090000,20260107T100000\n"
                                "RDATE;VALUE=PERIOD:20260112T090000/PT1H,20260113T090000/20260113T100000"),
                ElementsAre("01-05 09:00", "01-07 10:00", "01-12 09:00", "01-13 09:00"));
    EXPECT_THAT(Starts(monday + "RRULE:FREQ=DAILY;COUNT=2\nRDATE:20260112T090000,20260113T090000\n"
                                "EXDATE:20260112T090000"),
                ElementsAre("01-05 09:00", "01-06 09:00", "01-13 09:00"));
    // A list that names just the first day adds nothing, so the meeting has no rule at all.
    EXPECT_FALSE(Put("once", monday + "RDATE:20260105T090000")->GetRule());

    const auto days = Put("days", "DTSTART;VALUE=DATE:20260105\nRDATE;VALUE=DATE:20260109");
    // Changed after storing: midnight of the earlier zone is still the evening before in New York,
    // but the dates must read the same.
    clock.SetZone("America/New_York");
    EXPECT_EQ(days->GetDisplayRuleStr(), "2026-01-05, 2026-01-09");
}

TEST_F(Recurrence, WhoIsInvitedToSomeDaysOfASeriesHasThemAll) {
    // Sends word of a single day, moved from 09:00 to 10:00, and returns what the calendar then
    // lists. At first no text of the series itself has come, so the known days alone make up the
    // meeting.
    const auto day = [this](const std::string& date, const std::string& status = "CONFIRMED") {
        Put("m",
            "RECURRENCE-ID:202601" + date + "T090000\nDTSTART:202601" + date + "T100000\nSTATUS:" + status);
        Texts days;
        for (const auto& item : Meetings().GetDisplayMeetingList(0, kLastTime))
            days.push_back(Utf8(TimeHelper::TimeToFormatedTime(item.start, "%d %H")));
        return days;
    };
    EXPECT_THAT(day("05"), ElementsAre("05 10"));
    EXPECT_THAT(day("19"), ElementsAre("05 10", "19 10"));
    EXPECT_THAT(day("12"), ElementsAre("05 10", "12 10", "19 10"));
    EXPECT_EQ(Meetings().GetMeeting("m")->GetDisplayRuleStr(), "2026-01-05, 2026-01-12, 2026-01-19");
    EXPECT_THAT(day("12", "CANCELLED"), ElementsAre("05 10", "19 10"));
    EXPECT_THAT(day("19", "CANCELLED"), ElementsAre("05 10"));
    // The series arrives last, with the 5th, 12th, 19th and 26th. What was said before still
    // holds: the two cancelled days stay away, and the 5th stays at 10:00.
    Put("m", "DTSTART:20260105T090000\nRRULE:FREQ=WEEKLY;COUNT=4");
    EXPECT_THAT(day("26"), ElementsAre("05 10", "26 10"));
}

TEST_F(Recurrence, TheLastDayRemindsAgainWhenItIsPutOffAfterItsReminder) {
    TimeHelper::SetNow(Utc("20260106T084500"));
    Put("m", "DTSTART:20260105T090000Z\nRRULE:FREQ=DAILY;COUNT=2");
    Meetings().DismissReminders({"m"});
    StoreAccount::Settle();
    // Makes sure that nothing is left to remind of, 0 standing for no reminder, so the time found
    // below can only come from the move to 15:00. It is 15 minutes before the new start.
    ASSERT_EQ(Meetings().GetMeeting("m")->GetAlertTime(), 0);
    Put("m", "RECURRENCE-ID:20260106T090000Z\nDTSTART:20260106T150000Z");
    EXPECT_EQ(Meetings().GetMeeting("m")->GetAlertTime(), Utc("20260106T144500"));
}

TEST_F(Recurrence, ListsTheLastOccurrenceWhileItRuns) {
    // UNTIL lies one second after the start on 12 January, so that one is the last. It runs three
    // days, to 08:00 on the 15th: a span that begins before then lists it, one that begins at that
    // very moment doesn't.
    Put("m", "DTSTART:20260105T080000Z\nDTEND:20260108T080000Z\nRRULE:FREQ=WEEKLY;UNTIL=20260112T080001Z");
    EXPECT_EQ(Meetings().GetDisplayMeetingList(Utc("20260115T000000"), Utc("20260116T000000")).size(), 1u);
    EXPECT_THAT(Meetings().GetDisplayMeetingList(Utc("20260115T080000"), Utc("20260216T000000")), IsEmpty());
}

TEST_F(Recurrence, AbsurdRulesEnd) {
    std::string manyDays = "1";
    // No year has a day 400 or later, so only day 1 of the list can match, once a year from 2026
    // to 2038: 13 starts.
    for (int day = 400; day < 1'400; ++day)
        manyDays += "," + std::to_string(day);
    // Without a usable end, a series stops after 301 starts; a count of -1 is no end, and an
    // interval of 0 works as 1. With an end, however remote, it runs to the last time: 4383 days
    // up to 2038 and 19 in that January make 4402. The largest int as interval leaves the first
    // start alone, and -2147483648 has no positive counterpart in an int, so code that turns its
    // sign would overflow.
    const std::pair<std::string, std::size_t> cases[] = {
        {"DAILY", 301},
        {"DAILY;INTERVAL=0;COUNT=-1", 301},
        {"DAILY;COUNT=99999999999", 4402},
        {"DAILY;UNTIL=99991231T000000Z", 4402},
        {"DAILY;INTERVAL=2147483647", 1},
        {"WEEKLY;INTERVAL=2147483647", 1},
        {"MONTHLY;INTERVAL=2147483647", 1},
        {"YEARLY;INTERVAL=2147483647", 1},
        {"YEARLY;BYMONTH=2;BYMONTHDAY=30", 0},
        {"SECONDLY", 1},
        {"MONTHLY;BYDAY=-2147483648MO;BYSETPOS=-2147483648", 0},
        {"YEARLY;BYYEARDAY=" + manyDays, 13},
        {"YEARLY;BYYEARDAY=" + manyDays + "," + manyDays, 1}}; // too long to be read
    for (const auto& [rule, count] : cases)
        EXPECT_EQ(Starts("DTSTART:20260101T000000Z\nRRULE:FREQ=" + rule).size(), count) << rule.substr(0, 60);
}

// The person waits for all of a stranger's.
TEST_F(Recurrence, ASeriesWithoutDatesIsSoonGivenUp) {
    const auto numbers = [](int last) {
        std::string list = "1";
        for (int i = 2; i <= last; ++i)
            list += "," + std::to_string(i);
        return list;
    };
    // Every month, day of the month and day of the year is allowed, but no year has a week 54.
    // Each day from 1902 on passes the long lists and still fails, which makes the search as
    // costly as possible.
    const auto rule =
        Put("m", "DTSTART;VALUE=DATE:19020101\nRRULE:FREQ=DAILY;BYMONTH=" + numbers(12) +
                     ";BYMONTHDAY=" + numbers(31) + ";BYYEARDAY=" + numbers(366) + ";BYWEEKNO=54")
            ->GetRule()
            ->GetRawInfo();
    // clock() counts processor time, so other programs on a busy machine hardly affect the limit.
    // Each round builds a new rule object, since one that has been asked before may go on from its
    // earlier work.
    const std::clock_t begin = std::clock();
    for (int i = 0; i < 60; ++i)
        EXPECT_THAT(CEMailMeetingRuleInfo(rule).GetStartTimes(0, kLastTime), IsEmpty());
    EXPECT_LT(std::clock() - begin, ProcessorTime(2));
    // 29 February falls on a Friday only every 28 years here, so giving up must not come after a
    // few decades without a date.
    EXPECT_THAT(Starts("DTSTART:19800229T090000Z\nRRULE:FREQ=YEARLY;BYMONTH=2;BYMONTHDAY=29;BYDAY=FR", "%Y"),
                ElementsAre("1980", "2008", "2036"));
}

TEST_F(Recurrence, AbsurdDatesLeaveTheCalendarReadable) {
    // Seconds in a signed 32-bit int reach from December 1901 to January 2038, so the years 1400
    // and 9999 don't fit. The last pair ends before it begins.
    for (const std::string times :
         {"DTSTART:14000101T000000Z\nDTEND:99991231T000000Z",
          "DTSTART;VALUE=DATE:14000101\nDTEND;VALUE=DATE:99991230", "DTSTART;VALUE=DATE:99991229",
          "DTSTART:20260105T080000Z\nDTEND:19020101T000000Z"}) {
        const auto meeting = Put("m", times + "\nRRULE:FREQ=DAILY;COUNT=2000000000");
        ASSERT_TRUE(meeting) << times;
        // The exact number is left open. What matters is that the count of two billion doesn't
        // reach the list, while the text of the rule below still states it in full.
        EXPECT_LT(Meetings().GetDisplayMeetingList(Utc("20260101T000000"), Utc("20260201T000000")).size(),
                  100u);
        EXPECT_THAT(MeetingConflicts::Find(account.Context(), "m"), IsEmpty());
        EXPECT_THAT(meeting->GetDisplayRuleStr(), testing::HasSubstr("2000000000"));
    }
}

TEST_F(Recurrence, NamesTheWeekdaysOfThePersonsOwnClock) {
    // Monday 07:00 in Singapore is Sunday 18:00 in New York. With 0 for Sunday and 1 for Monday,
    // the same rule therefore gives a different weekday for each clock.
    const std::string monday = "DTSTART;TZID=Asia/Singapore:20260105T070000\nRRULE:FREQ=WEEKLY;BYDAY=MO";
    clock.SetZone("Asia/Singapore");
    EXPECT_THAT(Put("east", monday)->GetRule()->GetByDay(), ElementsAre(1));
    clock.SetZone("America/New_York");
    EXPECT_THAT(Put("west", monday)->GetRule()->GetByDay(), ElementsAre(0));
}

} // namespace
