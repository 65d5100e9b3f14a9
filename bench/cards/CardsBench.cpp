/*
 * Measures how fast calendar and contact texts are parsed. Each benchmark builds its text before
 * the timed loop, parses it in the loop and reports the bytes read, so that runs of different size
 * can be compared. One grows the number of events in a single calendar, one reads a short card
 * over and over, and one reads a single card with a very long property. The first two also check
 * the result and report an error if something wasn't read.
 */
#include "VCalendarLib/VCalendarParser.h"
#include "libvcard/libVCard/VCard4.h"

#include <benchmark/benchmark.h>

#include <string>

// Reading as many meetings or contacts as the argument says. "bytes_per_second" stays the same when the time
// grows with the text's length alone.
namespace {

// The number goes into UID and SUMMARY, so no two events are alike. The rest brings in what a
// parser has to work for: quoted parameters, escaped commas, a repetition, an alarm and a folded
// line. Unfolding removes the line break and one space, so "wher" and "e" join to "where".
std::string Event(int i) {
    const std::string number = std::to_string(i);
    return "BEGIN:VEVENT\r\nUID:" + number +
           "@example.com\r\n"
           "DTSTAMP:20240101T080000Z\r\n"
           "DTSTART;TZID=\"W. Europe Standard Time\":20240705T090000\r\n"
           "DTEND;TZID=\"W. Europe Standard Time\":20240705T100000\r\n"
           "SUMMARY:Review of part " +
           number +
           "\r\n"
           "DESCRIPTION:Please read the notes\\, then come to the meeting.\\nThey lie wher\r\n e they always "
           "do.\r\n"
           "ORGANIZER;CN=\"Doe, Jane\":mailto:jane@example.com\r\n"
           "ATTENDEE;CN=\"Roe, "
           "Rick\";ROLE=REQ-PARTICIPANT;PARTSTAT=NEEDS-ACTION;RSVP=TRUE:mailto:rick@example.com\r\n"
           "RRULE:FREQ=WEEKLY;BYDAY=FR;COUNT=10\r\n"
           "BEGIN:VALARM\r\nACTION:DISPLAY\r\nTRIGGER:-PT15M\r\nEND:VALARM\r\nEND:VEVENT\r\n";
}

// The time zone is written once, ahead of the events, which refer to it by its TZID.
void ReadEvents(benchmark::State& state) {
    std::string text =
        "BEGIN:VCALENDAR\r\nVERSION:2.0\r\nMETHOD:REQUEST\r\n"
        "BEGIN:VTIMEZONE\r\nTZID:W. Europe Standard Time\r\n"
        "BEGIN:STANDARD\r\nDTSTART:16010101T030000\r\nTZOFFSETFROM:+0200\r\nTZOFFSETTO:+0100\r\n"
        "RRULE:FREQ=YEARLY;BYDAY=-1SU;BYMONTH=10\r\nEND:STANDARD\r\n"
        "BEGIN:DAYLIGHT\r\nDTSTART:16010101T020000\r\nTZOFFSETFROM:+0100\r\nTZOFFSETTO:+0200\r\n"
        "RRULE:FREQ=YEARLY;BYDAY=-1SU;BYMONTH=3\r\nEND:DAYLIGHT\r\nEND:VTIMEZONE\r\n";
    for (int i = 0; i < state.range(0); ++i)
        text += Event(i);
    text += "END:VCALENDAR\r\n";
    // Comparing the count keeps a parser that drops events from looking fast. Each result is
    // thrown away at once, so freeing it is part of the time.
    for (auto _ : state)
        if (Varnu::ICNS::ParseICal(text)->GetEventList().size() != static_cast<std::size_t>(state.range(0)))
            state.SkipWithError("an event is missing");
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(text.size()));
}

void ReadCards(benchmark::State& state) {
    const std::string text =
        "BEGIN:VCARD\r\nVERSION:3.0\r\nFN:Jane Doe\r\nN:Doe;Jane;;;\r\n"
        "EMAIL;TYPE=INTERNET;TYPE=WORK:jane@example.com\r\nTEL;TYPE=CELL:+1 418 555 0100\r\n"
        "ADR;TYPE=HOME:;;75 Main St;Quebec;QC;G1V 2M2;Canada\r\nORG:Example;Sales\r\n"
        "BDAY:1990-02-28\r\nNOTE:Met at the fair\\, likes to talk about boats.\\nCall aft\r\n er ten.\r\n"
        "item1.URL:http://example.com/jane\r\nitem1.X-ABLabel:Home page\r\nEND:VCARD\r\n";
    for (auto _ : state)
        for (int i = 0; i < state.range(0); ++i) {
            // A new object for each reading, so nothing of the card before is left in it.
            lvc4::VCard4 card;
            if (!card.loadFromString(text) || !card.validate())
                state.SkipWithError("a card is unreadable");
        }
    // The text is read `range(0)` times in each iteration, hence the third factor.
    state.SetBytesProcessed(state.iterations() * state.range(0) * static_cast<std::int64_t>(text.size()));
}

// One card as long as the argument says in megabytes.
void ReadLongCard(benchmark::State& state) {
    // The photo's property line is empty after the colon; its value follows entirely in
    // continuation lines, which the parser has to join into one line of megabytes.
    std::string text = "BEGIN:VCARD\r\nFN:Jane Doe\r\nPHOTO;ENCODING=b;TYPE=JPEG:\r\n";
    // The shift binds tighter than the comparison, so an argument of 32 means 33,554,432 bytes.
    // Each line adds 77 bytes: a space, 74 letters and the line break, so the limit is passed by
    // less than one line.
    while (text.size() < static_cast<std::size_t>(state.range(0)) << 20)
        text += " " + std::string(74, 'A') + "\r\n";
    text += "END:VCARD\r\n";
    for (auto _ : state) {
        lvc4::VCard4 card;
        card.loadFromString(text);
        // Keeps the compiler from dropping the work, as nothing else looks at the card.
        benchmark::DoNotOptimize(card);
    }
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(text.size()));
}

// Runs with 100, 1,000, 10,000 and 100,000 events.
BENCHMARK(ReadEvents)->RangeMultiplier(10)->Range(100, 100000)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadCards)->Arg(10000)->Unit(benchmark::kMillisecond);
// Two lengths far apart: joining lines by copying the whole value each time would show as a much
// lower rate at 32.
BENCHMARK(ReadLongCard)->Arg(1)->Arg(32)->Unit(benchmark::kMillisecond);

} // namespace
