#include "libvcard/libVCard/Charset.h"

#include "DllUIWrapper/helper/AsciiText.h"

#include <boost/algorithm/string/join.hpp>
#include <boost/algorithm/string/predicate.hpp>

#include <iconv.h>

#include <algorithm>
#include <string_view>
#include <vector>

namespace lvc4 {
namespace {

std::optional<std::string> Convert(std::string text, const char* charset) {
    const iconv_t converter = iconv_open("UTF-8", charset);
    if (converter == reinterpret_cast<iconv_t>(-1))
        return std::nullopt;
    std::string converted(text.size() * 4, '\0');
    char *in = text.data(), *out = converted.data();
    std::size_t inLeft = text.size(), outLeft = converted.size();
    const bool whole = iconv(converter, &in, &inLeft, &out, &outLeft) != std::size_t(-1);
    iconv_close(converter);
    converted.resize(converted.size() - outLeft);
    return whole ? std::optional(converted) : std::nullopt;
}

bool IsAscii(std::string_view text) {
    return std::ranges::none_of(text, [](char c) { return c & 0x80; });
}

// Each with those that continue it.
std::vector<std::string> CutIntoLines(const std::string& file) {
    std::vector<std::string> lines;
    for (std::size_t begin = 0, end = 0; begin < file.size(); begin = end) {
        do
            end = std::min(file.find('\n', end), file.size() - 1) + 1;
        while (end < file.size() && (file[end] == ' ' || file[end] == '\t'));
        lines.push_back(file.substr(begin, end - begin));
    }
    return lines;
}

// Two of the common signs in a row are four letters that no Western word has.
bool IsSurelyChinese(std::string_view text) {
    const auto isCommon = [&](std::size_t at) {
        const unsigned char first = text[at], second = text[at + 1];
        return first >= 0xB0 && first <= 0xD7 && second > 0xA0 && second != first;
    };
    for (std::size_t i = 0; i + 4 <= text.size(); ++i)
        if (isCommon(i) && isCommon(i + 2))
            return true;
    return false;
}

// Two letters beyond ASCII within a word, as in "Größer", could be one Chinese sign.
bool HasWesternWord(std::string_view text) {
    const auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
    for (std::size_t i = 0; i + 4 <= text.size(); ++i)
        if (isLetter(text[i]) && !IsAscii(text.substr(i + 1, 1)) && !IsAscii(text.substr(i + 2, 1)) &&
            isLetter(text[i + 3]))
            return true;
    return false;
}

} // namespace

std::optional<std::string> ToUtf8(const std::string& text, const std::string& charset) {
    // What is called GB2312 often holds more.
    if (!charset.empty() && !boost::iequals(charset, "UTF-8"))
        return Convert(text, boost::iequals(charset, "GB2312") ? "GB18030" : charset.c_str());
    if (IsAscii(text))
        return text;
    for (const char* guess : {"UTF-8", "GB2312", "WINDOWS-1252"})
        if (auto converted = Convert(text, guess))
            return converted;
    return Convert(text, "ISO-8859-1");
}

std::string FileToUtf8(const std::string& file) {
    std::vector<std::string> lines = CutIntoLines(file);
    std::vector<std::string*> unclear, old; // the latter are no UTF-8
    int chinese = 0, western = 0, utf8 = 0;
    for (std::string& line : lines) {
        if (IsAscii(line) || Varnu::AsciiText::ContainsNoCase(line.substr(0, line.find(':')), "CHARSET="))
            continue;
        const bool isUtf8 = Convert(line, "UTF-8").has_value();
        // Chinese takes three bytes there. What has two may be either.
        if (isUtf8 && std::ranges::any_of(line, [](unsigned char c) { return c >= 0xE0; })) {
            ++utf8;
            continue;
        }
        unclear.push_back(&line);
        if (isUtf8)
            continue;
        if (IsSurelyChinese(line)) {
            ++chinese;
            continue;
        }
        old.push_back(&line);
        western += HasWesternWord(line) || !Convert(line, "GB2312");
    }
    constexpr int kMostOthers = 4; // for each that is surely Chinese; cards of several people may be one file
    const bool isChinese = chinese > 0 && western + utf8 <= kMostOthers * chinese;
    if (!isChinese && 2 * western <= int(old.size())) // the others may be short Chinese names
        return file;
    for (std::string* line : isChinese ? unclear : old)
        *line = ToUtf8(*line, isChinese ? "GB2312" : "WINDOWS-1252").value_or(*line);
    return boost::join(lines, "");
}

} // namespace lvc4
