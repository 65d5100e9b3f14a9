/*
 * Checks the JSON type in both directions: values built in C++ are written with dump, and texts go
 * through parse, which returns null and fills an error string on failure. The Parse helper serves
 * the texts that must succeed, while tests of refusals call Json::parse themselves. Limits are
 * covered as well: number ranges, broken UTF-8 and very deep nesting.
 */
#include "platform/json11/Json.h"

#include <gmock/gmock.h>

#include <set>

using json11::Json;

namespace {

Json Parse(const std::string& text) {
    std::string error;
    Json value = Json::parse(text, error);
    EXPECT_EQ(error, "") << text;
    return value;
}

TEST(Json, WritesMembersInByteOrder) {
    const Json value = Json::object{{"b", Json::array{1, "x", nullptr, false}},
                                    {"a", std::set<std::string>{"1", "0"}},
                                    {"B", std::map<std::string, int>{{"k", 2}}},
                                    {"", Json::object{}}};
    // By bytes, "B" (0x42) comes before "a" (0x61), and the empty key before both.
    EXPECT_EQ(value.dump(), R"({"": {}, "B": {"k": 2}, "a": ["0", "1"], "b": [1, "x", null, false]})");
}

TEST(Json, WrittenTextReadsBackAsItWas) {
    // Built by length, since a zero inside a literal would end the string there.
    const std::string nul(1, '\0');
    // U+2027 stays as it is, but its neighbours U+2028 and U+2029 are escaped. Bytes that aren't
    // UTF-8 pass through unchanged.
    const std::pair<Json, std::string> cases[] = {
        {"quote \" backslash \\ slash /", R"("quote \" backslash \\ slash /")"},
        {"\b\f\n\r\t\v\x1f" + nul, R"("\b\f\n\r\t\u000b\u001f\u0000")"},
        {"\x7f \xe2\x80\xa7\xe2\x80\xa8\xe2\x80\xa9", "\"\x7f \xe2\x80\xa7\\u2028\\u2029\""},
        {"not UTF-8: \xff\xe2\x80", "\"not UTF-8: \xff\xe2\x80\""},
        {0.1, "0.10000000000000001"},
        {-1.5e300, "-1.5000000000000001e+300"},
        {4294967295.0, "4294967295"},
        {2147483647, "2147483647"},
    };
    for (const auto& [value, text] : cases) {
        EXPECT_EQ(value.dump(), text);
        EXPECT_EQ(Parse(text), value) << text;
    }
    // JSON has no infinity.
    EXPECT_EQ(Json(1 / 0.0).dump(), "null");
}

TEST(Json, ReadsEscapes) {
    EXPECT_EQ(Parse(R"("\u0041\u00e9\u20AC\ud83d\ude00\/")").string_value(),
              "A\xc3\xa9\xe2\x82\xac\xf0\x9f\x98\x80/");
    // Half of a surrogate pair is encoded alone in three bytes. The expected literal is split
    // because "\xbdA" would be read as one escape.
    EXPECT_EQ(Parse(R"("\ud83d\u0041")").string_value(), "\xed\xa0\xbd"
                                                         "A");
}

TEST(Json, AccessorsOfAnotherTypeAnswerEmpty) {
    // The second "n" wins, so 2.5 is cut to 2, and 1e12 is clamped to the largest int.
    const Json value = Parse(R"( {"n": -3.9, "big": 1e12, "s": "7", "n": 2.5} )");
    EXPECT_EQ(value["n"].int_value(), 2);
    EXPECT_EQ(value["big"].int_value(), 2147483647);
    EXPECT_EQ(value["s"].int_value(), 0);
    EXPECT_EQ(value["missing"]["deeper"][3].string_value(), "");
    EXPECT_TRUE(value[0].is_null());
    EXPECT_TRUE(value.array_items().empty());
}

TEST(Json, RefusesWhatIsNoJson) {
    for (const std::string text :
         {"",      " ",  "{",      "[1,]",    "[1 2]",       "{\"a\" 1}", "{a: 1}",   "{\"a\": 1,}",
          "01",    "-",  "1.",     "1e",      "1e999",       "+1",        ".5",       "nul",
          "truee", "\"", "\"\n\"", R"("\x")", R"("\u12g4")", R"("\u12)",  "1 // one", "[1] 2"}) {
        std::string error;
        EXPECT_TRUE(Json::parse(text, error).is_null()) << text;
        EXPECT_THAT(error, testing::HasSubstr("at byte")) << text;
    }
    std::string error;
    // The length of 2 keeps the zero byte in the text, where it counts as trailing garbage.
    EXPECT_TRUE(Json::parse(std::string("1\0", 2), error).is_null());
    EXPECT_NE(error, "");
}

TEST(Json, DepthDoesNotExhaustTheStack) {
    std::string error;
    EXPECT_TRUE(Json::parse(std::string(1000000, '['), error).is_null());
    EXPECT_THAT(error, testing::HasSubstr("nested too deeply"));

    Json deep;
    for (int i = 0; i < 200000; ++i)
        deep = i % 2 ? Json(Json::array{std::move(deep)}) : Json(Json::object{{"", std::move(deep)}});
    // 100000 arrays add "[]" (2 bytes), 100000 objects add {"": } (6 bytes), and the innermost
    // null adds 4. Destroying the value must cope with this depth too.
    EXPECT_EQ(deep.dump().size(), 100000 * (2 + 6) + 4u);
}

} // namespace
