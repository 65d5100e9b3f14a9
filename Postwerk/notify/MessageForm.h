#pragma once

#include "DllUIWrapper/form/XmlForm.h"

namespace Varnu::PluginNS {

// A small window with one text, "msg", above all other windows. It takes no focus and has no task-bar entry.
class CMessageForm : public UI::CXmlFormT<CMessageForm> {
public:
    using CXmlFormT::CXmlFormT;

    // Builds the window and shows it.
    void ShowText(const std::wstring& text);
};

} // namespace Varnu::PluginNS
