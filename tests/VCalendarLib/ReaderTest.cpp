/*
 * Feeds calendar texts to ParseICal and checks the events, attendees, alarms and rules that come
 * out, and the messages of the exceptions that unreadable texts cause. The fixture sets the time
 * zone of the process to Berlin, because times without a usable zone are read as local ones; the
 * expected start and end times are UTC. Read wraps lines in a calendar, ReadEvent wraps them in an
 * event and goes through Read, and ErrorOf goes through ReadEvent and turns an exception into
 * text. One test near the end bounds the processor time that huge input may take.
 */
#include "VCalendarLib/VCalendarParser.h"
#include "tests/support/ProcessorTime.h"

#include <boost/date_time/posix_time/posix_time.hpp>
#include <gmock/gmock.h>

#include <cstdlib>

using namespace Varnu::ICNS;
using boost::posix_time::from_iso_string;
using boost::posix_time::to_iso_string;
using testing::HasSubstr;

namespace {

class ReaderTest : public testing::Test {
protected:
    ReaderTest() { SetZone("Europe/Berlin"); }
    ~ReaderTest() override {
        // The zone belongs to the whole process and would otherwise reach the tests that run after
        // this one.
        unsetenv("TZ");
        tzset();
    }

    static void SetZone(const char* name) {
        setenv("TZ", name, 1);
        // Makes the C library take over the new TZ at once; functions such as localtime_r need not
        // look at the variable themselves.
        tzset();
    }

    static boost::shared_ptr<CCalCalendar> Read(const std::string& lines) {
        return ParseICal("BEGIN:VCALENDAR\n" + lines + "\nEND:VCALENDAR");
    }
    static boost::shared_ptr<CCalEvent> ReadEvent(const std::string& lines) {
        // at(0) throws when no event was read, so a lost event fails the test, and in ErrorOf it
        // gives a message.
        return Read("BEGIN:VEVENT\n" + lines + "\nEND:VEVENT")->GetEventList().at(0);
    }
    // The try covers the whole function body. An empty result means that the lines were read
    // without an exception.
    static std::string ErrorOf(const std::string& lines) try {
        ReadEvent(lines);
        return "";
    } catch (const std::exception& error) {
        return error.what();
    }
};

} // namespace

TEST_F(ReaderTest, ReadsAGroupScheduledMeeting) {
    const auto calendar =
        ParseICal("BEGIN:VCALENDAR\r\n"
                  "PRODID:-//RDU Software//NONSGML HandCal//EN\r\n"
                  "VERSION:2.0\r\n"
                  "METHOD:request\r\n"
                  "BEGIN:VTIMEZONE\r\n"
                  "TZID:America/New_York\r\n"
                  "BEGIN:STANDARD\r\n"
                  "DTSTART:19981025T020000\r\n"
                  "TZOFFSETFROM:-0400\r\n"
                  "TZOFFSETTO:-0500\r\n"
                  "TZNAME:EST\r\n"
                  "END:STANDARD\r\n"
                  "BEGIN:DAYLIGHT\r\n"
                  "DTSTART:19990404T020000\r\n"
                  "TZOFFSETFROM:-0500\r\n"
                  "TZOFFSETTO:-0400\r\n"
                  "TZNAME:EDT\r\n"
                  "END:DAYLIGHT\r\n"
                  "END:VTIMEZONE\r\n"
                  "BEGIN:VEVENT\r\n"
                  "DTSTAMP:19980309T231000Z\r\n"
                  "UID:guid-1.example.com\r\n"
                  "ORGANIZER;CN=\"Smith, John: Sales\":MAILTO:mrbig@example.com\r\n"
                  "ATTENDEE;RSVP=TRUE;ROLE=REQ-PARTICIPANT;CUTYPE=GROUP:\r\n"
                  " mailto:employee-A@example.com\r\n"
                  "ATTENDEE;ROLE=CHAIR;PARTSTAT=accepted;RSVP=true;SENT-BY=\"mailto:b@example.com\""
                  ":mailto:c@example.com\r\n"
                  "ATTENDEE:mailto:d@example.com\r\n"
                  "DESCRIPTION:Project XYZ\\, Review\r\n"
                  "\t Meeting\\nC:\\\\new\r\n"
                  "CATEGORIES:MEETING\r\n"
                  "CLASS:PUBLIC\r\n"
                  "SEQUENCE:2\r\n"
                  "CREATED:19980309T130000Z\r\n"
                  "SUMMARY:XYZ Project Review\r\n"
                  "DTSTART;TZID=America/New_York:19980312T083000\r\n"
                  "DTEND;TZID=America/New_York:19980312T093000\r\n"
                  "LOCATION:1CP Conference Room 4350\r\n"
                  "BEGIN:VALARM\r\n"
                  "TRIGGER;RELATED=END:-P1DT2H\r\n"
                  "ACTION:DISPLAY\r\n"
                  "DESCRIPTION:Reminder\r\n"
                  "END:VALARM\r\n"
                  "END:VEVENT\r\n"
                  "END:VCALENDAR\r\n");
    ASSERT_TRUE(calendar);
    EXPECT_EQ(calendar->GetMethod(), "REQUEST");
    EXPECT_TRUE(calendar->IsRequestMethod());
    EXPECT_EQ(calendar->GetProductId(), "-//RDU Software//NONSGML HandCal//EN");
    // An assertion that stops the test, because the lines below index into the list.
    ASSERT_EQ(calendar->GetEventList().size(), 1);

    const auto& event = *calendar->GetEventList()[0];
    EXPECT_EQ(event.GetUID(), "guid-1.example.com");
    EXPECT_EQ(event.GetTopic(), "XYZ Project Review");
    EXPECT_EQ(event.GetAddress(), "1CP Conference Room 4350");
    // The tab that folds the line goes and the blank behind it stays. Escapes must be read in one
    // pass from left to right: if the doubled backslash were reduced first, the "n" of "new" would
    // turn into a line break.
    EXPECT_EQ(event.GetDescription(), "Project XYZ, Review Meeting\nC:\\new");
    EXPECT_EQ(event.GetClass(), "PUBLIC");
    EXPECT_EQ(event.GetSequence(), "2");
    // The date lies before both changes that the VTIMEZONE lists, so standard time holds: 08:30 at
    // -05:00 is 13:30 UTC.
    EXPECT_EQ(event.GetStartTime(), from_iso_string("19980312T133000"));
    EXPECT_EQ(event.GetEndTime(), from_iso_string("19980312T143000"));
    EXPECT_EQ(event.GetStamp(), from_iso_string("19980309T231000"));
    EXPECT_EQ(event.GetCreated(), from_iso_string("19980309T130000"));
    // The event has no LAST-MODIFIED line, which gives the beginning of 1970 and not a special
    // time.
    EXPECT_EQ(event.GetLastModified(), from_iso_string("19700101T000000"));
    EXPECT_FALSE(event.IsAllDay());
    EXPECT_FALSE(event.GetRule());
    EXPECT_EQ(event.GetRecurrenceId(), "");

    EXPECT_EQ(event.GetOrganizer()->GetEMail(), "mrbig@example.com");
    // The quotes protect the comma and the colon. CLineParser leaves them on a parameter, but the
    // display name comes without them.
    EXPECT_EQ(event.GetOrganizer()->GetDisplayName(), "Smith, John: Sales");
    ASSERT_EQ(event.GetAttendeeList().size(), 3);
    const auto& asked = *event.GetAttendeeList()[0];
    // Without a CN parameter the address serves as the name.
    EXPECT_EQ(asked.GetDisplayName(), "employee-A@example.com");
    EXPECT_TRUE(asked.IsRequired());
    EXPECT_TRUE(asked.IsRsvp());
    const auto& chair = *event.GetAttendeeList()[1];
    // The colon in the quoted SENT-BY address must not end the parameters, or that address would
    // be taken for the attendee's.
    EXPECT_EQ(chair.ToString(), "c@example.com");
    EXPECT_EQ(chair.GetState(), "ACCEPTED");
    EXPECT_FALSE(chair.IsRequired());
    EXPECT_FALSE(chair.IsRsvp());
    // An attendee without a ROLE counts as required, while the chair above does not.
    EXPECT_TRUE(event.GetAttendeeList()[2]->IsRequired());

    ASSERT_EQ(event.GetALarms().size(), 1);
    EXPECT_EQ(event.GetALarms()[0]->GetAction(), "DISPLAY");
    EXPECT_EQ(event.GetALarms()[0]->GetDescription(), "Reminder");
    // One day and two hours are 86400 + 7200 seconds. The lead time before the event comes as a
    // positive number.
    EXPECT_EQ(event.GetALarms()[0]->GetTrigger(), 93600);
}

TEST_F(ReaderTest, ReadsWhatIsNotClosedAndSkipsWhatItDoesNotKnow) {
    const auto calendar =
        Read("BEGIN:VTODO\nUID:todo\nBEGIN:VALARM\nTRIGGER:-PT5M\nEND:VALARM\nEND:VTODO\n"
             "BEGIN:VEVENT\nUID:1\nDTSTART:20240105T090000Z\nEND:VEVENT\n\n"
             "BEGIN:VEVENT\nUID:2\nDTSTART:20240105T090000\nATTACH:x\nBEGIN:VALARM\nTRIGGER:PT5M");
    // The task and its alarm leave no trace in the list. The second event counts although
    // END:VCALENDAR comes while it and its alarm are still open.
    ASSERT_EQ(calendar->GetEventList().size(), 2);
    EXPECT_EQ(calendar->GetEventList()[0]->GetUID(), "1");
    EXPECT_EQ(calendar->GetEventList()[1]->GetUID(), "2");
    // Without Z or TZID the time is local: 09:00 in Berlin in January is 08:00 UTC.
    EXPECT_EQ(calendar->GetEventList()[1]->GetStartTime(), from_iso_string("20240105T080000"));
    EXPECT_EQ(calendar->GetEventList()[1]->GetALarms().at(0)->GetTrigger(), 300);
}

TEST_F(ReaderTest, RefusesWhatIsNoCalendar) {
    // The calendar has to begin with the first line that is not blank, so a BEGIN:VCALENDAR below
    // other text does not help. The answer is a null pointer and not an exception.
    for (const char* text : {"", "\r\n", "Hello\nBEGIN:VCALENDAR", "BEGIN:VCARD"})
        EXPECT_FALSE(ParseICal(text)) << text;
}

TEST_F(ReaderTest, SaysWhyATextIsUnreadable) {
    // The same impossible year is forgiven in CREATED but refused in DTEND, which the event's
    // length depends on.
    EXPECT_EQ(ErrorOf("DTSTART:20240105T090000Z\nCREATED:00001231T000000Z"), "");
    EXPECT_NE(ErrorOf("DTSTART:20240105T090000Z\nDTEND:00001231T000000Z"), "");
    EXPECT_THAT(ErrorOf("UID:1"), HasSubstr("DTSTART"));
    EXPECT_THAT(ErrorOf("DTSTART:202401050900"), HasSubstr("no time of day in \"202401050900\""));
    EXPECT_THAT(ErrorOf("DTSTART:20240105T"), HasSubstr("digits expected"));
    // After the four digits of the year the month is expected, so the message quotes the text from
    // the first hyphen on.
    EXPECT_THAT(ErrorOf("DTSTART:2024-01-05T090000"), HasSubstr("digits expected at \"-01-"));
    EXPECT_THAT(ErrorOf("DTSTART;VALUE=DATE:2024015"), HasSubstr("no date"));
    // From here on the digits are well formed and Boost's date type refuses their values. Its
    // years begin with 1400, so 1399 is just outside.
    EXPECT_THAT(ErrorOf("DTSTART:20240230T090000"), HasSubstr("Day of month"));
    EXPECT_THAT(ErrorOf("DTSTART:20241305T090000"), HasSubstr("Month"));
    EXPECT_THAT(ErrorOf("DTSTART:13990105T090000"), HasSubstr("Year"));
}

// They name the meeting by its UID.
TEST_F(ReaderTest, ReadsAnswersAndCancellationsWithoutAStart) {
    const auto calendar =
        Read("METHOD:REPLY\nBEGIN:VEVENT\nATTENDEE;PARTSTAT=ACCEPTED:mailto:b@example.com\n"
             "ORGANIZER:mailto:a@example.com\nUID:calsrv.example.com-873970198738777\n"
             "SEQUENCE:0\nREQUEST-STATUS:2.0;Success\nDTSTAMP:19970612T190000Z\nEND:VEVENT");
    // Without a METHOD a missing DTSTART is an error, as ErrorOf("UID:1") shows; in a reply the
    // start is left as a special time. Callers have to test for that before they calculate with
    // it.
    EXPECT_TRUE(calendar->GetEventList().at(0)->GetStartTime().is_special());
    EXPECT_EQ(calendar->GetEventList()[0]->GetAttendeeList().at(0)->GetState(), "ACCEPTED");

    // METHOD stands behind the event here, so whether a start is required can be decided only
    // after the event has been read.
    const auto cancelled =
        Read("BEGIN:VEVENT\nUID:1\nRECURRENCE-ID;TZID=X:19970613T190000\n"
             "ATTENDEE;PARTSTAT=DELEGATED;DELEGATED-TO=\"mailto:c@example.com\":mailto:b@example.com\n"
             "END:VEVENT\nMETHOD:CANCEL");
    // The identifier stays as written and is not converted, so the unknown zone X does no harm.
    EXPECT_EQ(cancelled->GetEventList().at(0)->GetRecurrenceId(), "19970613T190000");
    EXPECT_EQ(cancelled->GetEventList()[0]->GetAttendeeList().at(0)->GetEMail(), "b@example.com");
}

TEST_F(ReaderTest, AllDayEventsLastFromLocalMidnightToMidnight) {
    // Days are counted on the local calendar and not as 24 hours: two days from 30 March 2024 end
    // at midnight on 1 April, 47 hours later, as the clock goes forward between them. Without an
    // end the event lasts one day. The Tokyo case keeps its date and moves to midnight in Berlin;
    // converted as a time, it would begin at 15:00 UTC.
    const struct {
        const char* lines;
        const char* start;
        const char* end;
    } cases[] = {
        {"DTSTART;VALUE=DATE:20240105\nDTEND;VALUE=DATE:20240107", "20240104T230000", "20240106T230000"},
        {"DTSTART;VALUE=DATE:20240705", "20240704T220000", "20240705T220000"},
        {"DTSTART;VALUE=DATE:20240330\nDURATION:P2D", "20240329T230000", "20240331T220000"}, // 47 hours
        {"DTSTART;VALUE=DATE:20990105", "20990104T230000", "20990105T230000"},
        {"DTSTART;TZID=Asia/Tokyo:20240105T000000\nDTEND;TZID=Asia/Tokyo:20240106T000000\n"
         "X-MICROSOFT-CDO-ALLDAYEVENT:TRUE",
         "20240104T230000", "20240105T230000"},
    };
    for (const auto& example : cases) {
        const auto event = ReadEvent(example.lines);
        EXPECT_TRUE(event->IsAllDay());
        EXPECT_EQ(to_iso_string(event->GetStartTime()), example.start);
        EXPECT_EQ(to_iso_string(event->GetEndTime()), example.end);
    }
}

TEST_F(ReaderTest, AnEventWithoutEndLastsAsLongAsItSays) {
    EXPECT_EQ(ReadEvent("DTSTART:20240105T090000Z\nDURATION:PT1H30M")->GetEndTime(),
              from_iso_string("20240105T103000"));
    // With neither DTEND nor DURATION a timed event ends when it starts, unlike an all-day one,
    // which gets a day.
    EXPECT_EQ(ReadEvent("DTSTART:20240105T090000Z")->GetEndTime(), from_iso_string("20240105T090000"));
}

TEST_F(ReaderTest, ReadsRecurrenceRules) {
    const auto rule = ReadEvent("DTSTART:20240105T090000Z\nRRULE:FREQ=DAILY\n"
                                "RRULE:FREQ=WEEKLY;BYDAY=MO,WE;UNTIL=20240301T000000Z;WKST=SU;X")
                          ->GetRule();
    // Of two rules the later one holds. Its last part, X, has no value and is passed over, but the
    // raw text still contains it.
    EXPECT_EQ(rule->raw, "FREQ=WEEKLY;BYDAY=MO,WE;UNTIL=20240301T000000Z;WKST=SU;X");
    EXPECT_EQ(rule->FREQ, "WEEKLY");
    EXPECT_EQ(rule->BYDAY, "MO,WE");
    EXPECT_EQ(rule->WKST, "SU");
    // The values for parts that the rule does not have: an interval of 1, and a count of 0 for no
    // limit by number.
    EXPECT_EQ(rule->INTERVAL, 1);
    EXPECT_EQ(rule->COUNT, 0);
    EXPECT_EQ(rule->UNTIL, from_iso_string("20240301T000000"));
    EXPECT_EQ(rule->GetOrginUtil(), "20240301T000000Z");
}

TEST_F(ReaderTest, ASeriesUntilADayIncludesThatDay) {
    const std::string rule = "\nRRULE:FREQ=DAILY;INTERVAL=2;UNTIL=20240710";
    // For an all-day series the limit is midnight of the named day itself, without a shift to UTC.
    EXPECT_EQ(ReadEvent("DTSTART;VALUE=DATE:20240105" + rule)->GetRule()->UNTIL,
              from_iso_string("20240710T000000"));
    // For a timed series the limit is one second past the start's time of day, so that the
    // occurrence at 23:30:00 on 10 July still lies before it.
    EXPECT_EQ(ReadEvent("DTSTART:20240105T233000Z" + rule)->GetRule()->UNTIL,
              from_iso_string("20240710T233001"));
    EXPECT_THAT(ErrorOf("DTSTART:20240105T233000Z\nRRULE:UNTIL=2024071"), HasSubstr("no date"));
}

TEST_F(ReaderTest, ClampsNumbersToTheirType) {
    const auto event = ReadEvent(
        "DTSTART:20240105T090000Z\nRRULE:FREQ=DAILY;COUNT=99999999999999999999;INTERVAL=-9999999999\n"
        "BEGIN:VALARM\nTRIGGER:-P99999999999D\nEND:VALARM");
    // The count is too large even for 64 bits, so the conversion itself has to cope with overflow
    // and not just the narrowing to int.
    EXPECT_EQ(event->GetRule()->COUNT, 2147483647);
    // Written as a difference because 2147483648 does not fit into an int, so negating that
    // literal would give a wider type.
    EXPECT_EQ(event->GetRule()->INTERVAL, -2147483647 - 1);
    EXPECT_EQ(event->GetALarms().at(0)->GetTrigger(), 2147483647);
}

TEST_F(ReaderTest, ReadsTriggers) {
    // Seconds without a sign: PT1H5S is 3600 + 5, and P1W is 7 * 86400. A trigger at a fixed date,
    // or a number without a unit as in -P15, gives 0. An unreadable second trigger leaves the
    // first one in force.
    const std::map<std::string, int> triggers = {
        {"TRIGGER:-PT15M", 900},
        {"TRIGGER:PT1H5S", 3605},
        {"TRIGGER:-P1W", 604800},
        {"TRIGGER;VALUE=DATE-TIME:19970317T133000Z", 0},
        {"TRIGGER:-PT15M\nTRIGGER:x", 900},
        {"TRIGGER:-P15", 0},
    };
    for (const auto& [lines, seconds] : triggers)
        EXPECT_EQ(
            ReadEvent("DTSTART:20240105T090000Z\nBEGIN:VALARM\n" + lines)->GetALarms().at(0)->GetTrigger(),
            seconds)
            << lines;
}

TEST_F(ReaderTest, KnowsZonesByNameAndTakesOtherTimesForLocalOnes) {
    // An hour that is shown twice means its first pass: 01:30 at -04:00 is 05:30 UTC. A skipped
    // time takes the offset from before the change: 02:30 at -05:00 is 07:30 UTC. A path in front
    // of a zone's name is ignored, and an unknown name falls back to Berlin, where noon in July is
    // 10:00 UTC.
    const std::pair<std::string, std::string> cases[] = {
        {";TZID=Europe/Paris:20141106T120000", "20141106T110000"},
        {";TZID=America/New_York:20140706T120000", "20140706T160000"},
        {";TZID=/example.org/2005_1/America/New_York:20140106T120000", "20140106T170000"},
        {";TZID=Pacific Standard Time:20140706T120000", "20140706T190000"},
        {";TZID=\"Singapore Standard Time\":20140706T120000", "20140706T040000"},
        {";TZID=America/New_York:20141102T013000", "20141102T053000"}, // shown twice
        {";TZID=America/New_York:20140309T023000", "20140309T073000"}, // skipped
        {";TZID=\"UTC-05:00\":20140706T120000", "20140706T170000"},
        {";TZID=GMT+0530:20140706T120000", "20140706T063000"},
        {";TZID=-5:20140706T120000", "20140706T170000"},
        {";TZID=Etc/GMT+5:20140706T120000", "20140706T170000"}, // whose signs are the other way round
        {";TZID=Nowhere:20140706T120000", "20140706T100000"},
        {":20140706T120000", "20140706T100000"},
        {":20140706T120000Z", "20140706T120000"},
        {":20220101", "20211231T230000"},
    };
    for (const auto& [written, utc] : cases)
        EXPECT_EQ(to_iso_string(ReadEvent("DTSTART" + written)->GetStartTime()), utc) << written;
    EXPECT_TRUE(ReadEvent("DTSTART:20220101")->IsAllDay());
}

// Some organizers' programs name it so, also of a meeting with a time.
TEST_F(ReaderTest, ADateThatIsLeftOutMayBeNamedByItsDay) {
    const std::string zone = ";TZID=America/New_York:";
    // A bare day, or midnight in the start's own zone, stands for that day's occurrence. The
    // series starts at 18:00 in New York, where summer time begins on 8 March 2026, so the
    // occurrence on the 9th is at 22:00 UTC and no longer at 23:00. Midnight in UTC or in Berlin
    // is a real time and stays as it is.
    const std::tuple<std::string, std::string, std::string> cases[] = {
        {"T180000", ";VALUE=DATE:20260309", "20260309T220000"},
        {"T180000", zone + "20260309T000000", "20260309T220000"},
        {"T180000", ":20260309T000000Z", "20260309T000000"},
        {"T180000", ";TZID=Europe/Berlin:20260309T000000", "20260308T230000"},
        {"T000000", zone + "20260309T000000", "20260309T040000"},
        {"", ";VALUE=DATE:20260309", "20260308T230000"},
    };
    // EXDATE stands before DTSTART, so a bare day can be completed only once the start is known.
    for (const auto& [time, exception, start] : cases)
        EXPECT_THAT(ReadEvent("EXDATE" + exception + "\nDTSTART" + zone + "20260302" + time)->GetExceptions(),
                    testing::ElementsAre(from_iso_string(start)))
            << time << exception;
}

// Which keeps all other mail waiting.
TEST_F(ReaderTest, EndsInTimeWhateverAStrangerLists) {
    std::string parameters, dates = "20260105T090000", attendees;
    for (int i = 0; i < 20'000; ++i)
        parameters += ";P" + std::to_string(i) + "=1";
    for (int i = 0; i < 4'000; ++i)
        dates += ",20260106T090000";
    const std::string start = "DTSTART:20260105T090000Z\n";
    // Two ways to make a line's head costly: 20,000 parameters, or one zone name of 200,000
    // letters.
    for (const std::string& head : {parameters, ";TZID=" + std::string(200'000, 'a')}) {
        const std::clock_t begin = std::clock();
        // One date and 4,000 equal ones: duplicates are kept, and the long head must not cost its
        // full length again for each date.
        EXPECT_EQ(ReadEvent(start + "EXDATE" + head + ":" + dates)->GetExceptions().size(), 4'001u);
        EXPECT_LT(std::clock() - begin, ProcessorTime(2)) << head.substr(0, 10);
    }
    std::string noDates;
    // Starts a new EXDATE line at each 5,000th step, which makes 400 lines with 4,999 entries that
    // are no dates. Such entries are dropped without an exception.
    for (int i = 0; i < 2'000'000; ++i)
        noDates += i % 5'000 ? "1," : "\nEXDATE:";
    const std::clock_t begin = std::clock();
    EXPECT_THAT(ReadEvent(start + noDates)->GetExceptions(), testing::IsEmpty());
    EXPECT_LT(std::clock() - begin, ProcessorTime(4));
    // As the beginning of a zone's name may be cut off at a slash, 100 slashes offer many names to
    // look up, here for 40 events with 4,001 dates each.
    const std::string unknownZone = ";TZID=" + std::string(100, '/') + ":";
    std::string events;
    for (int i = 0; i < 40; ++i)
        events += "BEGIN:VEVENT\n" + start + "EXDATE" + unknownZone + dates + "\nEND:VEVENT\n";
    const std::clock_t beginOfMany = std::clock();
    EXPECT_EQ(Read(events)->GetEventList().size(), 40u);
    EXPECT_LT(std::clock() - beginOfMany, ProcessorTime(1));
    for (int i = 0; i < 60'000; ++i)
        attendees += "ATTENDEE:mailto:a@b.c\n";
    // The list is cut off below the 60,000 that were sent, and the event is still delivered.
    EXPECT_LT(ReadEvent(start + attendees)->GetAttendeeList().size(), 50'000u);
}

TEST_F(ReaderTest, ForgivesWhatStandsBeforeTheFirstLineAndItsCase) {
    // The loop variable is a std::string, made from each literal, because the + below could not
    // join two character pointers.
    for (const std::string start : {"\xEF\xBB\xBF"
                                    "BEGIN:VCALENDAR",
                                    "\r\n\r\nBEGIN:VCALENDAR", "BEGIN:vCalendar"}) {
        const auto calendar = ParseICal(
            start + "\r\nbegin:vEvent\r\nUID:Mixed\r\nDTSTART:20220101\r\nEND:vEvent\r\nEND:vCalendar");
        ASSERT_TRUE(calendar) << start;
        // Letter case is ignored in the names of blocks, but values such as the UID keep theirs.
        EXPECT_EQ(calendar->GetEventList().at(0)->GetUID(), "Mixed");
    }
}
