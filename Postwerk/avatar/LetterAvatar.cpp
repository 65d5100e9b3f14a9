/*
 * Reduces a name or address to one capital letter, and the letter to the name of its colour, so
 * that the same letter gets the same colour wherever it is drawn.
 */
#include "Postwerk/avatar/LetterAvatar.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "FaceFetch/IFaceFetch.h"

#include <clocale>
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

// The letter may be empty: index 0 of an empty string reads its closing null character.
std::string ColorOf(const std::wstring& letter) {
    return "avatar_" + std::to_string(AvatarColorOf(letter[0]));
}

} // namespace Varnu::LetterAvatar
