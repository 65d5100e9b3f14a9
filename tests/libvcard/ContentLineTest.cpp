/*
 * Tests a single content line on its own: splitting it into group, name, parameters and value,
 * writing it back, and validating it. Parsing is lenient and keeps even malformed text. validate
 * is the separate step that judges it against the rules of its property. Setters are stricter than
 * the parser, since setPropertyValue rejects a bad value at once.
 */
#include "libvcard/libVCard/VCard4.h"

#include <gmock/gmock.h>

#include <map>

using lvc4::VCard4;
using Line = VCard4::ContentLine;
using VCard4Property = VCard4::PropertyType;
using VCard4Parameter = VCard4::ParameterType;

TEST(ContentLineTest, ReadsGroupNameParametersAndValue) {
    // The names X-A and x-a are two parameters, as custom names are compared with regard to case.
    // The empty parameter before the colon is dropped.
    const Line line("item1.EMAIL;X-A=2;TYPE=work;PREF=1;x-a=x;:jane@example.com\r\n");
    EXPECT_TRUE(line.validate());
    EXPECT_EQ(line.groupName(), "item1");
    EXPECT_EQ(line.property(), VCard4Property::EMAIL);
    EXPECT_EQ(line.propertyName(), "EMAIL");
    EXPECT_EQ(line.propertyValue(), "jane@example.com");
    EXPECT_EQ(line.valueForParameter(VCard4Parameter::TYPE), "work");
    EXPECT_FALSE(line.hasParameter(VCard4Parameter::LANGUAGE));
    EXPECT_EQ(line.valueForCustomParameter("x-a"), "x");
    EXPECT_FALSE(line.hasCustomParameter("TYPE"));
    // Known parameters come first when written, then the custom ones, whatever order they were
    // read in.
    EXPECT_EQ(line.toString(), "item1.EMAIL;PREF=1;TYPE=work;X-A=2;x-a=x:jane@example.com");
}

// What a line is written back as.
TEST(ContentLineTest, WritesWhatItRead) {
    // The value starts at the first colon outside a quoted parameter value. Quotes count only when
    // they open that value: in P=5" wide the quote is plain text, so the next colon ends the
    // parameters. A backslash before a colon is dropped, but an escaped backslash stays a pair.
    // CRLF, LF, CR and a backslash before a line feed each turn into one "\n".
    const std::map<std::string, std::string> lines = {
        {"FN:Jane Doe", "FN;:Jane Doe"},
        {"email;type=home:a@example.com", "EMAIL;TYPE=home:a@example.com"},
        {"TEL;VALUE=uri:tel:+1-555-0100;ext=2", "TEL;VALUE=uri:tel:+1-555-0100;ext=2"},
        {"TEL;HOME;TYPE=voice;TYPE=cell:1", "TEL;HOME;TYPE=voice;TYPE=cell:1"},
        {"X;P=\"a:b;c=d\":v", "X;P=\"a:b;c=d\":v"},
        {"X;P=5\" wide:v:w", "X;P=5\" wide:v:w"},
        {"NOTE:call\\: 10\\:30 \"x", "NOTE;:call: 10:30 \"x"},
        {"NOTE:C:\\\\:x", "NOTE;:C:\\\\:x"},
        {"NOTE:a\r\nX:b\nc\rd\\\ne", "NOTE;:a\\nX:b\\nc\\nd\\ne"},
        {"ADR:;;Main St;;;;", "ADR;:;;Main St;;;;"},
    };
    for (const auto& [text, written] : lines) {
        EXPECT_EQ(Line(text).toString(), written);
        // What was written must read back to the same text, or a card would change with each save.
        EXPECT_EQ(Line(written).toString(), written);
    }
}

TEST(ContentLineTest, ChecksValuesAndParameters) {
    // Holds the edges of what is allowed: PREF from 0 to 100, five fields in N, and a date without
    // hyphens.
    for (const char* text :
         {"GENDER:M", "GENDER:M;", "N:a;b;c;d;e", "BDAY:19850412", "BDAY;VALUE=text:circa 1800", "LANG:fr",
          "TZ;VALUE=UTC-OFFSET:+0100", "TZ:Raleigh", "REV:19951031T222710Z", "CLIENTPIDMAP:1;urn:uuid:x",
          "NOTE;PREF=0:x", "NOTE;PREF=100:x", "NOTE;PID=1.1,2:x", "ADR;GEO=\"geo:1,2\":x", "X-A;X-B=1:x",
          "FN;LANGUAGE=en:x"})
        EXPECT_TRUE(Line(text).validate()) << text;
    // Several lie one step beyond those edges, such as PREF=101 or a sixth field in N. Others lack
    // a part: the name, the value or the second field of CLIENTPIDMAP. A GEO parameter needs its
    // quotes.
    for (const char* text : {"",
                             ":x",
                             ".:x",
                             "a.:x",
                             "FN",
                             "FN:",
                             "FN:\r\n",
                             "GENDER:Male",
                             "N:a;b;c;d;e;f",
                             "BDAY:1990-02-28",
                             "LANG:1",
                             "TZ;VALUE=UTC-OFFSET:+2500",
                             "REV:x",
                             "CLIENTPIDMAP:a;b",
                             "CLIENTPIDMAP:1",
                             "NOTE;PREF=101:x",
                             "NOTE;PREF=a:x",
                             "NOTE;PID=a:x",
                             "ADR;GEO=geo:x",
                             "a b.NOTE:x",
                             "FN;LANGUAGE=1:x"})
        EXPECT_FALSE(Line(text).validate()) << text;
}

TEST(ContentLineTest, KeepsTheOldValueWhenTheNewOneIsRefused) {
    Line line(VCard4Property::GENDER, "M", "", false);
    EXPECT_FALSE(line.setPropertyValue("Male"));
    EXPECT_EQ(line.propertyValue(), "M");
    EXPECT_TRUE(line.setPropertyValue("F"));
    line.addParameter(VCard4Parameter::TYPE, "a");
    // Adding a parameter that is already there replaces its value, so only TYPE=b and X-A=2 are
    // written below.
    line.addParameter(VCard4Parameter::TYPE, "b");
    line.addCustomParameter("X-A", "1", true);
    line.addCustomParameter("X-A", "2", true);
    line.setGroupName("g");
    EXPECT_EQ(line.toString(), "g.GENDER;TYPE=b;X-A=2:F");
    line.addCustomParameter("X-B", "1", false);
    EXPECT_FALSE(line.validate());
}
