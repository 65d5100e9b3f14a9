/*
 * Feeds the text helpers with tables of input and expected output: conversion between UTF-8 and
 * wide text, names as people read and type them, placeholders, summaries, and rectangles as text.
 * Most of the cases sit on either side of a limit, so a change that moves one by a single
 * character or pixel shows up. The helpers are called directly and need no set-up or order. Where
 * a helper fills a result, its failure has to leave the old value.
 */
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/CommonUtils.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "DllUIWrapper/helper/format/StringFormatUtils.h"
#include "tests/support/Repeat.h"

#include <gtest/gtest.h>

#include <boost/filesystem/path.hpp>

using Varnu::CCodecConvertHelper;
using Varnu::PluginNS::___CheckUtf8;
using Varnu::PluginNS::StringFormatUtils;
using ZQ::Types::ZQRect;

namespace {

TEST(CodecConvertHelper, DropsWhatCannotBeConverted) {
    // FF occurs nowhere in UTF-8, and E4 BD at the end lacks its third byte. The literal is split
    // because "b" is a hex digit and would otherwise belong to the escape before it.
    EXPECT_EQ(CCodecConvertHelper::Utf8ToUnicode("a\xFF"
                                                 "b\xF0\x9F\x98\x80\xE4\xBD"),
              L"ab\U0001F600");
    // D800 is half of a surrogate pair and 110000 lies one past the last code point, so neither
    // has a UTF-8 form.
    EXPECT_EQ(CCodecConvertHelper::UnicodeToUtf8({L'a', wchar_t(0xD800), wchar_t(0x110000), 0x1F600}),
              "a\xF0\x9F\x98\x80");
}

// Whoever bears a friend's name is shown with the address.
TEST(LookOfName, IsOneForNamesThatPeopleTakeForEachOther) {
    // The flag says whether both names must give the same look. The rows with false matter as much
    // as the others: they keep the folding from going so far that different people become one.
    const std::tuple<const char*, const char*, bool> cases[] = {
        {"Alice", "AIice", true},
        {"Marna", "Mama", true},
        {"Maeve O'Brien", "Maeve O\u2019Brien", true},
        {"Lucie Ray-Roy", "Lucie Ray\u2010Roy", true},
        {"Felix", "Fel\u0131x", true},
        {"Priya Raman", "Priya Ram\u1ea1n", true},
        {"Anna", "\u0410nna", true},                  // a Cyrillic letter
        {"Ben", "\u0412en", true},                    // a capital, whose small letter looks like none
        {"Cleo", "\u1d04\u029f\u1d07\u1d0f", true},   // small capitals
        {"Cleo Demo", "Cleo\u0674 Demo\u02d1", true}, // specks
        {"Tom \u674e\u660e", "Tom\u674e\u660e", true},
        {"\u0412\u0435\u0440\u0430", "\u0412\u0435\u043d\u0430", false},
        {"\u9ad8\u660e", "\u2fbc\u660e", true}, // a radical
        {"\u00c9mile", "E\u0301mile", true},
        {"Jos\u00e9 Ga\u0142a", "Jose Gala", true}, // as many write it
        {"Li, Tom", "tom li", true},
        {"Cleo", "Cleo\u0711", true}, // a Syriac mark
        {"\u9ad8\u660e", "\u9ad8\u660e\u1a7f", true},
        {"\u05e9\u05e8\u05d4", "\u05e9\u05b8\u05c2\u05e8\u05b8\u05d4", true},       // vowels, which few write
        {"\u0645\u062d\u0645\u062f", "\u0645\u062d\u0645\u0651\u0640\u062f", true}, // also drawn out
        {"\u0930\u093e\u092e", "\u0930\u093e\u092e\u200c", true},                   // which nobody sees
        {"\u0930\u093e\u092e", "\u0930\u092e", false},                              // where marks are vowels
        {"Ben", "Dan", false},
        {"\u9ad8\u660e", "\u9ad8\u5c71", false},
    };
    for (const auto& [name, other, same] : cases)
        EXPECT_EQ(Varnu::LookOfName(name) == Varnu::LookOfName(other), same) << name << " " << other;
}

// A stranger's name with 100,000 of them held the window up for half a minute and more.
TEST(PlainName, HasNoMoreAccentsThanAnyLetter) {
    // The "o" bears 200 marks with joiners between them. Four pairs, thus eight marks, stay and
    // the joiners go, while the accents on the letters around it are untouched.
    for (const std::string pair : {"\u0301\u0316", "\u302e\U0001d165"}) // the others take room
        EXPECT_EQ(Varnu::PlainName("Cle\u0301o" + Repeat(pair + "\u200d", 100) + " De\u0301"),
                  "Cle\u0301o" + Repeat(pair, 4) + " De\u0301");
}

// Or a recipient would have an empty name, and nobody would see who gets the mail.
TEST(PlainName, IsEmptyWithoutALetterThatIsDrawn) {
    // Control characters, a null notehead, an unassigned code point and a zero width space: each
    // leaves nothing to read.
    for (const char* name : {"\u0081", "\u009f ", "\U0001d159", "\ufb37\u200b"})
        EXPECT_EQ(Varnu::PlainName(name), "");
}

// The flag of Scotland ends with six signs that nobody sees.
TEST(WithoutWideBlanks, LeavesAnEmojiWhole) {
    const std::string flag = "\U0001F3F4\U000E0067\U000E0062\U000E0073\U000E0063\U000E0074\U000E007F";
    // Five blanks stand in a row, and the limit of 3 keeps the space, the Hangul filler and the
    // no-break space. Counted as blanks, the flag's six unseen signs would be over that limit.
    EXPECT_EQ(Varnu::WithoutWideBlanks(flag + " \u3164\u00a0  trip", 3), flag + " \u3164\u00a0trip");
}

// Else a stranger is found alone who writes the friend's name without accents.
TEST(IsInName, FindsANameThatIsTypedWithoutItsAccents) {
    // The folding works one way: plain letters find accented ones, but a typed accent is not found
    // in a name without it.
    const std::tuple<const char*, const char*, bool> cases[] = {{"Zo\u00eb M\u00fcller", "zoe mu", true},
                                                                {"\u0141ukasz", "Luk", true},
                                                                {"Wei\u00df", "weiss", true},
                                                                {"Zoe", "Zo\u00eb", false}};
    for (const auto& [name, typed, found] : cases)
        EXPECT_EQ(Varnu::IsInName(name, typed), found) << name << " " << typed;
}

TEST(IsInName, FindsANameAsAListHasIt) {
    // A typed comma puts the family name first, so "ann, ben" must not find a name whose family
    // name is Benson, though both words begin one of its parts. The last word typed may be
    // unfinished, and one word of the name cannot answer for two typed ones, as "lee, lee" shows.
    const std::tuple<const char*, const char*, bool> cases[] = {
        {"Ann Lee", "lee, ann", true},
        {"Ann Lee", "Lee,a", true},
        {"Ann Lee", "lee an", true},
        {"Lee, Ann", "ann lee", true},
        {"Dr. Ann B. Lee (work)", "lee ann", true},
        {"Zo\u00eb M\u00fcller", "muller, zoe", true},
        {"Ann Lee", "lee, ben", false},
        {"Ann Lee", "lee, lee", false},
        // Two people, typed in a row.
        {"Ann Benson", "ann, ben", false},
        {"Benson, Ann", "ann, ben", false},
        {"Ben Hermann", "ann, ben", false},
    };
    for (const auto& [name, typed, found] : cases)
        EXPECT_EQ(Varnu::IsInName(name, typed), found) << name << " " << typed;
}

TEST(AnyFormatString, FillsNumberedPlaceholders) {
    EXPECT_EQ(AnyFormatString("%2%-%1% %2% 100%%", "a", std::string("b")), "b-a b 100%");
    // 1.25 is exact in binary and thus halfway, and such ties go to the even digit, here 2.
    EXPECT_EQ(AnyFormatString("%1$.1f M", 1.25f), "1.2 M");
    EXPECT_EQ(AnyFormatString(L"%1%, %2%", L"wide", 7u), L"wide, 7");
    // Boost writes a path in quotes and puts "&" before each quote or "&" inside it.
    EXPECT_EQ(AnyFormatString("%1%", boost::filesystem::path("/a \"b\"&c")), R"("/a &"b&"&&c")");
    // A wrong number of arguments throws, so no half-filled text can reach the screen.
    EXPECT_THROW(AnyFormatString("%1%", 1, 2), boost::io::too_many_args);
    EXPECT_THROW(AnyFormatString("%1% %2%", 1), boost::io::too_few_args);
}

TEST(StringFormatUtils, CheckUtf8StopsAtTheFirstByteItDoesNotAccept) {
    // The limit counts characters, not bytes: with 2, two characters of two bytes each give four
    // bytes. The refused sequences are overlong (C1, E0 9F), a surrogate (ED A0), beyond the last
    // code point (F4 90), a stray following byte or cut short. Zero and DEL end the text too,
    // whereas tab and line breaks pass.
    struct {
        std::string text;
        int limit;
        std::string expected;
    } cases[] = {
        {"abc", 2, "ab"},
        {"abc", 0, ""},
        {"abc", -1, ""},
        {"\t\r\n ~\x7F", 9, "\t\r\n ~"},
        {std::string("a\0b", 3), 9, "a"},
        {"\xC2\x80\xDF\xBF"
         "a",
         2, "\xC2\x80\xDF\xBF"},
        {"\xE0\xA0\x80\xEF\xBF\xBF\xF4\x8F\xBF\xBF", 9, "\xE0\xA0\x80\xEF\xBF\xBF\xF4\x8F\xBF\xBF"},
        {"a\xC1\x80", 9, "a"},
        {"a\xE0\x9F\x80", 9, "a"},
        {"a\xED\xA0\x80", 9, "a"},
        {"a\xF4\x90\x80\x80", 9, "a"},
        {"a\x80", 9, "a"},
        {"a\xE4\xBD", 9, "a"},
        {"a\xE4\xBDz", 9, "a"},
        {"a\xF0\x9F\x98", 9, "a"},
    };
    for (const auto& [text, limit, expected] : cases)
        EXPECT_EQ(___CheckUtf8(text, limit), expected) << text;
}

TEST(StringFormatUtils, SummaryIsCutByCharacters) {
    const std::string text(247, 'x');
    // 247 + 3 = 250 characters still fit and keep their line break.
    EXPECT_EQ(StringFormatUtils::TruncForSummary(text + "\r\n."), text + "\r\n.");
    // With 251 the first 250 are taken, the line break becomes one space and "..." follows. So the
    // result shows four dots, one of which is the text's own.
    EXPECT_EQ(StringFormatUtils::TruncForSummary(text + "\r\n.."), text + " ....");
    EXPECT_EQ(StringFormatUtils::TruncForSummary(text + "..\xE4\xBD\xA0"
                                                        "more"),
              text + "..\xE4\xBD\xA0...");
    // A control character ends the summary long before the limit.
    EXPECT_EQ(StringFormatUtils::TruncForSummary("0123456789\x01" + text), "0123456789...");
}

TEST(StringFormatUtils, QuotesAndLineFeeds) {
    // Blanks and then quotes of both kinds are taken from the ends, however many there are. The
    // closing quote of "so" goes with them, but the quotes further in stay.
    EXPECT_EQ(StringFormatUtils::ClearQuote("  \"'it's \"so\"'\"  "), "it's \"so");
    EXPECT_EQ(StringFormatUtils::ClearQuote("\"\""), "");
    // The two characters \n become a line feed, while other escapes stay as written.
    EXPECT_EQ(StringFormatUtils::FormatCalendarPlainText("a\\nb\\t\\\\"), "a\nb\\t\\\\");
}

TEST(CommonUtils, RectanglesAsText) {
    ZQRect rect;
    EXPECT_TRUE(CommonUtils::StringToRect("10,-20,110,+220", rect));
    // The text holds left, top, right and bottom, the type position and size: 110 - 10 = 100 wide
    // and 220 + 20 = 240 high.
    EXPECT_EQ(rect, (ZQRect{10, -20, 100, 240}));
    EXPECT_EQ(CommonUtils::RectToString(rect), "10,-20,110,220");
    // A blank, a wrong count, an empty part, letters or a number too large for an int: each is
    // refused and leaves the rectangle as it was.
    for (const char* text :
         {"", "10, 20,110,220", "10,20,110", "1,2,3,4,5", "1,,2,3", "a,b,c,d", "1,2,3,99999999999"}) {
        EXPECT_FALSE(CommonUtils::StringToRect(text, rect)) << text;
        EXPECT_EQ(rect, (ZQRect{10, -20, 100, 240})) << text;
    }
}

TEST(CommonUtils, InnerRectangleMayTouchTheEdges) {
    // Reaches to 10 + 100 = 110 and 10 + 50 = 60. A width of 90 from 20 just touches 110, and 91
    // passes it.
    const ZQRect outer{10, 10, 100, 50};
    EXPECT_TRUE(CommonUtils::IsInRect(outer, outer));
    EXPECT_TRUE(CommonUtils::IsInRect({20, 20, 90, 40}, outer));
    for (const ZQRect& rect : {ZQRect{9, 10, 10, 10}, {10, 9, 10, 10}, {20, 20, 91, 40}, {20, 20, 90, 41}})
        EXPECT_FALSE(CommonUtils::IsInRect(rect, outer)) << CommonUtils::RectToString(rect);
}

} // namespace
