#include "VCalendarLib/CalNode.h"

#include "DllUIWrapper/helper/format/ContentLineText.h"
#include "VCalendarLib/VCalendarParser.h"
#include "tests/data/cards/Peer.h"

#include <gmock/gmock.h>

#include <random>

using Varnu::ContentLineText;
using Varnu::PluginNS::CCalNode;
using Fields = std::map<std::string, std::string>;

namespace {

// An invitation with somebody's texts in it.
std::string Invitation(const Fields& fields) {
    CCalNode event("VEVENT");
    for (const char* name : {"UID", "SUMMARY", "LOCATION", "DESCRIPTION", "DTSTART"})
        event.AddProperty(name, fields.at(name));
    event.AddProperty("ATTENDEE;CN=" + ContentLineText::QuoteParameter(fields.at("CN")) + ";RSVP=TRUE",
                      fields.at("ATTENDEE"));
    CCalNode calendar("VCALENDAR");
    calendar.AddProperty("VERSION", "2.0");
    calendar.AddProperty("PRODID", "-//Example//Test");
    calendar.AddChild(event);
    return calendar.GetContent();
}

} // namespace

TEST(CalNodeTest, WritesLinesInTheOrderOfTheCalls) {
    CCalNode alarm("VALARM");
    alarm.AddProperty("TRIGGER", "-PT15M");
    CCalNode event("VEVENT");
    EXPECT_EQ(event.GetContent(), "BEGIN:VEVENT\r\nEND:VEVENT");
    event.AddProperty("SUMMARY", "Lunch; talk, plans\nC:\\");
    event.AddChild(alarm);
    alarm.AddProperty("ACTION", "DISPLAY"); // too late for the event
    event.AddProperty("ORGANIZER;CN=x", "a;b,c\\d");
    event.AddProperty("DESCRIPTION", std::string(500, 'a'));
    EXPECT_THAT(event.GetRawInfo(),
                testing::ElementsAre("BEGIN:VEVENT", "SUMMARY:Lunch\\; talk\\, plans\\nC:\\\\",
                                     "BEGIN:VALARM", "TRIGGER:-PT15M", "END:VALARM",
                                     "ORGANIZER;CN=x:a;b,c\\d", "DESCRIPTION:" + std::string(500, 'a'),
                                     "END:VEVENT"));
}

TEST(CalNodeTest, NoTextAddsALineOfItsOwn) {
    CCalNode node("VEVENT");
    node.AddProperty("ATTENDEE;CN=a\r\nX:1", "mailto:b\r\nX:2\nX:3");
    EXPECT_EQ(node.GetRawInfo()[1], "ATTENDEE;CN=aX:1:mailto:bX:2X:3");
}

TEST(CalNodeTest, OtherProgramsReadTheSame) {
    const Fields fields = {{"UID", "1;2,3@example.com"},
                           {"SUMMARY", "Lunch: \"talk\"; plans, C:\\dir"},
                           {"LOCATION", "Caf\xC3\xA9, 2nd floor;\\"},
                           {"DESCRIPTION", "first\nBEGIN:VALARM\n\nlast, " + std::string(300, 'a')},
                           {"DTSTART", "20240105T090000Z"},
                           {"CN", "Doe, Jane: Sales; \\X"},
                           {"ATTENDEE", "mailto:jane@example.com"}};
    Fields expected = fields;
    expected["DTSTART"] = "20240105T090000+0000";
    EXPECT_EQ(ReadWithPeer("icalendar", Invitation(fields)), expected);
    EXPECT_EQ(ReadWithPeer("vobject", Invitation(fields)), expected);
}

TEST(CalNodeTest, EveryTextReadsBack) {
    std::minstd_rand random;
    const auto text = [&random](const std::string& characters) {
        std::string text = "x"; // the reader skips blanks at the beginning
        for (auto length = random() % 10; length > 0; --length)
            text += characters[random() % characters.size()];
        return text;
    };
    const std::string characters = "\\;,:= nN\"\n";
    for (int i = 0; i < 2000; ++i) {
        const Fields fields = {{"UID", text(characters)},
                               {"SUMMARY", text(characters)},
                               {"LOCATION", text(characters)},
                               {"DESCRIPTION", text(characters)},
                               {"DTSTART", "20240105T090000Z"},
                               {"CN", text("\\;,:= nN")}, // a parameter holds neither quotes nor lines
                               {"ATTENDEE", "mailto:a@example.com"}};
        const auto event = Varnu::ICNS::ParseICal(Invitation(fields))->GetEventList().at(0);
        EXPECT_EQ(event->GetUID(), fields.at("UID"));
        EXPECT_EQ(event->GetTopic(), fields.at("SUMMARY"));
        EXPECT_EQ(event->GetAddress(), fields.at("LOCATION"));
        EXPECT_EQ(event->GetDescription(), fields.at("DESCRIPTION"));
        EXPECT_EQ(event->GetAttendeeList().at(0)->GetDisplayName(), fields.at("CN"));
        EXPECT_EQ(event->GetAttendeeList().at(0)->GetEMail(), "a@example.com");
    }
}
