#include "Postwerk/helper/ReaderName.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/format/WideText.h"

#include <boost/algorithm/string.hpp>

#include <algorithm>

namespace Varnu {

bool NamesReader(const std::string& name) {
    static const std::string reader = Utf8(LangUtils::GetMText("me"));
    std::vector<std::string> names;
    boost::split(names, AsciiText::Lower(name), boost::is_any_of(","));
    return std::ranges::any_of(names, [](const std::string& one) {
        return boost::trim_copy(one, std::locale::classic()) == reader;
    });
}

} // namespace Varnu
