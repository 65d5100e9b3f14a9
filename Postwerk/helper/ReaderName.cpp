#include "Postwerk/helper/ReaderName.h"

#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "DllUIWrapper/helper/format/WideText.h"

#include <boost/algorithm/string.hpp>

#include <algorithm>

namespace Varnu {

bool NamesReader(const std::string& name) {
    static const auto reader = WordsOf(LookOfName(Utf8(LangUtils::GetMText("me"))));
    std::vector<std::string> names;
    boost::split(names, name, boost::is_any_of(",;"));
    return std::ranges::any_of(names,
                               [](const std::string& one) { return WordsOf(LookOfName(one)) == reader; });
}

} // namespace Varnu
