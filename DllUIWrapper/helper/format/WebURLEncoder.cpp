/*
 * Turns bytes into "%" with two hexadecimal digits and back, one byte at a time, so "é" in UTF-8
 * becomes "%C3%A9". Both directions look digits up in one table.
 */
#include "DllUIWrapper/helper/format/WebURLEncoder.h"

#include <string_view>

namespace Varnu {

namespace {

constexpr std::string_view DIGITS = "0123456789ABCDEF";

bool IsUnreserved(unsigned char c) {
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') ||
           std::string_view("-_.!~*'()").find(c) != std::string_view::npos;
}

// As "%" passes, the loose form leaves escapes that are already there and doesn't encode them
// twice.
bool MayStandInUrl(unsigned char c) {
    return c > ' ' && c < 0x80 && std::string_view("\\\"^&`<>[]{}/").find(c) == std::string_view::npos;
}

// -1 for what is no hexadecimal digit.
int DigitValue(char c) {
    // The table has only capitals, so small letters are raised first.
    const std::size_t value = DIGITS.find(c >= 'a' && c <= 'f' ? c - 'a' + 'A' : c);
    return value == std::string_view::npos ? -1 : int(value);
}

} // namespace

std::string CWebURLEncoder::EncodeEx(const std::string& text, bool loose) {
    std::string out;
    for (const char c : std::string_view(text.c_str())) {
        if (loose ? MayStandInUrl(c) : IsUnreserved(c)) {
            out += c;
        } else {
            const auto byte = static_cast<unsigned char>(c);
            out += {'%', DIGITS[byte >> 4], DIGITS[byte & 15]};
        }
    }
    return out;
}

std::string CWebURLEncoder::DecodeEx(const std::string& text, bool plusIsSpace) {
    std::string out;
    for (const char* at = text.c_str(); *at; ++at) {
        if (*at == '+' && plusIsSpace) {
            out += ' ';
        } else if (*at != '%') {
            // A "+" also ends up here unless it stands for a blank.
            out += *at;
        } else if (DigitValue(at[1]) < 0 || DigitValue(at[2]) < 0) {
            // Only the "%" is replaced, and "%4x" gives "?4x". At the end of the text, the NUL
            // counts as no digit, which keeps the second test from reading behind it.
            out += '?';
        } else {
            out += char(DigitValue(at[1]) * 16 + DigitValue(at[2]));
            at += 2;
        }
    }
    return out;
}

} // namespace Varnu
