/*
 * Runs the vCard tokeniser and value validators over tables of texts. Split feeds the tokeniser,
 * while Check puts one validator through a list it must accept and a list it must refuse. The
 * tests share no state, and a failed table entry prints its text, so a new case is just another
 * entry.
 */
#include "libvcard/libVCard/Additions.h"
#include "libvcard/libVCard/VCardRFCMethods.h"

#include <gmock/gmock.h>

#include <map>

namespace {

using Tokens = std::vector<std::string>;

// The result vector starts with a stale entry, so the expected lists also prove that split
// discards what was there, even for empty text.
Tokens Split(const std::string& text, const std::string& delimiter) {
    Tokens tokens{"old"};
    return lvc4a::string::split(text, delimiter, tokens);
}

void Check(bool (*check)(const std::string&), const Tokens& valid, const Tokens& invalid) {
    for (const std::string& text : valid)
        EXPECT_TRUE(check(text)) << text;
    for (const std::string& text : invalid)
        EXPECT_FALSE(check(text)) << text;
}

} // namespace

TEST(TokeniserTest, SplitsOutsideQuotes) {
    // An empty token is dropped at the start or the very end but kept elsewhere: "a;;" gives "a"
    // and "". A quote shields delimiters only if a closing one follows, and an escaped quote opens
    // nothing.
    const std::map<std::string, Tokens> texts = {
        {"", {}},
        {"a;;b", {"a", "", "b"}},
        {";a;", {"a"}},
        {"a;;", {"a", ""}},
        {"a\\;b;c", {"a;b", "c"}},
        {"a\"b;c\"d;e", {"a\"b;c\"d", "e"}},
        {"\"a;b\";c", {"\"a;b\"", "c"}},
        {"a\"b;c", {"a\"b", "c"}},
        {"a\\\"b;c\"d;e\"", {"a\\\"b", "c\"d;e\""}},
    };
    for (const auto& [text, tokens] : texts)
        EXPECT_EQ(Split(text, ";"), tokens) << text;
    EXPECT_EQ(Split("a;b", ""), Tokens{"a;b"});
    EXPECT_EQ(Split("a\r\nb\"\r\n\"c", "\r\n"), (Tokens{"a", "b\"\r\n\"c"}));
}

TEST(ValueTest, Dates) {
    Check(lvc4::isValidDate,
          {"1985", "20240229", "19000229", "20240012", "--0229", "--0031", "---39", "1985-12", "1985-00"},
          {"", "198", "20230229", "20240431", "20241301", "20240100", "--0230", "--1301", "--0431", "---40",
           "1985-13", "--12", "1985-1-1", "1990-02-28"});
    Check(lvc4::isValidDateAndOrTime, {"T102200", "19961022", "19961022T140000", "--1022T1400"},
          {"", "19961022T", "T", "19961022T14T00", "T25"});
    Check(lvc4::isValidDateTime, {"19961022T140000"}, {"19961022T140000Z", "19961022", "T140000"});
    Check(lvc4::isValidTimestamp, {"19961022T140000", "19961022T140000Z", "19961022T140000-0500"},
          {"19961022T1400", "1996-10-22T140000", "--1022T140000"});
}

TEST(ValueTest, Times) {
    // Hour 24 goes only with zero minutes and seconds. Dashes replace omitted fields: -2200 is
    // minute 22, second 00.
    Check(lvc4::isValidTime,
          {"10", "24", "2400", "240000", "102200", "--59", "-2200", "102200Z", "102200-08", "102200+0530"},
          {"", "1", "102", "25", "2401", "240001", "1060", "--60", "-6000", "102200z", "102200 08",
           "1022-0800"});
    Check(lvc4::isValidUTCOffset, {"Z", "+05", "-0500", "+0000"},
          {"", "-0000", "+24", "+0060", "0500", "+5", "+05:00"});
}

TEST(ValueTest, NumbersAndNames) {
    Check(lvc4::isValidBoolean, {"TRUE", "false"}, {"", "yes"});
    Check(lvc4::isValidInteger, {"1,-2,+3", "-0", "9223372036854775807"},
          {"", "01", "0x1", " 1", "9223372036854775808", "+-1", "1.0", "1,,2"});
    // 9007199254740992 is 2^53; a double cannot hold the next integer exactly, so that one is
    // refused.
    Check(lvc4::isValidFloat, {"1.5,-2,inf", "NaN", "+9007199254740992"},
          {"", "1.2.3", "-", "9007199254740993", "1e3"});
    Check(lvc4::isValidLanguageTag, {"en", "en-GB"}, {"e", "es-419"});
}
