#pragma once

#include <boost/function.hpp>

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::PluginNS {

enum class from_type_t { Palette, SystemButton };

// A palette of forty colours below a control. Colours have red in the lowest byte.
class IColorPickerAction {
public:
    // After the palette has closed, and not at all when nothing was picked.
    using Callback = boost::function<void(unsigned int color, from_type_t from)>;

    // `plain` is what the button for "no colour" reports.
    static void Popup(unsigned int plain, ZQ::UI::IUIObject* anchor, const Callback& callback);
};

} // namespace Varnu::PluginNS
