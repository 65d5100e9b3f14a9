#include "DllUIWrapper/helper/format/NameText.h"

#include <boost/algorithm/string/erase.hpp>
#include <boost/algorithm/string/replace.hpp>
#include <boost/algorithm/string/trim.hpp>

#include <algorithm>

namespace Varnu {

std::string WithoutTurns(std::string text) {
    for (const char* turn : {"\u200e", "\u200f", "\u202a", "\u202b", "\u202c", "\u202d", "\u202e", "\u2066",
                             "\u2067", "\u2068", "\u2069"})
        boost::erase_all(text, turn);
    return text;
}

std::string PlainName(std::string name) {
    for (const char* lineEnd : {"\u0085", "\u2028", "\u2029"})
        boost::replace_all(name, lineEnd, " ");
    std::ranges::replace_if(
        name, [](unsigned char c) { return (c < ' ' && c != '\t') || c == 0x7F; }, ' ');
    return boost::trim_copy(WithoutTurns(std::move(name)), std::locale::classic());
}

} // namespace Varnu
