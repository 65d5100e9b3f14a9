/*
 * Brings names from outside into forms to show, sort, search and compare. PlainName, WithoutPiles,
 * WithoutTurns and WithoutWideBlanks clean a text, while LookOfName reduces it to a key in which
 * names that look alike become equal. ReadingsOf, NameWords and EndsOfName build on that key, so
 * their results fit other such keys and not plain names. IsInName matches typed text against a
 * name. Strings come and go as UTF-8 and are wide where single letters are judged. ICU's objects
 * and the locale are made at first use and then shared.
 */
#include "DllUIWrapper/helper/format/NameText.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "DllUIWrapper/helper/format/WithoutAccents.h"

#include <boost/algorithm/string/classification.hpp>
#include <boost/algorithm/string/erase.hpp>
#include <boost/algorithm/string/trim.hpp>
#include <unicode/coll.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/uscript.h>
#include <unicode/uspoof.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <cwctype>
#include <memory>
#include <span>

#include <locale.h>

namespace Varnu {
namespace {

using range_t = std::pair<wchar_t, wchar_t>;

// Both ends of a range belong to it. Tab and the plain space are left out, so PlainName keeps them
// and WithoutWideBlanks has to test for them itself.
constexpr range_t kBlanks[] = {{0, 8},           {0xA, 0x1F},      {0x7F, 0x9F},     {0xA0, 0xA0},
                               {0x1680, 0x1680}, {0x2000, 0x200A}, {0x2028, 0x2029}, {0x202F, 0x202F},
                               {0x205F, 0x205F}, {0x2800, 0x2800}, {0x3000, 0x3000}};
// Some are no letters yet, for which a font may draw nothing.
constexpr range_t kUnseen[] = {
    {0xAD, 0xAD},       {0x34F, 0x34F},     {0x61C, 0x61C},     {0x115F, 0x1160},   {0x17B4, 0x17B5},
    {0x200B, 0x200B},   {0x200E, 0x200F},   {0x202A, 0x202E},   {0x2060, 0x206F},   {0x3164, 0x3164},
    {0xFEFF, 0xFEFF},   {0xFFA0, 0xFFA0},   {0xFFF0, 0xFFFC},   {0x1BCA0, 0x1BCA3}, {0x1D159, 0x1D159},
    {0x1D173, 0x1D17A}, {0xFB37, 0xFB37},   {0xFB3D, 0xFB3D},   {0xFB3F, 0xFB3F},   {0xFB42, 0xFB42},
    {0xFB45, 0xFB45},   {0x11D45, 0x11D45}, {0x11D97, 0x11D97}, {0xE0000, 0xE001F}, {0xE0080, 0xE0FFF}};
// Without these some scripts and emoji look different. No other letters need them.
constexpr range_t kJoiners[] = {{0x180B, 0x180F}, {0x200C, 0x200D}, {0xFE00, 0xFE0F}, {0xE0020, 0xE007F}};
// The characters after which PlainName keeps a joiner.
constexpr range_t kJoined[] = {{0x600, 0x2FFF}, {0xFE00, 0xFE0F}, {0x1F000, 0xE007F}};

bool IsIn(std::span<const range_t> ranges, wchar_t c) {
    return std::ranges::any_of(ranges,
                               [&](const range_t& range) { return c >= range.first && c <= range.second; });
}

// At a Latin or Chinese letter, most marks of other scripts are hardly seen. At Hebrew and Arabic ones they
// are vowels, which few write, and Arabic words may be drawn out.
std::string WithoutMarks(const std::string& name) {
    constexpr wchar_t kDrawnOut = 0x640, kLastArabic = 0x6FF;
    std::wstring plain;
    wchar_t letter = L' ';
    for (const wchar_t c : Wide(name)) {
        if (c == kDrawnOut || IsIn(kJoiners, c))
            continue;
        const bool isMark = (U_MASK(u_charType(c)) & U_GC_M_MASK) != 0;
        // Stays the same over a run of marks, so the second and third are judged by their letter
        // too. A mark at the very beginning counts as one at a blank and is dropped.
        letter = isMark ? letter : c;
        if (!isMark || (letter > kLastArabic && !u_hasBinaryProperty(letter, UCHAR_IDEOGRAPHIC)))
            plain += c;
    }
    return Utf8(plain);
}

// Letters, strokes and signs that look alike have one form here, however accents are written. A dot at a
// letter is hardly seen.
std::string WithoutLookAlikes(const std::string& name) {
    constexpr std::u16string_view kSmallCapitals = u"ʙᴅᴇꜰɢʜᴊĸʟʍɴᴘʀᴛ", kLetters = u"bdefghjklmnprt";
    static USpoofChecker* const table = [] {
        UErrorCode error = U_ZERO_ERROR;
        return uspoof_open(&error);
    }();
    // ICU's skeleton would write "m" as "rn". A plain name skips that, and LookOfName later joins
    // the pair, so both ways end in the same key.
    if (IsAscii(name))
        return name;
    UErrorCode error = U_ZERO_ERROR;
    icu::UnicodeString plain;
    uspoof_getSkeletonUnicodeString(table, 0, icu::UnicodeString::fromUTF8(name), plain, &error);
    std::string text;
    if (U_FAILURE(error))
        return name;
    // Replaces one UTF-16 unit by one, so the length and the index stay right.
    for (int i = 0; i < plain.length(); ++i)
        if (const std::size_t capital = kSmallCapitals.find(plain[i]); capital != kSmallCapitals.npos)
            plain.setCharAt(i, kLetters[capital]);
    plain.toUTF8String(text);
    // WithoutMarks keeps marks at letters beyond the Arabic block, so these two are erased here,
    // at whatever letter they stand.
    for (const char* dot : {"\u0307", "\u0323"})
        boost::erase_all(text, dot);
    // Lower case comes last, since the skeleton may bring in capitals, such as "O" for a zero.
    return AsciiText::Lower(WithoutMarks(text));
}

// Among Latin letters people read another one as what it looks like, "ˑ" and "²" as specks, and a Chinese
// one as the next word.
std::string AsReadAmongLatin(const std::string& name) {
    constexpr wchar_t kFirstEastAsian = 0x2E80;
    if (IsAscii(name))
        return name;
    // Letters and numbers beyond ASCII, except Latin letters that have a case: "é" is not of
    // another script here, a Cyrillic "а" is.
    const auto isOfAnother = [](wchar_t c) {
        constexpr auto kWithCase = U_GC_LU_MASK | U_GC_LL_MASK | U_GC_LT_MASK;
        const auto kind = U_MASK(u_charType(c));
        return c >= 0x80 && (kind & (U_GC_L_MASK | U_GC_N_MASK)) != 0 &&
               !((kind & kWithCase) != 0 && uscript_hasScript(c, USCRIPT_LATIN));
    };
    const std::wstring text = Wide(name);
    std::wstring read;
    for (auto letter = text.begin(); letter != text.end();) {
        // The search begins one further on, so each later word carries the blank before it and no
        // blank is lost.
        const auto end = std::find(letter + 1, text.end(), L' ');
        // One ASCII letter makes the whole word Latin. Words without one are copied unchanged.
        const bool isLatin = std::any_of(letter, end, [](wchar_t c) { return c < 0x80 && std::iswalpha(c); });
        for (bool wasStrange = false; letter != end; ++letter) {
            std::wstring seen(1, *letter);
            if (isLatin && isOfAnother(*letter))
                seen = Wide(WithoutLookAlikes(Utf8(seen)));
            // In "Pаul" with a Cyrillic "а" the letter has become a Latin one by now and joins its
            // neighbours. If nothing is left of it, seen[0] is the terminating zero, which isn't
            // strange.
            const bool isStrange = isLatin && isOfAnother(seen[0]);
            if (isStrange != std::exchange(wasStrange, isStrange))
                read += L' ';
            // What is still strange is left out below the East Asian range, with a blank on either
            // side of its run; from there on it stays as a word of its own.
            if (!isStrange || *letter >= kFirstEastAsian)
                read += seen;
        }
    }
    return Utf8(read);
}

// Of the tag that the text begins with, or of the sheet. 0 when it begins with none.
std::size_t LengthOfMarkup(std::string_view html) {
    if (!html.starts_with('<'))
        return 0;
    const std::string_view end = html.starts_with("<style") ? "</style>" : ">";
    // Without an end, the length reaches past the text. The callers rely on substr and append to
    // cut it, and their loops end there.
    return std::min(html.find(end), html.size()) + end.size();
}

} // namespace

bool IsAscii(std::string_view text) {
    return std::ranges::all_of(text, [](char c) { return static_cast<unsigned char>(c) < 0x80; });
}

std::string WithoutTurns(std::string_view text, bool isHtml) {
    std::string straight;
    while (!text.empty()) {
        // May be empty when a tag comes first; then the markup below isn't, so each round uses up
        // some of the text.
        std::string words(text.substr(0, isHtml ? text.find('<') : text.npos));
        text.remove_prefix(words.size());
        for (const char* turn : {"\u200e", "\u200f", "\u202a", "\u202b", "\u202c", "\u202d", "\u202e",
                                 "\u2066", "\u2067", "\u2068", "\u2069"})
            boost::erase_all(words, turn);
        // Plain text is already used up here, so a "<" in it is never taken for a tag.
        const std::string_view markup = text.substr(0, LengthOfMarkup(text));
        text.remove_prefix(markup.size());
        straight.append(words).append(markup);
    }
    return straight;
}

std::string WithoutPiles(const std::string& text, bool isHtml) {
    constexpr int kMostAccents = 8; // as a Tibetan syllable can have
    constexpr UChar32 kFromLeft = 0x202D, kFromRight = 0x202E;
    if (IsAscii(text))
        return text;
    std::string flat;
    int accents = 0;
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t start = at;
        at += isHtml ? LengthOfMarkup(std::string_view(text).substr(at)) : 0;
        if (at > start) { // it doesn't part a letter from its accents
            flat.append(text, start, at - start);
            continue;
        }
        UChar32 letter = 0;
        U8_NEXT(text.data(), at, text.size(), letter);
        const auto kind = U_MASK(u_charType(letter));
        // Format characters neither count nor reset the count, or one between the accents would
        // let a pile go on.
        if (!(kind & U_GC_CF_MASK)) // nor does that
            accents = kind & (U_GC_MN_MASK | U_GC_ME_MASK) || u_getCombiningClass(letter) ? accents + 1 : 0;
        // An override becomes the embedding of the same direction. The same sign closes both, so
        // the pairs still match.
        if (letter == kFromLeft || letter == kFromRight)
            flat += letter == kFromLeft ? "\u202a" : "\u202b"; // only says how the words around them go on
        else if (accents <= kMostAccents)
            flat.append(text, start, at - start);
    }
    return flat;
}

// The result may be empty. Blanks in a row stay as many as they were.
std::string PlainName(const std::string& name) {
    std::wstring plain;
    // A joiner is judged by the last character kept, so one at the beginning or after an ASCII
    // letter is dropped.
    for (const wchar_t c : Wide(name))
        if (IsIn(kBlanks, c))
            plain += L' ';
        else if (!IsIn(kUnseen, c) && (!IsIn(kJoiners, c) || (!plain.empty() && IsIn(kJoined, plain.back()))))
            plain += c;
    // In the classic locale no byte of a longer UTF-8 letter counts as a blank, so trimming can't
    // cut one apart.
    return boost::trim_copy(WithoutPiles(Utf8(plain)), std::locale::classic());
}

std::string WithoutWideBlanks(const std::string& line, int most) {
    std::wstring kept;
    int blanks = 0;
    for (const wchar_t c : Wide(line)) {
        const bool isBlank = c == L' ' || c == L'\t' || IsIn(kBlanks, c) || IsIn(kUnseen, c);
        // A joiner neither counts nor ends a run. With `most` at 1, five blanks leave the first,
        // and an unseen character among them is dropped like a blank.
        blanks = isBlank ? blanks + 1 : IsIn(kJoiners, c) ? blanks : 0;
        if (blanks <= most)
            kept += c;
    }
    return Utf8(kept);
}

std::string WithoutMember(const std::string& name) {
    // The first entry that occurs decides, at its last place in the name: "Tom via List" gives
    // "List". With nothing before the word, the name stays whole.
    for (const std::string_view via : {" via ", " über ", " a través de ", " attraverso ", " tramite ",
                                       " через ", " през ", " דרך ", " përmes ", " 通过 ", "通过"})
        if (const std::size_t at = name.rfind(via); at != name.npos && at != 0)
            return name.substr(at + via.size());
    return name;
}

std::string SmallName(const std::string& name) {
    // A locale of its own makes the result independent of the one the process has set. Where the
    // system lacks it, only ASCII letters become small.
    static const locale_t allLetters = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    if (IsAscii(name) || !allLetters)
        return AsciiText::Lower(name);
    std::wstring small = Wide(name);
    std::ranges::transform(small, small.begin(), [](wchar_t c) { return towlower_l(c, allLetters); });
    return Utf8(small);
}

// The result is a string of bytes to compare with other keys, not a text to show.
std::string SortKeyOf(const std::string& name) {
    static const std::unique_ptr<const icu::Collator> order = [] {
        UErrorCode error = U_ZERO_ERROR;
        const icu::Locale& own = icu::Locale::getDefault(); // that of "C" has a variant that compares bytes
        return std::unique_ptr<const icu::Collator>(
            icu::Collator::createInstance({own.getLanguage(), own.getCountry()}, error));
    }();
    if (!order)
        return SmallName(name);
    constexpr int kLongest = 200; // letters; a server may name its folders at any length
    icu::UnicodeString text = icu::UnicodeString::fromUTF8(name);
    text.truncate(kLongest);
    // The first call, without a buffer, only tells the size, which includes a zero at the end; the
    // second fills the key.
    std::string key(order->getSortKey(text, nullptr, 0), '\0');
    order->getSortKey(text, reinterpret_cast<std::uint8_t*>(key.data()), static_cast<int>(key.size()));
    return key;
}

std::string LookOfName(const std::string& name) {
    std::string look;
    for (char letter : WithoutAccents(WithoutLookAlikes(SmallName(AsReadAmongLatin(name))))) {
        // Must come before the pairs below, which rely on it: in "ci" the second letter is already
        // an "l" and gives "d".
        letter = letter == 'i' || letter == '1' || letter == '|' ? 'l' : letter == '0' ? 'o' : letter;
        const char last = look.empty() ? ' ' : look.back();
        // Pairs that read as one letter are joined as they arise: "modern" becomes "modem", and
        // "Clint" becomes "dlnt". An empty key counts as ending in a blank, which drops leading
        // blanks.
        if (last == 'r' && letter == 'n')
            look.back() = 'm';
        else if (last == 'v' && letter == 'v')
            look.back() = 'w';
        else if (last == 'c' && letter == 'l')
            look.back() = 'd';
        else if (last != ' ' || letter != ' ')
            look += letter;
    }
    // "ll, tom" becomes " tom ll", and the trimming below takes off the first blank. Only the
    // first comma is turned.
    if (const std::size_t comma = look.find(','); comma != look.npos) // "Li, Tom"
        look = look.substr(comma + 1) + ' ' + look.substr(0, comma);
    return boost::trim_copy_if(look, boost::is_any_of(" .,'"));
}

// Guesses at words in which Latin letters are mixed with something else. Words wholly of one kind
// give no reading, so the list is often empty and may hold duplicates.
std::vector<std::string> ReadingsOf(const std::string& name) {
    constexpr wchar_t kOdd = 0;
    constexpr std::size_t kLongestWord = 40, kMost = 300; // a stranger's name may have no end
    std::vector<std::string> readings;
    std::wstring word;
    // The added blank closes the last word.
    for (const wchar_t c : Wide(name) + L' ') {
        const auto kind = U_MASK(u_charType(c));
        if (uscript_hasScript(c, USCRIPT_LATIN))
            word += c;
        else if ((kind & (U_GC_P_MASK | U_GC_Z_MASK)) == 0)
            word += (kind & (U_GC_M_MASK | U_GC_C_MASK)) == 0 ? std::wstring(1, kOdd) : L"";
        else if (const std::wstring whole = std::exchange(word, {});
                 whole.size() <= kLongestWord && readings.size() < kMost && whole.find(kOdd) != whole.npos &&
                 whole.find_first_not_of(kOdd) != whole.npos) {
            std::wstring reading = whole;
            std::erase(reading, kOdd);
            readings.push_back(LookOfName(Utf8(reading)));
            // A word gives 27 readings: one without its odd places and one for each letter, put
            // into all of them at once. "4nna" gives "nna", then "anna" and so on. The limit is
            // tested before a word, so a twelfth still starts at 297 and the list ends at 324.
            for (wchar_t letter = L'a'; letter <= L'z'; ++letter) {
                reading = whole;
                std::ranges::replace(reading, kOdd, letter);
                readings.push_back(LookOfName(Utf8(reading)));
            }
        }
    }
    return readings;
}

// Digits and marks belong to a word, anything else parts two. The added blank closes the last one.
std::vector<std::string> WordsOf(const std::string& look) {
    std::vector<std::string> words;
    std::wstring word;
    for (const wchar_t c : Wide(look) + L' ')
        if (U_MASK(u_charType(c)) & (U_GC_L_MASK | U_GC_M_MASK | U_GC_N_MASK))
            word += c;
        else if (!word.empty())
            words.push_back(Utf8(std::exchange(word, {})));
    return words;
}

std::string BareName(const std::string& name) {
    // A name of nothing but these signs gives the size instead of npos, at which substr would
    // throw.
    const std::size_t start = std::min(name.find_first_not_of(" ([|/"), name.size());
    std::size_t end = name.find_first_of("([|/", start);
    // The earliest sign wins: "Tom (home) - new" gives "Tom " with its blank, which callers trim
    // or split away.
    for (const char* sign : {" - ", " \u2013 ", " \u2014 ", "\uff08"})
        end = std::min(end, name.find(sign, start));
    return name.substr(start, end - start);
}

std::vector<std::string> NameWords(const std::string& name) {
    constexpr std::string_view kTitles[] = {"mr", "mrs", "ms", "dr", "prof", "herr", "frau"};
    // With which a stranger would explain why a friend writes from another address.
    constexpr std::string_view kReasons[] = {"new",  "phone", "mobile", "number", "private", "neu",
                                             "neue", "handy", "mobil",  "nummer", "privat"};
    std::vector<std::string> words = WordsOf(LookOfName(BareName(name)));
    std::erase_if(words, [&](const std::string& word) {
        // The size is in bytes, so a single Latin initial goes while a single Chinese character
        // stays.
        return word.size() < 2 || std::ranges::find(kTitles, word) != std::end(kTitles);
    });
    std::vector<std::string> names = words;
    std::erase_if(names, [&](const std::string& word) {
        return std::ranges::find(kReasons, word) != std::end(kReasons);
    });
    // "New Phone" would have no words left, so it keeps both. Titles don't come back: "Dr" gives
    // an empty list.
    return names.empty() ? words : names;
}

// "Anna Maria Berg" and "Anna Berg" both give "anna berg". With fewer than two words the look of
// the whole name stands in.
std::string EndsOfName(const std::string& name) {
    const std::vector<std::string> words = NameWords(name);
    return words.size() < 2 ? LookOfName(name) : words.front() + ' ' + words.back();
}

// Typing "jose" finds "José", but whoever types the accent gets only names that have it.
std::string NameAsTyped(const std::string& name, const std::string& typed) {
    return IsAscii(typed) ? WithoutAccents(SmallName(name)) : SmallName(name);
}

// True when the typed text is the end of the name followed by the beginning of an earlier word, as
// in "berg, to" for "Tom Berg".
bool IsTurnedName(const std::string& name, const std::string& typed) {
    constexpr char kSeams[] = " ,";
    if (typed.find_first_of(kSeams) == typed.npos || typed.size() > 2 * name.size() || // as a pasted list
        (typed.find(',') != typed.npos && name.find(',') != name.npos))
        return false;
    const std::string text = SmallName(typed), small = NameAsTyped(BareName(name), typed);
    // The blank in front lets the comparisons below match only at the beginning of a word.
    // Trimming matters as BareName may leave a blank at the end.
    const std::string whole = ' ' + boost::trim_copy(small, std::locale::classic());
    // Tries each seam, since the last name may have several words, as in "van berg tom".
    for (std::size_t seam = text.find_first_of(kSeams); seam != text.npos;
         seam = text.find_first_of(kSeams, seam + 1)) {
        const std::string end = ' ' + text.substr(0, seam);
        const std::size_t next = text.find_first_not_of(kSeams, seam);
        // For "berg, to", " tom berg" has 9 bytes and ends with the 5 of " berg"; " to" is found
        // at 0, before 9 - 5 = 4. When it isn't found, npos fails the same test.
        if (next != text.npos && whole.ends_with(end) &&
            whole.find(' ' + text.substr(next)) < whole.size() - end.size())
            return true;
    }
    return false;
}

bool IsInName(const std::string& name, const std::string& typed) {
    // The second test can add nothing for an ASCII name, so the conversions are spared there.
    return AsciiText::ContainsNoCase(name, typed) ||
           (!IsAscii(name) && NameAsTyped(name, typed).find(SmallName(typed)) != std::string::npos) ||
           IsTurnedName(name, typed);
}

} // namespace Varnu
