/*
 * Turns each three bytes into four digits of 6 bits and back, with a digit's value being its place
 * in one table.
 */
#include "DllUIWrapper/helper/cipher/Base64.h"

namespace Varnu {

namespace {

constexpr std::string_view kDigits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

} // namespace

std::string EncodeBase64(const std::string& bytes) {
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (std::size_t i = 0; i < bytes.size(); i += 3) {
        const auto byte = [&](std::size_t at) { return at < bytes.size() ? (unsigned char)(bytes[at]) : 0u; };
        const unsigned int bits = byte(i) << 16 | byte(i + 1) << 8 | byte(i + 2);
        // A group of n bytes needs n + 1 digits: for a single byte, digits 0 and 1 pass the test
        // and the other two become '='.
        for (std::size_t digit = 0; digit < 4; ++digit)
            text += i + digit <= bytes.size() ? kDigits[bits >> (18 - 6 * digit) & 63] : '=';
    }
    return text;
}

std::string DecodeBase64(const std::string& text) {
    std::string bytes;
    unsigned int bits = 0, count = 0;
    for (std::size_t i = 0; i < text.size() / 4 * 4 && text[i] != '='; ++i) {
        const auto digit = kDigits.find(text[i]);
        if (digit == kDigits.npos)
            return {};
        bits = bits << 6 | unsigned(digit);
        // The count runs 6, 12 to 4, 10 to 2, 8 to 0, so four digits give three bytes. The cast
        // drops older bits.
        if ((count += 6) >= 8)
            bytes += char(bits >> (count -= 8));
    }
    return bytes;
}

} // namespace Varnu
