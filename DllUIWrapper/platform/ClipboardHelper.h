#pragma once

#include <string>

namespace Varnu {

// UI thread.
class ClipboardHelper {
public:
    static void SetText(const std::wstring& text);
    // True, after a message, when the program where something was copied doesn't hand it over.
    static bool IsSilent();
};

} // namespace Varnu
