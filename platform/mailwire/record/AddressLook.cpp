#include "platform/mailwire/record/AddressLook.h"

#include "DllUIWrapper/helper/format/NameText.h"
#include "platform/mailwire/record/LetterLook.h"

#include <glib.h>

#include <algorithm>
#include <memory>
#include <string_view>
#include <utility>

namespace Mailwire {

using Varnu::IsAscii;

namespace {

std::string WithMarks(std::string_view text) {
    std::string marked;
    for (const char c : text)
        if (IsAscii({&c, 1}))
            marked += c;
        else if ((c & 0xC0) != 0x80) // once for each character
            marked += "\ufffd";
    return marked;
}

// Han letters look like no others.
bool HasOnlyHanBesidesAscii(std::string_view text) {
    return std::ranges::all_of(text, [](char c) {
        const unsigned char byte = c;
        return byte < 0xC0 || (byte >= 0xE4 && byte <= 0xE9);
    });
}

// Whether a text looks Latin, but has letters of another alphabet among its own. Where all of them are of the
// other one, it may be a name.
bool PassesForLatin(const std::string& text) {
    Letters letters;
    for (const char* next = text.c_str(); *next;) {
        const char* const sign = std::exchange(next, g_utf8_next_char(next));
        if (g_unichar_isalpha(g_utf8_get_char(sign)))
            letters.Add({sign, next});
    }
    return letters.areLatin && letters.areFalse && !letters.areOthers;
}

} // namespace

std::string WithPlainHost(const std::string& address) {
    const std::size_t start = IsAscii(address) ? 0 : address.rfind('@') + 1;
    const std::unique_ptr<char, decltype(&g_free)> host(
        start ? g_hostname_to_ascii(address.c_str() + start) : nullptr, g_free);
    return host ? address.substr(0, start) + host.get() : address;
}

std::string WithoutDisguise(std::string email, bool isSender) {
    if (IsAscii(email))
        return email;
    if (std::string plain = Varnu::PlainName(email); plain != email) {
        // People paste addresses with unseen signs around them. Only without these does an answer arrive.
        const bool isPasted = !isSender && !plain.empty() && email.find(plain) != email.npos;
        if (!isPasted)
            return WithMarks(email);
        email = std::move(plain);
    }
    const std::size_t start = email.rfind('@') + 1;
    if (start == 0) // a user of the sender's own host
        return email;
    std::string user = email.substr(0, start);
    if (PassesForLatin(user))
        user = WithMarks(user);
    const std::string host = email.substr(start);
    if (HasOnlyHanBesidesAscii(host) || std::ranges::none_of(host, [](char c) { return g_ascii_isalpha(c); }))
        return user + host;
    const std::string plain = WithPlainHost(email).substr(start);
    const bool isForeign = IsAscii(plain) && plain.find("xn--") != plain.npos;
    return user + (isForeign ? plain : WithMarks(host));
}

} // namespace Mailwire
