#pragma once

#include "DllUIWrapper/helper/CodecConvertHelper.h"

// Short names for code that passes many texts between the stores, which hold UTF-8, and the controls.
namespace Varnu {

inline std::wstring Wide(const std::string& text) {
    return CCodecConvertHelper::Utf8ToUnicode(text);
}

inline std::string Utf8(const std::wstring& text) {
    return CCodecConvertHelper::UnicodeToUtf8(text);
}

} // namespace Varnu
