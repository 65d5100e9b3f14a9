/*
 * Undoes the encodings in which mail bytes travel: base64, quoted-printable and marked hexadecimal
 * pairs. DecodeTransfer picks a decoder by the encoding's name, while header code calls
 * DecodeBase64 and DecodeEscapes directly for encoded words. None of them reports an error: a
 * broken escape stays in the output as it was written, and a stray character in base64 is passed
 * over. Calls share nothing but a constant table.
 */
#include "platform/mailwire/mime/Decoding.h"

#include "platform/mailwire/mime/Gmime.h"

#include <array>

namespace Mailwire {

namespace {

// Has an entry for each value of a byte, so a lookup needs no range check; -1 marks what is no
// digit.
constexpr auto kBase64Digits = [] {
    std::array<signed char, 256> digits{};
    digits.fill(-1);
    signed char value = 0;
    for (const char c : std::string_view("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"))
        digits[c] = value++;
    return digits;
}();

// The byte that two hexadecimal digits stand for, or -1.
int ReadHex(const char* next, const char* end) {
    const int high = end - next >= 2 ? g_ascii_xdigit_value(next[0]) : -1;
    const int low = high >= 0 ? g_ascii_xdigit_value(next[1]) : -1;
    return low >= 0 ? high * 16 + low : -1;
}

std::string DecodeQuotedPrintable(std::string_view text) {
    // Decoding never lengthens the text, so this buffer can't overflow; the resize at the end cuts
    // what stayed unused.
    std::string bytes(text.size(), '\0');
    char* out = bytes.data();
    for (const char *next = text.data(), *end = next + text.size(); next < end;) {
        const char c = *next++;
        if (const int byte = c == '=' ? ReadHex(next, end) : -1; byte >= 0) {
            *out++ = static_cast<char>(byte);
            next += 2;
            continue;
        }
        // An equals sign at a line's end, even with blanks after it, joins two lines: "ab= \r\ncd"
        // gives "abcd". Before anything else, as in "=zz", it is kept.
        const char* lineEnd = next;
        while (c == '=' && lineEnd < end && (*lineEnd == ' ' || *lineEnd == '\t' || *lineEnd == '\r'))
            ++lineEnd;
        if (c == '=' && (lineEnd == end || *lineEnd == '\n'))
            next = lineEnd + (lineEnd < end ? 1 : 0);
        else
            *out++ = c;
    }
    bytes.resize(out - bytes.data());
    return bytes;
}

} // namespace

// Padding may be missing, or stand between pieces; what follows it and is no base64 is a list's footer.
std::string DecodeBase64(std::string_view text) {
    // Four digits make three bytes, and the last three cover a remainder: 7 digits give 5 bytes,
    // and there is room for 6.
    std::string bytes(text.size() / 4 * 3 + 3, '\0');
    char* out = bytes.data();
    const signed char* const digits = kBase64Digits.data();
    unsigned bits = 0;
    int count = 0;
    bool isPadded = false;
    for (const char *next = text.data(), *end = next + text.size(); next < end; ++next) {
        if (const int digit = digits[static_cast<unsigned char>(*next)]; digit >= 0) {
            // Older bits may run off the top, as fewer than 8 are ever pending. In "TWE=" the
            // digits leave 6, then 4, then 2 bits over, after two bytes.
            bits = bits << 6 | digit;
            if ((count += 6) >= 8)
                *out++ = static_cast<char>(bits >> (count -= 8));
        } else if (*next == '=') {
            // Bits left over are only filling. Dropping them lets a piece that follows the padding
            // start on a byte of its own.
            count = 0;
            isPadded = true;
        } else if (isPadded && !g_ascii_isspace(*next)) {
            break;
        }
    }
    bytes.resize(out - bytes.data());
    return bytes;
}

std::string DecodeEscapes(std::string_view text, char mark) {
    std::string bytes;
    for (const char *next = text.data(), *end = next + text.size(); next < end; ++next) {
        // Without two digits behind it the mark stands for itself: "=41" becomes "A", but "=4"
        // stays.
        const int byte = *next == mark ? ReadHex(next + 1, end) : -1;
        bytes += byte >= 0 ? static_cast<char>(byte) : *next;
        next += byte >= 0 ? 2 : 0;
    }
    return bytes;
}

std::string DecodeTransfer(std::string_view bytes, const std::string& encoding) {
    const std::string name = Lower(encoding);
    if (name == "base64")
        return DecodeBase64(bytes);
    return name == "quoted-printable" ? DecodeQuotedPrintable(bytes) : std::string(bytes);
}

} // namespace Mailwire
