/*
 * Declares a pop-up that gets both switches ready-made, ties them to controls in BuildUI and
 * closes when it loses the focus.
 */
#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/form/PopupBaseForm.h"

namespace Varnu::PluginNS {

// The pop-up behind "More" in the compose window, with its two switches.
class CMagicMoreForm : public UI::CPopupBaseFormT<CMagicMoreForm> {
public:
    struct switch_t {
        bool on = false;
        boost::function<void()> flip;
    };

    CMagicMoreForm(switch_t individually, switch_t meeting);

    void BuildUI() override;
    void OnLostFocus() override { Close(); }
    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override;

private:
    // The click handler keeps a reference to its entry, so an entry has to stay where it is while
    // its button lives.
    struct entry_t : switch_t {
        UI::CButton button;
        UI::CPanelView tick;
    };

    void __Attach(entry_t& entry, const char* button, const char* tick);

    entry_t m_individually, m_meeting;
};

} // namespace Varnu::PluginNS
