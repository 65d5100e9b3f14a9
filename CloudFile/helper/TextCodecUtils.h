#pragma once

#include "DllUIWrapper/helper/CodecConvertHelper.h"

namespace Varnu {

class TextCodecUtils {
public:
    // A text of the store or of the system, for display. What isn't UTF-8 is left out.
    static std::wstring Guess(const std::string& text) { return CCodecConvertHelper::Utf8ToUnicode(text); }
};

} // namespace Varnu
