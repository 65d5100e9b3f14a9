#pragma once

#include <string>

namespace Varnu::PluginNS {

enum toast_icon_type_t : int { toast_icon_none };

class IToastFormAction {
public:
    // Shows the text in a small window of its own that takes no focus and closes by itself. UI thread.
    static void Show(const std::wstring& text, int displayMs, toast_icon_type_t icon = toast_icon_none);
};

} // namespace Varnu::PluginNS
