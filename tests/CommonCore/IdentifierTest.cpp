#include "DllUIWrapper/helper/cipher/SecurityHelper.h"
#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"

#include <gmock/gmock.h>

using Varnu::CWebURLEncoder;

namespace {

TEST(WebURLEncoder, EncodesAllButWhatMayStand) {
    const struct {
        std::string text;
        const char* strict;
        const char* loose;
    } cases[] = {
        {"a b/c?x=1&y", "a%20b%2Fc%3Fx%3D1%26y", "a%20b%2Fc?x=1%26y"},
        {"A-Z_0.9!~*'()", "A-Z_0.9!~*'()", "A-Z_0.9!~*'()"},
        {"100%", "100%25", "100%"},
        {"\xc3\xa9\x01\x7f", "%C3%A9%01%7F", "%C3%A9%01\x7f"},
        {"\\\"^`<>[]{}", "%5C%22%5E%60%3C%3E%5B%5D%7B%7D", "%5C%22%5E%60%3C%3E%5B%5D%7B%7D"},
        {std::string("a\0b", 3), "a", "a"},
    };
    for (const auto& [text, strict, loose] : cases) {
        EXPECT_EQ(CWebURLEncoder::Encode(text), strict);
        EXPECT_EQ(CWebURLEncoder::EncodeEx(text, true), loose);
    }
}

TEST(WebURLEncoder, DecodesAndMarksWhatIsMalformed) {
    const std::pair<const char*, const char*> cases[] = {{"%41%4a%4A", "AJJ"}, {"%zz", "?zz"},
                                                         {"abc%", "abc?"},     {"%4", "?4"},
                                                         {"%%41", "?A"},       {"%C3%A9+", "\xc3\xa9+"}};
    for (const auto& [text, decoded] : cases)
        EXPECT_EQ(CWebURLEncoder::Decode(text), decoded);
    EXPECT_EQ(CWebURLEncoder::DecodeEx("a+b%2B", true), "a b+");
}

TEST(SecurityHelper, GivesTheDigestsOfTheStandard) {
    using Varnu::Helper::CSecurityHelper;
    EXPECT_EQ(CSecurityHelper::Md5ToString(std::string()), "d41d8cd98f00b204e9800998ecf8427e");
    EXPECT_EQ(CSecurityHelper::Md5ToString("message digest"), "f96b697d7cb7938d525a2f31aaf161d0");
}

TEST(UUIDHelper, MakesRandomIdentifiers) {
    const std::string id = Varnu::UUIDHelper::RandomOne();
    EXPECT_THAT(id, testing::MatchesRegex("[0-9a-f]+"));
    EXPECT_EQ(id.size(), 32u);
    EXPECT_EQ(id[12], '4');
    EXPECT_NE(id, Varnu::UUIDHelper::RandomOne());
    EXPECT_NE(Varnu::UUIDHelper::GenerateOne(), Varnu::UUIDHelper::GenerateOne());
}

} // namespace
