/*
 * Converts folder names with GLib between UTF-8 and the form that IMAP commands carry. Encoding
 * copies printable ASCII, writes "&" as "&-" and turns each run of other characters into base64
 * between "&" and "-"; decoding looks for these marks and undoes it. Names are made valid UTF-8
 * before they are encoded, as the conversion to UTF-16 needs that, and after they are decoded.
 */
#include "platform/mailwire/imap/FolderName.h"

#include <glib.h>

#include <algorithm>
#include <memory>

namespace Mailwire {

namespace {

template <class T>
struct FreeGlib {
    void operator()(T* memory) const { g_free(memory); }
};
template <class T>
using GlibPtr = std::unique_ptr<T, FreeGlib<T>>;

// Also false for the bytes of longer UTF-8 characters, whether char is signed, which makes them
// negative, or not.
bool IsPlain(char c) {
    return c >= 0x20 && c <= 0x7e;
}

// UTF-8 to the base64 of big-endian UTF-16, with IMAP's "," in place of "/".
std::string Shift(const std::string& text) {
    glong count = 0;
    const GlibPtr<gunichar2> units(
        g_utf8_to_utf16(text.data(), static_cast<glong>(text.size()), nullptr, &count, nullptr));
    std::transform(units.get(), units.get() + count, units.get(),
                   [](gunichar2 unit) { return GUINT16_TO_BE(unit); });
    const GlibPtr<char> base64(
        g_base64_encode(reinterpret_cast<const guchar*>(units.get()), count * sizeof(gunichar2)));
    std::string shifted = base64.get();
    // Modified UTF-7 has no padding: "ü" is the bytes 00 FC, in base64 "APw=", and is written as
    // "APw".
    shifted.erase(shifted.find_last_not_of('=') + 1);
    std::replace(shifted.begin(), shifted.end(), '/', ',');
    return shifted;
}

std::string Unshift(std::string shifted) {
    std::replace(shifted.begin(), shifted.end(), ',', '/');
    // Puts the padding back: three characters get one "=". The outer remainder keeps a full group
    // of four from getting four more.
    shifted.append((4 - shifted.size() % 4) % 4, '=');
    gsize length = 0;
    const GlibPtr<guchar> bytes(g_base64_decode(shifted.c_str(), &length));
    auto* units = reinterpret_cast<gunichar2*>(bytes.get());
    // An odd byte at the end is left out.
    const auto count = static_cast<glong>(length / sizeof(gunichar2));
    std::transform(units, units + count, units, [](gunichar2 unit) { return GUINT16_FROM_BE(unit); });
    const GlibPtr<char> text(g_utf16_to_utf8(units, count, nullptr, nullptr, nullptr));
    // GLib gives null for broken UTF-16, such as half a surrogate pair; the run is then dropped.
    return text ? text.get() : "";
}

} // namespace

std::string EncodeFolderName(const std::string& name) {
    const GlibPtr<char> valid(g_utf8_make_valid(name.data(), static_cast<gssize>(name.size())));
    const std::string text = valid.get();
    std::string encoded;
    for (auto next = text.begin(); next != text.end();) {
        const auto plainEnd =
            std::find_if_not(next, text.end(), [](char c) { return IsPlain(c) && c != '&'; });
        encoded.append(next, plainEnd);
        next = plainEnd;
        if (next != text.end() && *next == '&') {
            encoded += "&-";
            ++next;
            continue;
        }
        // Stops at "&" too, which is plain, so that the next turn writes it as "&-". "Müll & Co"
        // becomes "M&APw-ll &- Co".
        const auto specialEnd = std::find_if(next, text.end(), IsPlain);
        if (specialEnd != next)
            encoded += '&' + Shift(std::string(next, specialEnd)) + '-';
        next = specialEnd;
    }
    return encoded;
}

std::string DecodeFolderName(const std::string& rawName) {
    std::string decoded;
    for (std::size_t next = 0; next < rawName.size();) {
        const std::size_t open = std::min(rawName.find('&', next), rawName.size());
        decoded.append(rawName, next, open - next);
        const std::size_t close = rawName.find('-', open);
        // Without an end mark the rest is kept as written. That also covers a name without a
        // further "&", where open is the size and nothing is left to add.
        if (close == std::string::npos) {
            decoded.append(rawName, open);
            break;
        }
        decoded += close == open + 1 ? "&" : Unshift(rawName.substr(open + 1, close - open - 1));
        next = close + 1;
    }
    const GlibPtr<char> valid(g_utf8_make_valid(decoded.data(), static_cast<gssize>(decoded.size())));
    return valid.get();
}

} // namespace Mailwire
