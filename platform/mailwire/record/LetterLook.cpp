/*
 * Judges letters by their looks, using ICU's table of confusable characters, and gathers in
 * Letters what kinds a text contains.
 */
#include "platform/mailwire/record/LetterLook.h"

#include <unicode/uspoof.h>

#include <glib.h>

namespace Mailwire {

std::string LookOf(std::string_view character) {
    static USpoofChecker* const table = [] {
        UErrorCode error = U_ZERO_ERROR;
        return uspoof_open(&error);
    }();
    // A look that doesn't fit counts as an error, and the character then stands for itself.
    char look[64];
    UErrorCode error = U_ZERO_ERROR;
    const int length = uspoof_getSkeletonUTF8(table, 0, character.data(), static_cast<int>(character.size()),
                                              look, sizeof look, &error);
    return U_SUCCESS(error) ? std::string(look, length) : std::string(character);
}

void Letters::Add(std::string_view letter) {
    constexpr std::string_view kDotlessI = "\u0131"; // of Turkish, which looks like another
    const gunichar code = g_utf8_get_char(letter.data());
    const GUnicodeScript script = g_unichar_get_script(code);
    const std::string look = code < 0x80 || letter == kDotlessI ? "" : LookOf(letter);
    if (look.size() == 1 && g_ascii_isalpha(look[0]))
        areFalse = true;
    else if (script == G_UNICODE_SCRIPT_LATIN)
        areLatin = true;
    else
        areOthers |= script != G_UNICODE_SCRIPT_COMMON;
    areSmall |= g_unichar_islower(code) != 0;
    areRare |= code > 0x45F;
}

} // namespace Mailwire
