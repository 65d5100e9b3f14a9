#pragma once

#include "FaceFetch/ImageCallback.h"

namespace Varnu {

// The pictures that come with the program, as PNG files for the screen's scale.
class CAvatarGenerator {
public:
    static wchar_t LetterOf(const std::wstring& displayName, const std::string& email);
    static bool IsPackaged(wchar_t letter) { return letter >= L'A' && letter <= L'Z'; }

    // Any thread. Null when the package is missing, empty when it lacks the picture.
    static image_bytes_t LoadLetterImage(wchar_t letter);
    static image_bytes_t LoadCompanyLogo(const std::string& name);
    // Draws any letter; null when that fails. UI thread.
    static image_bytes_t Generate(const std::wstring& displayName, const std::string& email);
};

} // namespace Varnu
