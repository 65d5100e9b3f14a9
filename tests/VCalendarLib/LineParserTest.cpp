/*
 * Checks three steps of text handling against fixed examples: splitting one finished line into
 * name, parameters and value, taking a text in pieces and reporting its properties through
 * handlers, and cleaning an address value in place. The line cases share one parameterized test,
 * so a new case is one more entry in its list.
 */
#include "VCalendarLib/LineParser.h"
#include "VCalendarLib/CalStringUtils.h"

#include <gmock/gmock.h>

using Varnu::ICNS::CalStringUtils;
using Varnu::ICNS::CLineParser;

namespace {

struct Line {
    std::string text;
    std::string name;
    CLineParser::Parameters params;
    std::string value;
};

class LineParserTest : public testing::TestWithParam<Line> {};

} // namespace

TEST_P(LineParserTest, SplitsALine) {
    const auto [name, params, value] = CLineParser(GetParam().text).GetResult();
    EXPECT_EQ(name, GetParam().name);
    EXPECT_EQ(params, GetParam().params);
    EXPECT_EQ(value, GetParam().value);
}

// Blanks vanish from unquoted parameter values but stay within quotes, which are kept too. A
// backslash does not escape a closing quote. BASE64 skips blanks and needs no padding: QUJD gives
// ABC and QQ== gives A, hence ABCA. Without a colon, or with an empty parameter, name, parameters
// and value all come back empty.
INSTANTIATE_TEST_SUITE_P(
    Lines, LineParserTest,
    testing::Values(
        Line{"DTSTART;TZID=Europe/Berlin:20240102T100000",
             "DTSTART",
             {{"TZID", "Europe/Berlin"}},
             "20240102T100000"},
        Line{"X;A=New York;B=\"New York\":v", "X", {{"A", "NewYork"}, {"B", "\"New York\""}}, "v"},
        Line{"X;A=\"a:b;c\\\";B=1:v:w", "X", {{"A", "\"a:b;c\\\""}, {"B", "1"}}, "v:w"},
        Line{"X;A=5\" wide;B=1:v", "X", {{"A", "5\"wide"}, {"B", "1"}}, "v"}, // a quote without a second one
        Line{"X;A=a\\;b;B=a\\\\b:v", "X", {{"A", "a;b"}, {"B", "a\\b"}}, "v"},
        Line{"X;A=;B=:v", "X", {{"A", ""}, {"B", ""}}, "v"},
        Line{"X;FOO;B=1:v", "X", {}, "v"}, // a parameter without a value
        Line{"X;:v", "", {}, ""}, Line{"X;A=1", "", {}, ""}, Line{"no property", "", {}, ""},
        Line{"X:   Lunch  time ", "X", {}, "Lunch  time "},
        Line{"X;ENCODING=BASE64:QUJD QQ==", "X", {{"ENCODING", "BASE64"}}, "ABCA"},
        Line{"X;ENCODING=base64:QUI", "X", {{"ENCODING", "base64"}}, "AB"},
        Line{"X;ENCODING=BASE64:Q*==", "X", {{"ENCODING", "BASE64"}}, ""},
        Line{"X;ENCODING=QUOTED-PRINTABLE:=41=c3=A4b",
             "X",
             {{"ENCODING", "QUOTED-PRINTABLE"}},
             "A\xC3\xA4"
             "b"},
        Line{"X:" + std::string(5000, 'a'), "X", {}, std::string(5000, 'a')}));

TEST(CardParserTest, TakesATextInPiecesAndJoinsFoldedLines) {
    std::string seen;
    const CARD_Parser parser = CARD_ParserCreate();
    CARD_SetUserData(parser, &seen);
    CARD_SetPropHandler(parser, [](void* text, const char* name, const char**) {
        *static_cast<std::string*>(text) += std::string(name) + "=";
    });
    // A null pointer marks the end of a property, also of one with an empty value such as B.
    CARD_SetDataHandler(parser, [](void* text, const char* data, int length) {
        *static_cast<std::string*>(text) += data ? std::string(data, static_cast<std::size_t>(length)) : "|";
    });
    const std::string text = "A:one\r\n  two\n\nB:\nC:three";
    // Single bytes cut the text at each possible place, even inside a line break, so the parser
    // must keep its state between calls.
    for (const char& byte : text)
        EXPECT_TRUE(CARD_Parse(parser, &byte, 1, false));
    // "three" is still held back, since a blank on the next line could continue it; the final call
    // below releases it.
    EXPECT_EQ(seen, "A=one  two|B=|C=");
    EXPECT_TRUE(CARD_Parse(parser, nullptr, 0, true));
    EXPECT_EQ(seen, "A=one  two|B=|C=three|");
    EXPECT_FALSE(CARD_Parse(parser, "X;:v", 4, true));
    CARD_ParserFree(parser);
}

TEST(CalStringUtilsTest, TakesOffMailtoAtTheBeginningOnly) {
    for (const auto& [value, address] : std::map<std::string, std::string>{
             {"MAILTO:a@example.com", "a@example.com"}, {"x mailto:a\\,b", "x mailto:a,b"}}) {
        std::string text = value;
        CalStringUtils::RemoveRNAndMailTo(text);
        EXPECT_EQ(text, address);
    }
}
