#pragma once

#include <string>

namespace Varnu::UI::Dlg {

class CToastDialog {
public:
    // Shows a text that goes away by itself. Any thread; returns before it shows.
    static void ShowMessage(const std::wstring& text);
};

} // namespace Varnu::UI::Dlg
