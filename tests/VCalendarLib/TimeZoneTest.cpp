/*
 * Checks how the start of an event is converted to UTC with the VTIMEZONE blocks of its calendar,
 * or by the zone's name alone. Block builds one STANDARD or DAYLIGHT part, Zone puts such parts
 * under a TZID, and Utc places the result before or behind an event, parses everything and returns
 * the start as text. No time zone is set for the process here, so the one case that falls back to
 * local time expects to run in UTC.
 */
#include "VCalendarLib/VCalendarParser.h"

#include <boost/date_time/posix_time/posix_time.hpp>
#include <gtest/gtest.h>

using namespace Varnu::ICNS;

namespace {

std::string Zone(const std::string& tzid, const std::string& blocks) {
    return "BEGIN:VTIMEZONE\nTZID:" + tzid + "\n" + blocks + "\nEND:VTIMEZONE\n";
}

std::string Block(const std::string& kind, const std::string& from, const std::string& to,
                  const std::string& rest) {
    // An empty rest leaves a blank line in the block, which the reader has to pass over.
    return "BEGIN:" + kind + "\nTZOFFSETFROM:" + from + "\nTZOFFSETTO:" + to + "\n" + rest + "\nEND:" + kind +
           "\n";
}

// The start begins with its own ";" or ":", as it follows DTSTART directly. The calendar is left
// open at its end, which the reader accepts.
std::string Utc(const std::string& before, const std::string& start, const std::string& behind = "") {
    const auto calendar =
        ParseICal("BEGIN:VCALENDAR\n" + before + "BEGIN:VEVENT\nDTSTART" + start + "\nEND:VEVENT\n" + behind);
    return boost::posix_time::to_iso_string(calendar->GetEventList().at(0)->GetStartTime());
}

} // namespace

TEST(TimeZoneTest, FindsTheZoneHoweverItsNameIsWritten) {
    const std::string offsets = Block("STANDARD", "+0800", "+0800", "");
    const std::string china = Zone("China Standard Time", offsets);
    EXPECT_EQ(Utc(china, ";TZID=China Standard Time:20240105T090000"), "20240105T010000");
    EXPECT_EQ(Utc(china, ";TZID=\"China Standard Time\":20240105T090000"), "20240105T010000");
    // The zone comes behind the event that uses it, so the conversion has to wait until the whole
    // calendar is read.
    EXPECT_EQ(Utc("", ";TZID=China Standard Time:20240105T090000", china), "20240105T010000");
    // The same comma is escaped in the property TZID and quoted in the parameter; the names match
    // only after both spellings are undone.
    EXPECT_EQ(Utc(Zone("(UTC+08:00) Beijing\\, Urumqi", offsets),
                  ";TZID=\"(UTC+08:00) Beijing, Urumqi\":20240105T090000"),
              "20240105T010000");
    EXPECT_EQ(Utc(Zone("urn://zones/Custom 1", offsets), ";TZID=urn://zones/Custom 1:20240105T090000"),
              "20240105T010000");
    // An unknown name must not be given the one zone that the calendar happens to define, which
    // would make this 01:00.
    EXPECT_EQ(Utc(china, ";TZID=Unknown:20240105T090000"), "20240105T090000");
}

TEST(TimeZoneTest, BlocksWithoutABeginningGiveStandardTimeAllYear) {
    const std::string blocks =
        Block("STANDARD", "+0900", "+0800", "") + Block("DAYLIGHT", "+0800", "+0900", "");
    // Nothing says when daylight time would begin, so +08:00 holds in July too: 09:00 becomes
    // 01:00.
    EXPECT_EQ(Utc(Zone("Z", blocks), ";TZID=Z:20240705T090000"), "20240705T010000");
    // Dates that cannot be read count as if they were not there, and the parts around them stay
    // usable.
    const std::string unreadable = Block("STANDARD", "+0900", "+0800", "DTSTART:x\nRDATE:1,20240101");
    EXPECT_EQ(Utc(Zone("Z", unreadable), ";TZID=Z:20240705T090000"), "20240705T010000");
}

// The expected values come from the program "date".
TEST(TimeZoneTest, FollowsDaylightTime) {
    // Berlin's summer time starts in 1981 here, so July 1970 has the standard offset: 09:00
    // becomes 08:00 UTC. In New York the old rules end with the change that falls exactly on
    // UNTIL, 2 April 2006, which still counts: 5 April is at -04:00. The eighth to the fourteenth
    // that is a Sunday is the second Sunday in March, in 2024 the 10th.
    const std::string berlin =
        Zone("Z", Block("DAYLIGHT", "+0100", "+0200",
                        "DTSTART:19810329T020000\nRRULE:FREQ=YEARLY;BYMONTH=3;BYDAY=-1SU") +
                      Block("STANDARD", "+0200", "+0100",
                            "DTSTART:19961027T030000\nRRULE:FREQ=YEARLY;BYMONTH=10;BYDAY=-1SU"));
    // The rules changed in 2007.
    const std::string newYork = Zone(
        "Z",
        Block("DAYLIGHT", "-0500", "-0400",
              "DTSTART:19870405T020000\nRRULE:FREQ=YEARLY;BYMONTH=4;BYDAY=1SU;UNTIL=20060402T070000Z") +
            Block("STANDARD", "-0400", "-0500",
                  "DTSTART:19671029T020000\nRRULE:FREQ=YEARLY;BYMONTH=10;BYDAY=-1SU;UNTIL=20061029T060000Z") +
            Block("DAYLIGHT", "-0500", "-0400",
                  "DTSTART:20070311T020000\nRRULE:FREQ=YEARLY;BYMONTH=3;BYDAY=SU;BYMONTHDAY=8,9,10,11,12,13,"
                  "14") +
            Block("STANDARD", "-0400", "-0500",
                  "DTSTART:20071104T020000\nRRULE:FREQ=YEARLY;BYMONTH=11;BYDAY=1SU"));
    // The series begin in the years 1601 and 1, the latter before the first year of Boost's dates,
    // so these starts need care of their own. Summer time spans the turn of the year: 9:00 in
    // January is 22:00 UTC on the day before.
    const std::string sydney = // as other programs write it
        Zone("Z", Block("STANDARD", "+1100", "+1000",
                        "DTSTART:16010101T030000\nRRULE:FREQ=YEARLY;INTERVAL=1;BYDAY=1SU;BYMONTH=4") +
                      Block("DAYLIGHT", "+1000", "+1100",
                            "DTSTART:00010101T020000\nRRULE:FREQ=YEARLY;INTERVAL=1;BYDAY=1SU;BYMONTH=10"));
    // The changes come from DTSTART and RDATE alone, without a rule. The one of 27 October 2024
    // puts December back to +01:00.
    const std::string listed =
        Zone("Z", Block("DAYLIGHT", "+0100", "+0200",
                        "DTSTART:20230326T020000\nRDATE:20240331T020000,20250330T020000") +
                      Block("STANDARD", "+0200", "+0100", "DTSTART:20231029T030000\nRDATE:20241027T030000"));
    const struct {
        // A reference to one of the strings above, which have to outlive the table.
        const std::string& zone;
        const char* local;
        const char* utc;
    } cases[] = {
        {berlin, "20240105T090000", "20240105T080000"},  {berlin, "20240705T090000", "20240705T070000"},
        {berlin, "20240331T015959", "20240331T005959"},  {berlin, "20240331T023000", "20240331T013000"},
        {berlin, "20240331T030000", "20240331T010000"},  {berlin, "20241027T023000", "20241027T003000"},
        {berlin, "20241027T030000", "20241027T020000"},  {berlin, "19700705T090000", "19700705T080000"},
        {newYork, "20060320T090000", "20060320T140000"}, {newYork, "20060405T090000", "20060405T130000"},
        {newYork, "20070320T090000", "20070320T130000"}, {newYork, "20240310T015959", "20240310T065959"},
        {newYork, "20240310T030000", "20240310T070000"}, {newYork, "20241103T120000", "20241103T170000"},
        {sydney, "20240105T090000", "20240104T220000"},  {sydney, "20240705T090000", "20240704T230000"},
        {listed, "20240705T090000", "20240705T070000"},  {listed, "20241225T090000", "20241225T080000"},
    };
    for (const auto& example : cases)
        EXPECT_EQ(Utc(example.zone, std::string(";TZID=Z:") + example.local), example.utc)
            << example.local << example.zone;
}

// As some programs write them, whose series go on for years.
TEST(TimeZoneTest, AKnownZoneGoesOnBehindTheChangesThatAreListed) {
    const std::string changes = Block("STANDARD", "+0200", "+0100", "DTSTART:20261025T030000") +
                                Block("DAYLIGHT", "+0100", "+0200", "DTSTART:20270328T020000");
    // The last listed change is to summer time. For a zone known by name its own rules go on from
    // there, so November 2027 is at +01:00, also with an empty list. "Office" is known to nobody,
    // and its last offset of +02:00 stays.
    for (const std::string& listed : {changes, std::string()})
        EXPECT_EQ(Utc(Zone("Europe/Berlin", listed), ";TZID=Europe/Berlin:20271104T100000"),
                  "20271104T090000");
    EXPECT_EQ(Utc(Zone("Office", changes), ";TZID=Office:20271104T100000"), "20271104T080000");
}

// Both have changed their summer time since the library was made that knows the zones' names.
TEST(TimeZoneTest, ANamedZoneHasTheSummerTimeOfThisYear) {
    // 09:00 at +03:00, with summer time, is 06:00 UTC; in the next case 09:00 at -06:00, without
    // it, is 15:00.
    EXPECT_EQ(Utc("", ";TZID=Africa/Cairo:20260705T090000"), "20260705T060000");
    EXPECT_EQ(Utc("", ";TZID=\"Central Standard Time (Mexico)\":20260705T090000"), "20260705T150000");
}
