/*
 * Takes letters apart into base and accents, drops the accents that people leave out, and puts the
 * rest together again. Letters that don't come apart are replaced from a table.
 */
#include "DllUIWrapper/helper/format/WithoutAccents.h"

#include <unicode/normalizer2.h>
#include <unicode/unistr.h>

#include <algorithm>
#include <cctype>

namespace Varnu {

namespace {

// In Chinese and Japanese texts, Latin letters and digits may be as wide as the other signs.
char16_t AsNarrow(char16_t sign) {
    // U+FF21 becomes 0x41, "A". Signs below 0xFEE0 wrap around to 0x120 or more and fail the test.
    const char16_t narrow = sign - 0xFEE0;
    return narrow < 0x80 && std::isalnum(narrow) ? narrow : sign;
}

} // namespace

std::string WithoutAccents(const std::string& text) {
    if (std::ranges::none_of(text, [](char c) { return c & 0x80; }))
        return text;
    // ICU calls do nothing once this holds a failure, so one test at the end is enough.
    UErrorCode error = U_ZERO_ERROR;
    const icu::UnicodeString apart =
        icu::Normalizer2::getNFDInstance(error)->normalize(icu::UnicodeString::fromUTF8(text), error);
    icu::UnicodeString plain;
    char16_t letter = 0;
    for (int i = 0; i < apart.length(); ++i) {
        // Both lists must keep the same order, as the place in one is the index into the other.
        constexpr std::u16string_view kWhole = u"łŁøØđĐıßẞæÆœŒ";
        constexpr const char16_t* kTyped[] = {u"l",  u"L",  u"o",  u"O",  u"d",  u"D", u"i",
                                              u"ss", u"SS", u"ae", u"AE", u"oe", u"OE"};
        const char16_t sign = AsNarrow(apart[i]);
        const bool isAccent = sign >= 0x300 && sign < 0x370, isArabicMark = sign >= 0x64B && sign < 0x656;
        if ((isAccent && letter < 0x400) || isArabicMark) // Russian and Japanese marks make other letters
            continue;
        // An accent that stays doesn't replace its letter, so further ones are judged by the same
        // letter.
        letter = isAccent ? letter : sign;
        const std::size_t whole = kWhole.find(sign);
        whole == kWhole.npos ? plain.append(sign) : plain.append(kTyped[whole]);
    }
    std::string typed;
    // Joins what was kept, such as the two parts of "й".
    icu::Normalizer2::getNFCInstance(error)->normalize(plain, error).toUTF8String(typed);
    return U_SUCCESS(error) ? typed : text;
}

} // namespace Varnu
