#include "VCalendarLib/CalStringUtils.h"

#include "DllUIWrapper/helper/format/ContentLineText.h"

#include <boost/algorithm/string/predicate.hpp>

namespace Varnu::ICNS {

void CalStringUtils::RemoveRN(std::string& text) {
    text = ContentLineText::Unescape(text);
}

void CalStringUtils::RemoveRNAndMailTo(std::string& text) {
    static const std::string kMailTo = "mailto:";
    RemoveRN(text);
    if (boost::istarts_with(text, kMailTo))
        text.erase(0, kMailTo.size());
}

} // namespace Varnu::ICNS
