#pragma once

#include <string>

namespace Varnu {

class ClipboardHelper {
public:
    static void SetText(const std::wstring& text); // UI thread
};

} // namespace Varnu
