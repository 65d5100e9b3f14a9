#include "DllUIWrapper/helper/cipher/Base64.h"

namespace Varnu {

std::string DecodeBase64(const std::string& text) {
    constexpr std::string_view kDigits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    std::string bytes;
    unsigned int bits = 0, count = 0;
    for (std::size_t i = 0; i < text.size() / 4 * 4 && text[i] != '='; ++i) {
        const auto digit = kDigits.find(text[i]);
        if (digit == kDigits.npos)
            return {};
        bits = bits << 6 | unsigned(digit);
        if ((count += 6) >= 8)
            bytes += char(bits >> (count -= 8));
    }
    return bytes;
}

} // namespace Varnu
