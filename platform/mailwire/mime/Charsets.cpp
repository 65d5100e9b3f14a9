#include "DllUIWrapper/helper/format/NameText.h"
#include "platform/mailwire/mime/Decoding.h"
#include "platform/mailwire/mime/Gmime.h"

#include <unicode/ucnv.h>
#include <unicode/ucnv_cb.h>
#include <unicode/unistr.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>
#include <set>

namespace Mailwire {

namespace {

constexpr const char* kUtf8 = "UTF-8";
constexpr const char* kWestern = "windows-1252";
constexpr std::size_t kLongestLabel = 50;

// Senders name a standard and write in the larger set that their system has made of it. Null: the name tells
// nothing, as servers also give it to mail without one.
constexpr std::pair<const char*, const char*> kMeant[] = {
    {"US-ASCII", nullptr},
    {"ISO-8859-1", kWestern},
    {"ISO-8859-9", "windows-1254"},
    {"ISO-8859-11", "windows-874"},
    {"TIS-620", "windows-874"},
    {"GB2312", "gb18030"},
    {"GBK", "gb18030"},
    {"GB_2312-80", "gb18030"},
    {"x-gbk", "gb18030"},
    {"EUC-KR", "windows-949"},
    {"ks_c_5601-1987", "windows-949"},
    {"Big5", "Big5-HKSCS"},
    {"cp949", "windows-949"},
    {"UTF-16", "UTF-16LE"},
    {"unicode", "UTF-16LE"},
};

// The library's own name, null for a label that it doesn't know. No other is ever opened.
const char* Canonical(const char* label) {
    UErrorCode error = U_ZERO_ERROR;
    const char* name = ucnv_getAlias(label, 0, &error);
    return U_SUCCESS(error) ? name : nullptr;
}

const char* ConverterOf(const std::string& label) {
    if (label.empty() || label.size() > kLongestLabel)
        return nullptr;
    const char* const name = Canonical(label.c_str());
    for (const auto& [named, meant] : kMeant) {
        const char* const other = name ? Canonical(named) : nullptr;
        if (ucnv_compareNames(label.c_str(), named) == 0 || (other && std::strcmp(name, other) == 0))
            return meant;
    }
    return name;
}

void ReplaceDamage(const void*, UConverterToUnicodeArgs* arguments, const char*, int32_t,
                   UConverterCallbackReason reason, UErrorCode* error) {
    if (reason > UCNV_IRREGULAR)
        return;
    *error = U_ZERO_ERROR;
    if (reason < UCNV_IRREGULAR) // which is between two pieces of Japanese text
        ucnv_cbToUWriteUChars(arguments, u"\uFFFD", 1, 0, error);
}

// Empty where the library lacks the converter's data.
std::optional<std::string> Convert(std::string_view text, const char* converter) {
    UErrorCode error = U_ZERO_ERROR;
    const icu::LocalUConverterPointer from(ucnv_open(converter, &error)), to(ucnv_open(kUtf8, &error));
    ucnv_setToUCallBack(from.getAlias(), ReplaceDamage, nullptr, nullptr, nullptr, &error);
    if (U_FAILURE(error))
        return std::nullopt;
    std::string converted;
    const char* next = text.data();
    UChar pivot[1024], *pivotNext = pivot, *pivotEnd = pivot;
    do {
        char block[4096], *end = block;
        error = U_ZERO_ERROR;
        ucnv_convertEx(to.getAlias(), from.getAlias(), &end, std::end(block), &next,
                       text.data() + text.size(), pivot, &pivotNext, &pivotEnd, std::end(pivot), false, true,
                       &error);
        converted.append(block, end);
    } while (error == U_BUFFER_OVERFLOW_ERROR);
    return converted;
}

std::string WithoutNul(std::string text) {
    if (text.find('\0') != text.npos)
        std::erase(text, '\0');
    return text;
}

bool Is(const char* converter, const char* other) {
    const char *const name = Canonical(converter), *const its = Canonical(other);
    return name && its && std::strcmp(name, its) == 0;
}

// Those beyond ASCII near the beginning of a valid text.
std::set<gunichar> SignsOf(std::string_view text) {
    std::set<gunichar> signs;
    const char* const end = text.data() + text.size();
    int left = 1000;
    for (const char* next = text.data(); next < end && left > 0; next = g_utf8_next_char(next))
        if (*next & 0x80) {
            signs.insert(g_utf8_get_char(next));
            --left;
        }
    return signs;
}

bool Has(UConverter* converter, gunichar sign) {
    UErrorCode error = U_ZERO_ERROR;
    char bytes[20];
    const icu::UnicodeString text(static_cast<UChar32>(sign));
    ucnv_fromUChars(converter, bytes, sizeof bytes, text.getBuffer(), text.length(), &error);
    return U_SUCCESS(error);
}

// As in "Höhe" or "à", not in "ECRÃ…", which is valid UTF-8, too.
bool StandsAmongSmallLetters(std::string_view text) {
    const std::size_t start = std::ranges::find_if(text, [](char c) { return c & 0x80; }) - text.begin();
    const std::size_t end = g_utf8_next_char(text.data() + start) - text.data();
    const char before = start > 0 ? text[start - 1] : '.', after = end < text.size() ? text[end] : '.';
    return before == ' ' || g_ascii_islower(before) || g_ascii_islower(after);
}

// Programs write UTF-8 and go on naming the set of their language, or the Western one for any. In each set
// some words are valid UTF-8 as well, such as "PAMÄŤ", "책" or "ТОЧНЫЙ", but then of signs that it lacks.
bool IsSurelyUtf8(std::string_view text, const char* converter) {
    if (Varnu::IsAscii(text) || !g_utf8_validate_len(text.data(), text.size(), nullptr))
        return false;
    const std::set<gunichar> signs = SignsOf(text);
    if (signs.size() > 1 && (Is(converter, kWestern) || Is(converter, "ISO-8859-15")))
        return true;
    UErrorCode error = U_ZERO_ERROR;
    const icu::LocalUConverterPointer to(ucnv_open(converter, &error));
    ucnv_setFromUCallBack(to.getAlias(), UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &error);
    if (U_FAILURE(error))
        return false;
    const bool isOfPairs = ucnv_getMaxCharSize(to.getAlias()) > 1; // any letter of two bytes could be one
    const std::size_t known = std::ranges::count_if(
        signs, [&](gunichar sign) { return (!isOfPairs || sign > 0x7FF) && Has(to.getAlias(), sign); });
    if (signs.size() == 1)
        return known == 1 && !isOfPairs && StandsAmongSmallLetters(text);
    return known > 1 && known * 2 > signs.size();
}

// Takes the valid UTF-8 off the text's beginning.
std::string_view TakeValid(std::string_view& text) {
    const char* end = nullptr;
    g_utf8_validate_len(text.data(), text.size(), &end);
    const std::string_view valid = text.substr(0, end - text.data());
    text.remove_prefix(valid.size());
    return valid;
}

struct Census {
    std::size_t letters = 0; // beyond ASCII
    std::size_t badBytes = 0;
};

Census TakeCensus(std::string_view text) {
    Census census;
    for (;; text.remove_prefix(1), ++census.badBytes) {
        census.letters += std::ranges::count_if(TakeValid(text), [](unsigned char c) { return c >= 0xC0; });
        if (text.empty())
            return census;
    }
}

// UTF-8 with some Western bytes in it, as a list's footer leaves it.
std::string ConvertMixed(std::string_view text) {
    static const auto& letters = *[] { // never destroyed: a mail thread may still read while the program ends
        auto* const made = new std::array<std::string, 128>;
        for (int i = 0; i < 128; ++i)
            (*made)[i] = Convert(std::string(1, static_cast<char>(128 + i)), kWestern).value_or("\uFFFD");
        return made;
    }();
    std::string converted;
    for (;; text.remove_prefix(1)) {
        converted += TakeValid(text);
        if (text.empty())
            return converted;
        converted += letters[text.front() & 127];
    }
}

// Old Chinese programs don't say what they write in, above all not in a header. Two of the common signs in a
// row are four letters that no Western word has, nor a line that is made of one letter.
bool IsChinese(std::string_view text) {
    const auto isCommon = [&](std::size_t at) {
        const unsigned char first = text[at], second = text[at + 1];
        return first >= 0xB0 && first <= 0xD7 && second > 0xA0 && second != first;
    };
    for (std::size_t i = 0; i + 4 <= text.size(); ++i) {
        if (isCommon(i) && isCommon(i + 2))
            return true;
    }
    return false;
}

// In no Western text do all letters beyond ASCII stand in pairs.
bool HasOnlyPairs(std::string_view text) {
    for (std::size_t i = 0; i < text.size(); ++i) {
        if ((text[i] & 0x80) == 0)
            continue;
        const unsigned char first = text[i], second = ++i < text.size() ? text[i] : 0;
        if (first <= 0xA0 || second <= 0xA0)
            return false;
    }
    return true;
}

// A few of its names are valid UTF-8, too: "姚远" would be two letters that no language has together.
bool IsChineseByChance(std::string_view text) {
    return IsChinese(text) && std::ranges::none_of(text, [](unsigned char c) {
               return (c >= 0x80 && c <= 0xA0) || c >= 0xE0; // as in other names in UTF-8
           });
}

std::string FromUtf8(std::string text, bool isDeclared, bool isAmongChinese = false) {
    const bool isUtf8 = g_utf8_validate_len(text.data(), text.size(), nullptr);
    if (isUtf8 && isAmongChinese && IsChineseByChance(text))
        return Convert(text, "gb18030").value_or(text);
    if (isUtf8 && text.find("\x1b$B") != text.npos) // old Japanese programs don't say so
        return Convert(text, "ISO-2022-JP").value_or(text);
    if (isUtf8)
        return text;
    text = WithoutNul(std::move(text));
    const Census census = TakeCensus(text);
    const bool isOld = census.letters < census.badBytes;
    const bool isChinese = isOld && (isAmongChinese || IsChinese(text));
    std::optional<std::string> converted;
    if (isDeclared && census.letters > 0 && !isChinese)
        converted = Convert(text, kUtf8);
    else if (isOld)
        converted = Convert(text, isChinese ? "gb18030" : kWestern);
    return converted ? *std::move(converted) : ConvertMixed(text);
}

// Where these are named, a header tells more by its bytes: any program names the first, and Chinese names may
// be valid UTF-8.
bool TellsNothingOfHeaders(const char* converter) {
    return !Canonical(converter) || Is(converter, kWestern) || Is(converter, "gb18030");
}

// Nobody writes the controls above ASCII. Where they come out, the text is in the larger set of a system,
// with its dashes and quotation marks.
bool HasDamage(std::string_view converted) {
    for (std::size_t i = converted.find('\xC2'); i != converted.npos; i = converted.find('\xC2', i + 1)) {
        if (static_cast<unsigned char>(converted[i + 1]) < 0xA0)
            return true;
    }
    return converted.find("\uFFFD") != converted.npos;
}

// With the same letters, nearly all at the same places.
const char* LargerSetOf(const char* converter) {
    static constexpr std::pair<const char*, const char*> kLarger[] = {
        {"ISO-8859-2", "windows-1250"}, {"ISO-8859-7", "windows-1253"}, {"ISO-8859-8", "windows-1255"}};
    const auto found =
        std::ranges::find_if(kLarger, [&](const auto& pair) { return Is(converter, pair.first); });
    return found != std::end(kLarger) ? found->second : nullptr;
}

// How many bytes of a text's beginning may be signs beyond ASCII. The second half of a Chinese or Japanese
// one may look like a letter, or like a backslash that says nothing.
std::size_t LengthOfSigns(std::string_view text) {
    const auto isHalf = [&](std::size_t at) {
        const char next = at + 1 < text.size() ? text[at + 1] : '"';
        return text[at] > '@' && text[at] != ']' && (text[at] != '\\' || !g_ascii_ispunct(next));
    };
    std::size_t length = 0;
    while (length < text.size() && ((text[length] & 0x80) || (length > 0 && isHalf(length))))
        ++length;
    return length;
}

// No letter may become a sign that separates names and addresses, nor take one in.
bool KeepsAscii(std::string_view text, std::string_view converted) {
    for (;; text.remove_prefix(1), converted.remove_prefix(1)) {
        text.remove_prefix(LengthOfSigns(text));
        converted.remove_prefix(LengthOfSigns(converted));
        if (text.empty() || converted.empty() || text.front() != converted.front())
            return text.empty() && converted.empty();
    }
}

} // namespace

std::string ToUtf8(std::string text, const std::string& charset) {
    static constexpr std::pair<std::string_view, const char*> kMarks[] = {
        {"\xEF\xBB\xBF", kUtf8}, {"\xFF\xFE", "UTF-16LE"}, {"\xFE\xFF", "UTF-16BE"}};
    const auto mark = std::ranges::find_if(kMarks, [&](const auto& m) { return text.starts_with(m.first); });
    const char* converter = kUtf8;
    if (mark != std::end(kMarks)) {
        text.erase(0, mark->first.size());
        converter = mark->second;
    } else if (g_ascii_strcasecmp(charset.c_str(), kUtf8) != 0) {
        converter = ConverterOf(charset);
    }
    if (!converter || std::strcmp(converter, kUtf8) == 0 ||
        (mark == std::end(kMarks) && IsSurelyUtf8(text, converter)))
        return FromUtf8(std::move(text), converter != nullptr);
    if (Is(converter, kWestern) && HasOnlyPairs(text) && IsChinese(text))
        converter = "gb18030";
    std::optional<std::string> converted = Convert(text, converter);
    return FromUtf8(converted ? *std::move(converted) : std::move(text), false);
}

std::string ToValidUtf8(std::string text, bool isAmongChinese) {
    return FromUtf8(std::move(text), false, isAmongChinese);
}

std::string ReadLinesAsText(std::string_view lines, const std::string& charset) {
    const char* const converter = Varnu::IsAscii(lines) ? nullptr : ConverterOf(charset);
    bool fits = converter && !TellsNothingOfHeaders(converter);
    std::string written, read;
    while (!lines.empty() && !lines.starts_with("\r\n") && !lines.starts_with('\n')) {
        const std::string_view line = lines.substr(0, std::min(lines.find('\n'), lines.size() - 1) + 1);
        lines.remove_prefix(line.size());
        written += line;
        const Census census = fits ? TakeCensus(line) : Census();
        if (census.letters >= census.badBytes) {
            read += line;
            continue;
        }
        std::optional<std::string> converted = Convert(line, converter);
        const char* const larger = converted && HasDamage(*converted) ? LargerSetOf(converter) : nullptr;
        if (larger)
            converted = Convert(line, larger);
        fits = converted && !HasDamage(*converted) && KeepsAscii(line, *converted);
        read += converted.value_or("");
    }
    return fits ? read : written;
}

bool IsOldChinese(std::string_view text) {
    const Census census = TakeCensus(text);
    return census.letters < census.badBytes && IsChinese(text);
}

} // namespace Mailwire
