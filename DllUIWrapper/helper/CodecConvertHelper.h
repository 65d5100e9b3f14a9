#pragma once

#include <string>

namespace Varnu {

// Converts between the program's two text forms, UTF-8 and UTF-32. What cannot be converted is dropped. Any
// thread.
class CCodecConvertHelper {
public:
    static std::wstring Utf8ToUnicode(const std::string& text);
    static std::string UnicodeToUtf8(const std::wstring& text);
};

} // namespace Varnu
