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
    for (const char* blank :
         {"\u0085", "\u00a0", "\u2002", "\u2003", "\u2007", "\u2009", "\u2028", "\u2029", "\u202f"})
        boost::replace_all(name, blank, " ");
    for (const char* unseen : {"\u00ad", "\u034f", "\u200b", "\u2060", "\ufeff"})
        boost::erase_all(name, unseen);
    for (const std::string joiner : {"\u200c", "\u200d"}) // which only other letters than ours need
        for (std::size_t at = 0; (at = name.find(joiner, at)) != name.npos;)
            if (at == 0 || !(name[at - 1] & 0x80))
                name.erase(at, joiner.size());
            else
                at += joiner.size();
    std::ranges::replace_if(
        name, [](unsigned char c) { return (c < ' ' && c != '\t') || c == 0x7F; }, ' ');
    return boost::trim_copy(WithoutTurns(std::move(name)), std::locale::classic());
}

} // namespace Varnu
