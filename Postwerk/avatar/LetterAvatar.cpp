#include "Postwerk/avatar/LetterAvatar.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"

#include <cctype>
#include <clocale>
#include <cstdint>
#include <cwctype>

namespace Varnu::LetterAvatar {

std::wstring LetterOf(const std::string& name, const std::string& address) {
    // The process's own locale may know ASCII alone.
    static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    const std::wstring text = CCodecConvertHelper::Utf8ToUnicode(name.empty() ? address : name);
    if (text.empty())
        return {};
    return {static_cast<wchar_t>(unicode ? towupper_l(text[0], unicode) : std::towupper(text[0]))};
}

std::string ColorOf(const std::string& address) {
    constexpr std::uint32_t kColors = 6, kPrime = 16777619;
    std::uint32_t hash = 2166136261; // FNV-1a: a person keeps the colour from one version to the next
    for (const unsigned char byte : address)
        hash = (hash ^ std::tolower(byte)) * kPrime;
    return "avatar_" + std::to_string((hash >> 8) % kColors + 1);
}

} // namespace Varnu::LetterAvatar
