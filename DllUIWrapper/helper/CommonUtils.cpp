#include "DllUIWrapper/helper/CommonUtils.h"

#include "DllUIWrapper/helper/AnyFormatString.h"

#include <boost/algorithm/string.hpp>
#include <boost/lexical_cast/try_lexical_convert.hpp>

#include <vector>

namespace {

// Wide enough for the sum of any two coordinates.
std::int64_t Right(const ZQ::Types::ZQRect& rect) {
    return std::int64_t(rect.x) + rect.width;
}

std::int64_t Bottom(const ZQ::Types::ZQRect& rect) {
    return std::int64_t(rect.y) + rect.height;
}

} // namespace

bool CommonUtils::StringToRect(const std::string& text, ZQ::Types::ZQRect& rect) {
    std::vector<std::string> fields;
    boost::split(fields, text, boost::is_any_of(","));
    if (fields.size() != 4)
        return false;
    int edges[4];
    for (int i = 0; i < 4; ++i) {
        if (!boost::conversion::try_lexical_convert(fields[i], edges[i]))
            return false;
    }
    const auto [left, top, right, bottom] = edges;
    rect = {left, top, int(std::int64_t(right) - left), int(std::int64_t(bottom) - top)};
    return true;
}

std::string CommonUtils::RectToString(const ZQ::Types::ZQRect& rect) {
    return AnyFormatString("%1%,%2%,%3%,%4%", rect.x, rect.y, Right(rect), Bottom(rect));
}

bool CommonUtils::IsInRect(const ZQ::Types::ZQRect& inner, const ZQ::Types::ZQRect& outer) {
    return outer.x <= inner.x && outer.y <= inner.y && Right(outer) >= Right(inner) &&
           Bottom(outer) >= Bottom(inner);
}
