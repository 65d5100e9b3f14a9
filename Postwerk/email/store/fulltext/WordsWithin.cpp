#include "Postwerk/email/store/fulltext/WordsWithin.h"

#include <unicode/brkiter.h>
#include <unicode/unistr.h>

#include <algorithm>
#include <memory>
#include <unordered_set>

namespace Varnu::PluginNS {

namespace {

// Far more than a long book has. Random signs could go on for minutes.
constexpr std::size_t kMostPairs = 50'000;

bool IsHan(char16_t sign) {
    return sign >= 0x3400 && sign < 0xA000;
}

} // namespace

std::string WordsWithin(const std::string& text) {
    std::string found;
    // To look at each word of a large mail takes seconds, which an emoji alone isn't worth.
    if (std::ranges::none_of(text, [](unsigned char c) { return c >= 0xE3 && c <= 0xE9; }))
        return found;
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<icu::BreakIterator> words(
        icu::BreakIterator::createWordInstance(icu::Locale("zh_CN"), error));
    if (U_FAILURE(error))
        return found;
    const std::unique_ptr<icu::BreakIterator> alone(words->clone());
    const icu::UnicodeString whole = icu::UnicodeString::fromUTF8(text);
    std::unordered_set<std::uint32_t> seen;
    words->setText(whole);
    for (int begin = words->first(), end = words->next();
         end != icu::BreakIterator::DONE && seen.size() < kMostPairs; begin = end, end = words->next())
        // A search finds the beginning of a longer word.
        for (int i = end - begin > 1 ? begin + 1 : begin; i < end; ++i) {
            const icu::UnicodeString pair(whole, i, 2);
            if (pair.length() < 2 || !IsHan(pair[0]) || !IsHan(pair[1]) ||
                !seen.insert(pair[0] << 16 | pair[1]).second)
                continue;
            alone->setText(pair);
            if (alone->next() == pair.length())
                pair.toUTF8String(found += '\n');
        }
    return found;
}

} // namespace Varnu::PluginNS
