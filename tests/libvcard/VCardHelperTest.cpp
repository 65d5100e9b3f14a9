/*
 * Tests the helper that lets a program read and edit card values as plain text, without knowing
 * about escaping. Values are set through the helper, and the card's text or a second read shows
 * the effect. The central promise is that reading undoes writing, which is tried with fixed
 * examples, with random text and with another vCard reader. Editing must also leave alone whatever
 * the user didn't change.
 */
#include "libvcard/VCardHelper.h"

#include "tests/data/cards/Peer.h"

#include <gmock/gmock.h>

#include <random>

using lvc4::VCard4;
using testing::ElementsAre;
using Property = VCard4::PropertyType;

namespace {

class VCardHelperTest : public testing::Test {
protected:
    // VERSION is left out here, yet toString writes it, so Lines always has the same header to cut
    // off.
    void Load(const std::string& lines) { m_card.loadFromString("BEGIN:VCARD\r\n" + lines + "END:VCARD"); }
    // Cuts by length: 26 bytes of header in front and the 9 of END:VCARD behind, which leaves just
    // the property lines.
    std::string Lines() const {
        const std::string text = m_card.toString();
        const std::size_t begin = std::string("BEGIN:VCARD\r\nVERSION:4.0\r\n").size();
        return text.substr(begin, text.size() - begin - std::string("END:VCARD").size());
    }

    VCard4 m_card;
};

} // namespace

TEST_F(VCardHelperTest, ReadsValuesAsAPersonDoes) {
    Load("NOTE:a\\, b\\nC:\\\\new\r\nN:Doe\\; Roe;Jane;Q.,R.;;\r\nTEL:1\r\nTEL:2\r\n");
    EXPECT_EQ(CVCardHelper::GetPropertyValue(m_card, Property::NOTE), "a, b\nC:\\new");
    // N consists of fields, so as a whole it stays escaped. Otherwise the semicolon inside "Doe;
    // Roe" would look like a separator. GetPropertyFields splits first and unescapes afterwards.
    EXPECT_EQ(CVCardHelper::GetPropertyValue(m_card, Property::N), "Doe\\; Roe;Jane;Q.,R.;;");
    EXPECT_THAT(CVCardHelper::GetPropertyFields(m_card, Property::N),
                ElementsAre("Doe; Roe", "Jane", "Q.,R.", "", ""));
    EXPECT_THAT(CVCardHelper::GetPropertyValues(m_card, Property::TEL), ElementsAre("1", "2"));
    EXPECT_EQ(CVCardHelper::GetPropertyValue(m_card, Property::FN), "");
    VCard4::ContentLine line("FN:x");
    EXPECT_FALSE(CVCardHelper::GetPropertyLine(m_card, Property::FN, line));
    // On a miss the caller's line keeps its old content.
    EXPECT_EQ(line.propertyValue(), "x");
    EXPECT_TRUE(CVCardHelper::GetPropertyLine(m_card, Property::TEL, line));
    EXPECT_EQ(line.propertyValue(), "1");
}

TEST_F(VCardHelperTest, ChangesTheFirstLineOnly) {
    Load("g.NOTE;LANGUAGE=en:a\r\nNOTE:b\r\nFN:x\r\n");
    EXPECT_TRUE(CVCardHelper::SetPropertyValue(m_card, Property::NOTE, "c", ""));
    // The NOTE lines move behind FN, but their order among themselves stays. The changed line
    // keeps its group and its LANGUAGE parameter.
    EXPECT_EQ(Lines(), "FN;:x\r\ng.NOTE;LANGUAGE=en:c\r\nNOTE;:b\r\n");
    // An empty value removes the first line, and the result is false because nothing was set. The
    // second NOTE is untouched.
    EXPECT_FALSE(CVCardHelper::SetPropertyValue(m_card, Property::NOTE, "", ""));
    EXPECT_EQ(Lines(), "FN;:x\r\nNOTE;:b\r\n");
}

TEST_F(VCardHelperTest, LeavesTheCardAloneWhenTheValueIsRefused) {
    Load("GENDER:M\r\n");
    EXPECT_FALSE(CVCardHelper::SetPropertyValue(m_card, Property::GENDER, "Male", ""));
    // A birthday must be a date unless the last argument declares it as text, which the card then
    // records as VALUE=text.
    EXPECT_FALSE(CVCardHelper::SetPropertyValue(m_card, Property::BDAY, "in spring", ""));
    EXPECT_EQ(Lines(), "GENDER;:M\r\n");
    EXPECT_TRUE(CVCardHelper::SetPropertyValue(m_card, Property::BDAY, "in spring", "text"));
    EXPECT_EQ(Lines(), "GENDER;:M\r\nBDAY;VALUE=text:in spring\r\n");
}

TEST_F(VCardHelperTest, SavingWithoutAChangeChangesNothing) {
    const std::string lines = "NICKNAME;:Jim,Jimmie\r\nADR;:P.O. Box 1;;Main St 5,Back door;a\\,b;;;\r\n";
    Load(lines);
    CVCardHelper::SetPropertyValue(m_card, Property::NICKNAME, "Jim,Jimmie", "");
    auto fields = CVCardHelper::GetPropertyFields(m_card, Property::ADR);
    // Both "Main St 5,Back door" and "a\,b" are read with a plain comma. An unchanged field must
    // therefore keep its old spelling, as escaping it afresh would alter the street.
    EXPECT_TRUE(CVCardHelper::SetPropertyFields(m_card, Property::ADR, fields));
    EXPECT_EQ(Lines(), lines);
    // Only this field differs, so only its comma gets escaped.
    fields[6] = "Trinidad, Tobago";
    EXPECT_TRUE(CVCardHelper::SetPropertyFields(m_card, Property::ADR, fields));
    EXPECT_EQ(Lines(),
              "NICKNAME;:Jim,Jimmie\r\nADR;:P.O. Box 1;;Main St 5,Back door;a\\,b;;;Trinidad\\, Tobago\r\n");
}

TEST_F(VCardHelperTest, EveryTextSurvivesSavingAndLoading) {
    // Without a seed the sequence is the same in each run, so a failure can be repeated.
    std::minstd_rand random;
    const auto text = [&random] {
        // Begins with a letter, since an empty note would remove the line and make
        // SetPropertyValue return false.
        std::string text = "x";
        for (auto length = random() % 10; length > 0; --length)
            text += "\\\n;,:\"nN =.\t"[random() % 12];
        return text;
    };
    for (int i = 0; i < 2000; ++i) {
        const std::string note = text();
        const std::vector<std::string> name = {text(), text(), "", text(), ""};
        Load("FN:x\r\n");
        ASSERT_TRUE(CVCardHelper::SetPropertyValue(m_card, Property::NOTE, note, ""));
        ASSERT_TRUE(CVCardHelper::SetPropertyFields(m_card, Property::N, name));
        // Goes through the written text, so the parser takes part and not only the helper.
        m_card.loadFromString(m_card.toString());
        EXPECT_EQ(CVCardHelper::GetPropertyValue(m_card, Property::NOTE), note);
        EXPECT_EQ(CVCardHelper::GetPropertyFields(m_card, Property::N), name);
    }
}

TEST_F(VCardHelperTest, AnotherProgramReadsTheSame) {
    // What the other reader should return, with the escaping gone. The values carry separators,
    // quotes and backslashes at the end, where a wrong escape would swallow the next separator.
    const std::map<std::string, std::string> fields = {
        {"FN", "Jane: \"X\" Doe"}, {"NOTE", "call 10:30;\nsee http://example.com/a,b\nC:\\new"},
        {"TITLE", "a\\"},          {"family", "Doe; Roe"},
        {"given", "Jane, J."},     {"street", "75; Main St, 2"},
        {"city", "C:\\"},          {"company", "A;B"},
        {"department", "C, D"},    {"BDAY", "1990-02-28"}};
    // The birthday is loaded and not set, as its hyphens don't pass the property's check. It must
    // still reach the other reader as it stands.
    Load("BDAY:1990-02-28\r\n");
    for (const auto& [type, name] :
         {std::pair(Property::FN, "FN"), {Property::NOTE, "NOTE"}, {Property::TITLE, "TITLE"}})
        CVCardHelper::SetPropertyValue(m_card, type, fields.at(name), "");
    CVCardHelper::SetPropertyFields(m_card, Property::N,
                                    {fields.at("family"), fields.at("given"), "", "", ""});
    // Street and city are the third and fourth of the seven address fields. The others stay empty
    // but keep their places.
    CVCardHelper::SetPropertyFields(m_card, Property::ADR,
                                    {"", "", fields.at("street"), fields.at("city"), "", "", ""});
    CVCardHelper::SetPropertyFields(m_card, Property::ORG, {fields.at("company"), fields.at("department")});
    EXPECT_EQ(ReadWithPeer("vobject", m_card.toString()), fields);
}
