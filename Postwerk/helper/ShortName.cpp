#include "Postwerk/helper/ShortName.h"

#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/format/WideText.h"

#include <boost/algorithm/string/trim.hpp>

namespace Varnu {
namespace {

bool IsSmallLetter(wchar_t c) {
    return c >= L'a' && c <= L'z';
}

// Such as "The", "Dr." and the "van" of "van Dyke": alone, they tell of nobody.
bool OnlyLeadsToName(const std::wstring& word, wchar_t next) {
    const std::wstring leading = std::wstring(L" ") + LangUtils::GetMText("words_before_names") + L" ";
    return word.ends_with(L'.') || leading.find(L" " + word + L" ") != leading.npos ||
           (IsSmallLetter(word[0]) && !IsSmallLetter(next));
}

} // namespace

// Before a comma stands the family's name, in one word or several: "van der Berg, Jan".
std::wstring ShortName(const std::wstring& name) {
    const std::size_t sign = name.find_first_of(L",(");
    if (sign != name.npos && sign > 0 && name[sign] == L',')
        return boost::trim_right_copy(name.substr(0, sign));
    const std::size_t blank = name.find(L' ');
    if (blank == name.npos || blank + 1 == name.size())
        return name;
    const std::wstring first = name.substr(0, blank);
    return OnlyLeadsToName(first, name[blank + 1]) ? name : first;
}

std::string ShortName(const std::string& name) {
    return Utf8(ShortName(Wide(name)));
}

} // namespace Varnu
