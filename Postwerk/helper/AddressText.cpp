#include "Postwerk/helper/AddressText.h"

#include "DllUIWrapper/helper/format/Patterns.h"
#include "DllUIWrapper/helper/format/WideText.h"

namespace Varnu {

bool IsAddress(const std::wstring& text) {
    static const boost::wregex pattern(LR"(^\w+.*@\w+[_\-\.\w]*\.\w+$)");
    return Patterns::MatchesWhole(text, pattern);
}

bool IsAddress(const std::string& text) {
    return IsAddress(Wide(text));
}

} // namespace Varnu
