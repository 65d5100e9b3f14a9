#pragma once

#include "DllUIWrapper/controls/BaseControl.h"

namespace Varnu::PluginNS {

// The ground of a list of the main window. A style costs a repaint, so the same one isn't set again.
inline void SetListBackground(const UI::CBaseControl& list, bool empty) {
    const std::string style = empty ? "listview_main_bg_empty" : "listview_main_bg_normal";
    if (ZQ::UI::IUIObject* const table = list.GetControl(); table && style != table->GetStyle())
        table->SetStyle(style.c_str());
}

} // namespace Varnu::PluginNS
