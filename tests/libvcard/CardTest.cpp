/*
 * Reads whole vCards and compares what is written back, byte for byte. Most tests follow one path:
 * Card wraps property lines in a header and footer, loadFromString parses them and toString
 * returns the normalized text. Rewrite does this twice, so that normalizing proves stable. The
 * others query, remove, count or merge lines of a card held in memory.
 */
#include "libvcard/libVCard/VCard4.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <fstream>

using lvc4::VCard4;
using VCard4Property = VCard4::PropertyType;

namespace {

// There is no line break after END:VCARD, because toString writes none. The lines passed in must
// bring their own.
std::string Card(const std::string& lines) {
    return "BEGIN:VCARD\r\nVERSION:4.0\r\n" + lines + "END:VCARD";
}

// What is written after a text was read. Reading that once more changes nothing.
std::string Rewrite(const std::string& text) {
    VCard4 card;
    card.loadFromString(text);
    const std::string written = card.toString();
    // The same card is loaded again, which also shows that loading replaces the old lines instead
    // of adding to them.
    card.loadFromString(written);
    EXPECT_EQ(card.toString(), written);
    return written;
}

// Collects the values in the order of the card's lines.
std::vector<std::string> Values(const VCard4& card, VCard4Property type) {
    std::vector<std::string> values;
    for (const auto& line : card.contentLinesForProperty(type))
        values.push_back(line.propertyValue());
    return values;
}

} // namespace

TEST(CardTest, ReadsAndWritesAWholeCard) {
    // Already in the form toString writes, where a property without parameters gets ";:", so the
    // card must come back identical.
    const std::string lines = "FN;:Jane Doe\r\n"
                              "N;:Doe;Jane;;;ing. jr,M.Sc.\r\n"
                              "BDAY;:--0203\r\n"
                              "ANNIVERSARY;:20090808T1430-0500\r\n"
                              "GENDER;:F\r\n"
                              "LANG;PREF=1:fr\r\n"
                              "ORG;TYPE=work:Example\r\n"
                              "ADR;TYPE=work:;Suite 2;75 Main St;Quebec;QC;G1V 2M2;Canada\r\n"
                              "TEL;VALUE=uri;PREF=1;TYPE=\"work,voice\":tel:+1-418-555-0100;ext=102\r\n"
                              "EMAIL;TYPE=work:jane.doe@example.com\r\n"
                              "GEO;TYPE=work:geo:46.772673,-71.282945\r\n"
                              "KEY;VALUE=uri;TYPE=work:http://www.example.com/jane.doe/jane.asc\r\n"
                              "TZ;:-0500\r\n"
                              "URL;TYPE=home:http://example.org\r\n";
    EXPECT_EQ(Rewrite(Card(lines)), Card(lines));
    VCard4 card;
    EXPECT_TRUE(card.loadFromString(Card(lines)));
    EXPECT_TRUE(card.validate());
    EXPECT_THAT(Values(card, VCard4Property::TEL), testing::ElementsAre("tel:+1-418-555-0100;ext=102"));

    const auto bytes = card.binaryRepresentation();
    const std::string text(bytes.begin(), bytes.end());
    // The binary form differs from toString: "FN:" without the empty parameter part, and a line
    // break after END:VCARD.
    EXPECT_THAT(text, testing::StartsWith("BEGIN:VCARD\r\nVERSION:4.0\r\nFN:Jane Doe\r\n"));
    EXPECT_THAT(text, testing::HasSubstr("\r\nLANG;PREF=1:fr\r\n"));
    EXPECT_THAT(text, testing::EndsWith("\r\nEND:VCARD\r\n"));
}

TEST(CardTest, KeepsWhateverACardHolds) {
    // Unfolding drops the line break and one blank, so PHOTO keeps the second of its two spaces.
    // Values that fail their property's check, such as GENDER:Male, are written back without ";:".
    // Quoted-printable is decoded and its parameter dropped: "=3D=4" becomes "==4", as "=4" is no
    // complete code and stays. Text in a named charset becomes UTF-8, while the unknown charset
    // NONE leaves its line alone. Without a charset, bytes that aren't UTF-8 are still converted,
    // as in the last FN cases. Line breaks inside a value become "\n".
    const struct {
        const char* text;
        const char* written;
    } cases[] = {
        {"NOTE:This is a long descrip\r\n tion that exists o\r\n\tn a long line.\r\n",
         "NOTE;:This is a long description that exists on a long line.\r\n"},
        {"PHOTO;BASE64;JPEG:\r\n  QUJD\r\n", "PHOTO;BASE64;JPEG: QUJD\r\n"},
        {"GENDER:Male\r\nLANG:es-419\r\nFN:x\r\n", "GENDER:Male\r\nLANG:es-419\r\nFN;:x\r\n"},
        {"BDAY;VALUE=date:1990-02-28\r\n", "BDAY;VALUE=text:1990-02-28\r\n"},
        {"NOTE;:5\" pipe\r\nTEL:1\r\n", "NOTE;:5\" pipe\r\nTEL;:1\r\n"},
        {"no property\r\nLANG:1\r\r\nFN:x\r\n", "LANG:1\r\nFN;:x\r\n"},
        // line breaks in values as they are
        {"NOTE;:a \"b\r\n\r\nc\" d\ne\\\r\nf\r\n\r\nTEL;:1\r\n",
         "NOTE;:a \"b\\n\\nc\" d\\ne\\nf\r\nTEL;:1\r\n"},
        // version 2.1
        {"N;CHARSET=UTF-8;ENCODING=QUOTED-PRINTABLE:=C3=96z;=C3=\r\n=A4=0D=0A=3D=4;;;\r\n",
         "N;:\xC3\x96z;\xC3\xA4\\n==4;;;\r\n"},
        {"NOTE;QUOTED-PRINTABLE;X-A=1:a=20b\r\n", "NOTE;X-A=1:a b\r\n"},
        {"NOTE;CHARSET=GBK;ENCODING=QUOTED-PRINTABLE:=C4=E3\r\n", "NOTE;:你\r\n"},
        {"NOTE;CHARSET=NONE;ENCODING=QUOTED-PRINTABLE:=C4=E3\r\n",
         "NOTE;CHARSET=NONE;ENCODING=QUOTED-PRINTABLE:=C4=E3\r\n"},
        {"FN;CHARSET=Windows-1252;ENCODING=QUOTED-PRINTABLE:J=F6rg\r\n", "FN;:Jörg\r\n"},
        {"FN;CHARSET=Windows-1252:J\xF6rg \x80\r\n", "FN;:Jörg €\r\n"},
        {"FN;CHARSET=GB2312:\xC4\xE3\r\n", "FN;:你\r\n"},
        {"FN:J\xF6rg\r\n", "FN;:Jörg\r\n"},
        {"FN:\xD5\xC5\xC8\xFD\r\n", "FN;:张三\r\n"},
        {"ADR;ENCODING=QUOTED-PRINTABLE:;;Main=\r\n 12;To=\r\nwn;;1;\r\nFN:A\r\n",
         "ADR;:;;Main 12;Town;;1;\r\nFN;:A\r\n"},
        {"PHOTO;ENCODING=b:QUJD\n REVG\n R0g=\r\nFN:A\r\n", "PHOTO;ENCODING=b:QUJDREVGR0g=\r\nFN;:A\r\n"},
    };
    for (const auto& example : cases)
        EXPECT_EQ(Rewrite(Card(example.text)), Card(example.written));
    // Bare line feeds and a leading empty line are accepted, and version 3.0 is written as 4.0.
    // The blank after the break belongs to the folding, hence "JaneDoe".
    EXPECT_EQ(Rewrite("\nBEGIN:VCARD\nVERSION:3.0\nFN:Jane\n Doe\nEND:VCARD\n"), Card("FN;:JaneDoe\r\n"));
    // Known names are matched without regard to case and written in capitals, while the custom
    // parameter x-a keeps its spelling.
    EXPECT_EQ(Rewrite("begin:vcard\nversion:2.1\nfn;encoding=quoted-printable:J=C3=B6rg\n"
                      "item1.tel;type=cell;type=pref;x-a=b:1\nEnd:vCard \n"),
              Card("FN;:Jörg\r\nitem1.TEL;TYPE=cell;TYPE=pref;x-a=b:1\r\n"));
}

TEST(CardTest, TellsWhenThereIsNothingToRead) {
    VCard4 card;
    ASSERT_TRUE(card.addContentLine(VCard4::ContentLine("FN:x")));
    EXPECT_FALSE(card.loadFromFile("missing.vcf"));
    EXPECT_FALSE(card.loadFromFile("."));
    // A file that can't be read leaves the card as it was, unlike the next call: a text without
    // property lines also returns false, but empties the card.
    EXPECT_EQ(Values(card, VCard4Property::FN).size(), 1);
    EXPECT_FALSE(card.loadFromString(Card("")));
    EXPECT_EQ(card.toString(), Card(""));

    // Has no VERSION line, which loading doesn't insist on.
    std::ofstream("card.vcf") << "BEGIN:VCARD\nFN:y\nEND:VCARD\n";
    EXPECT_TRUE(card.loadFromFile("card.vcf"));
    EXPECT_THAT(Values(card, VCard4Property::FN), testing::ElementsAre("y"));
}

TEST(CardTest, FindsAndRemovesLinesByProperty) {
    VCard4 card;
    card.loadFromString(Card("FN:a\r\nTEL:1\r\nGENDER:Male\r\nx-tel:2\r\ntel:3\r\n"));
    EXPECT_THAT(Values(card, VCard4Property::TEL), testing::ElementsAre("1", "3"));
    // The value is refused for GENDER, so the line isn't found under that type, though the removal
    // below still takes it away.
    EXPECT_THAT(Values(card, VCard4Property::GENDER), testing::IsEmpty());
    EXPECT_EQ(card.contentLinesForProperty("x-tel").size(), 1);
    EXPECT_FALSE(card.addContentLine(VCard4::ContentLine("FN:")));
    // For a known type the name argument plays no part: the TEL lines go and FN stays. Only with
    // CUSTOM, further down, does the name choose the lines.
    card.removeContentLinesWithProperty(VCard4Property::TEL, "FN");
    card.removeContentLinesWithProperty(VCard4Property::GENDER, "");
    EXPECT_EQ(card.toString(), Card("FN;:a\r\nx-tel;:2\r\n"));
    card.removeContentLinesWithProperty(VCard4Property::CUSTOM, "FN");
    EXPECT_EQ(card.toString(), Card("x-tel;:2\r\n"));
    card.removeAllContentLines();
    EXPECT_EQ(card.toString(), Card(""));
}

TEST(CardTest, CountsWhatACardMayHaveOnce) {
    // Loading accepts these cards. Only validate looks at how often a property occurs.
    const auto isValid = [](const std::string& lines) {
        VCard4 card;
        card.loadFromString(Card(lines));
        return card.validate();
    };
    // FN may be repeated but not left out, as the next line shows, whereas a second UID makes the
    // card invalid.
    EXPECT_TRUE(isValid("FN:a\r\nFN:b\r\nN:a\r\nTEL:1\r\nTEL:2\r\n"));
    EXPECT_FALSE(isValid("N:a\r\n"));
    EXPECT_FALSE(isValid("FN:a\r\nUID:1\r\nUID:2\r\n"));
    EXPECT_FALSE(isValid("FN:a\r\nVERSION:5.0\r\n"));
}

TEST(CardTest, TakesOverAnotherCardsLines) {
    VCard4 card;
    VCard4 other;
    card.loadFromString(Card("FN:a\r\nEMAIL:a@example.com\r\n"));
    other.loadFromString(Card("FN:b\r\nFN:c\r\nEMAIL:b@example.com\r\n"));
    card.synchronizeWith(other);
    // The other card's FN lines replace the one before them, so "a" gives way to "b" and that to
    // "c". EMAIL may occur more than once, so both addresses stay.
    EXPECT_EQ(card.toString(), Card("EMAIL;:a@example.com\r\nFN;:c\r\nEMAIL;:b@example.com\r\n"));
}
