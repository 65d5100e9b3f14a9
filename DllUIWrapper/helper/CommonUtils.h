#pragma once

#include "platform/viewkit/Types.h"

#include <string>

// Rectangles as the text "left,top,right,bottom", the form in which window positions are stored.
class CommonUtils {
public:
    // False, with `rect` as it was, when the text isn't four whole numbers.
    static bool StringToRect(const std::string& text, ZQ::Types::ZQRect& rect);
    static std::string RectToString(const ZQ::Types::ZQRect& rect);

    // Touching edges count as inside.
    static bool IsInRect(const ZQ::Types::ZQRect& inner, const ZQ::Types::ZQRect& outer);
};
