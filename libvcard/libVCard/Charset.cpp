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

std::string ReadChinese(const std::string& file) {
    std::vector<std::string> lines = CutIntoLines(file);
    std::vector<std::string*> unclear;
    int forChinese = 0, against = 0;
    for (std::string& line : lines) {
        if (IsAscii(line) || Varnu::AsciiText::ContainsNoCase(line.substr(0, line.find(':')), "CHARSET="))
            continue;
        const bool isUtf8 = Convert(line, "UTF-8").has_value();
        // Chinese takes three bytes there. What has two may be either.
        if (isUtf8 && std::ranges::any_of(line, [](unsigned char c) { return c >= 0xE0; })) {
            ++against;
            continue;
        }
        unclear.push_back(&line);
        if (!isUtf8)
            ++(Convert(line, "GB2312") ? forChinese : against);
    }
    if (forChinese == 0 || forChinese < against)
        return file;
    for (std::string* line : unclear)
        *line = ToUtf8(*line, "GB2312").value_or(*line);
    return boost::join(lines, "");
}

} // namespace lvc4
