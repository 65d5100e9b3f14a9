/*
 * Shows two switches with their ticks and lets a click or the keyboard reach them. A click closes
 * the pop-up first, then brings the window behind it forward, and runs the switch's callback last.
 * The ticks show the values given to the constructor and are not updated later.
 */
#include "Postwerk/email/ui/editor/window/MagicMoreForm.h"

namespace Varnu::PluginNS {

CMagicMoreForm::CMagicMoreForm(switch_t individually, switch_t meeting)
    : CPopupBaseFormT("email/email_editor_toolbar_magicmore.xml")
    , m_individually{std::move(individually), {}, {}}
    , m_meeting{std::move(meeting), {}, {}} {}

void CMagicMoreForm::BuildUI() {
    CPopupBaseFormT::BuildUI();
    __Attach(m_individually, "tb_editor_individually_send", "tb_editor_indivSend_tick");
    __Attach(m_meeting, "tb_editor_new_meeting", "tb_editor_ical_tick");
}

void CMagicMoreForm::__Attach(entry_t& entry, const char* button, const char* tick) {
    entry.tick.Attach(FindControl(tick));
    entry.tick.SetVisible(entry.on ? 1 : 2);
    entry.button.Attach(FindControl(button), [this, &entry] {
        // Asked for before Close, after which the pop-up's own window can't be relied on.
        ZQ::UI::INativeWindow* const opener = GetNativeWindow()->GetParent();
        Close();
        if (opener)
            opener->SetForeground();
        CallCopy(entry.flip);
    });
}

void CMagicMoreForm::KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) {
    const bool isArrow = info.key == ZQ::Types::KeyDown || info.key == ZQ::Types::KeyUp;
    handled = isArrow || info.key == ZQ::Types::KeyEscape;
    // With two entries, up and down do the same: they move from the first to the second, and from
    // anywhere else to the first.
    if (isArrow) // a press of the first one gives the keyboard to an entry
        (m_individually.button.GetControl()->HasFocus() ? m_meeting : m_individually).button.SetFocus();
    else if (handled)
        Close();
}

} // namespace Varnu::PluginNS
