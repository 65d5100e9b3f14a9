#include "platform/mailwire/record/AddressLook.h"

#include "DllUIWrapper/helper/format/NameText.h"
#include "platform/mailwire/record/LetterLook.h"

#include <boost/algorithm/string.hpp>
#include <glib.h>

#include <algorithm>
#include <memory>
#include <string_view>
#include <utility>

namespace Mailwire {

using Varnu::IsAscii;

namespace {

constexpr std::size_t npos = std::string_view::npos;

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

// Where only the name is shown, it would pass for the sender's address.
bool IsAnotherAddress(std::string name, std::string_view email) {
    boost::trim_if(name, boost::is_any_of("'\"<>()[]"));
    const std::size_t at = name.find('@');
    return at != 0 && at != npos && name.find('.', at) != npos && name.find(' ') == npos &&
           !boost::iequals(name, email, std::locale::classic());
}

// Of another address within a name only that remains by which people would call its owner.
std::string WithoutOtherHosts(std::string_view name, std::string_view email) {
    constexpr std::string_view kEnds = " \t,;:<>()[]\"'";
    std::string rest;
    while (!name.empty()) {
        const std::string_view word = name.substr(0, name.find_first_of(kEnds));
        const std::size_t at = word.find('@', 1);
        const bool isAddress = at != npos && word.find('.', at) != npos;
        rest += isAddress && !boost::iequals(word, email, std::locale::classic()) ? word.substr(0, at) : word;
        name.remove_prefix(word.size());
        rest += name.substr(0, 1);
        name.remove_prefix(std::min<std::size_t>(name.size(), 1));
    }
    return rest;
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

std::string WithPlainSigns(std::string_view text) {
    constexpr gunichar kFirstForm = 0x2000; // before it are only raised ones, as in "M\u00aa"
    std::string plain;
    for (const char* next = text.data(); next < text.data() + text.size();) {
        const char* const end = g_utf8_next_char(next);
        gunichar sign = 0;
        const bool isForm = g_utf8_get_char(next) >= kFirstForm &&
                            g_unichar_fully_decompose(g_utf8_get_char(next), TRUE, &sign, 1) == 1 &&
                            sign < 0x80 && (g_ascii_isalnum(char(sign)) || sign == '@' || sign == '.');
        if (isForm)
            plain += char(sign);
        else if (g_utf8_get_char(next) >= kFirstForm && LookOf({next, end}) == ".")
            plain += '.';
        else
            plain.append(next, end);
        next = end;
    }
    return plain;
}

std::string WithoutOtherAddresses(const std::string& name, std::string_view email) {
    return IsAnotherAddress(name, email) ? "" : WithoutOtherHosts(name, email);
}

} // namespace Mailwire
