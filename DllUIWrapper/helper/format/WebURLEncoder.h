#pragma once

#include <string>

namespace Varnu {

// Percent-encoding for URLs. A text ends at its first NUL. Any thread.
class CWebURLEncoder {
public:
    // Leaves only letters, digits and "-_.!~*'()" as they are.
    static std::string Encode(const std::string& text) { return EncodeEx(text, false); }
    // `loose` also leaves what may stand somewhere in a URL, such as "%", "?" or "="; "/" and "&" are
    // encoded.
    static std::string EncodeEx(const std::string& text, bool loose);

    // A "%" without two hexadecimal digits behind it becomes "?".
    static std::string Decode(const std::string& text) { return DecodeEx(text, false); }
    static std::string DecodeEx(const std::string& text, bool plusIsSpace);
};

} // namespace Varnu
