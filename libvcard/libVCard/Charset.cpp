#include "libvcard/libVCard/Charset.h"

#include <boost/algorithm/string/predicate.hpp>

#include <iconv.h>

#include <algorithm>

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

} // namespace

std::optional<std::string> ToUtf8(const std::string& text, const std::string& charset) {
    // What is called GB2312 often holds more.
    if (!charset.empty() && !boost::iequals(charset, "UTF-8"))
        return Convert(text, boost::iequals(charset, "GB2312") ? "GB18030" : charset.c_str());
    if (std::ranges::none_of(text, [](char c) { return c & 0x80; }))
        return text;
    for (const char* guess : {"UTF-8", "GB2312", "WINDOWS-1252"})
        if (auto converted = Convert(text, guess))
            return converted;
    return Convert(text, "ISO-8859-1");
}

} // namespace lvc4
