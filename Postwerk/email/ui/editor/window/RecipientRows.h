#pragma once

#include "DllUIWrapper/controls/Checkbox.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "Postwerk/email/ui/editor/address/EMailSmartAddressEditor.h"

#include <array>

namespace Varnu::PluginNS {

// The rows To, Cc and Bcc of a compose window. UI thread.
class CRecipientRows : public CBaseContextObject {
public:
    // `next` takes the keyboard after the last row.
    void Attach(UI::CXmlForm& form, UI::CBaseControl& next);
    void CallThemAttendees(bool attendees);
    // A row that is out of use keeps its recipients until it comes back, but the mail doesn't go to them.
    void UseCc(bool inUse);
    void UseBcc(bool inUse);
    void FocusTo() { m_rows[To].editor.SetFocus(); }
    void SetOnToChanged(const std::function<void()>& callback) { m_rows[To].editor.SetOnChanged(callback); }

    void Load(CEMailDraftItemInfo& draft);
    // Turns the typed texts into tokens, as far as they can be read.
    void Commit();
    void Store(CEMailDraftItemInfo& draft) const;
    // The order of the recipients does not count.
    bool Differs(CEMailDraftItemInfo& draft) const;

private:
    enum Field { To, Cc, Bcc };
    struct row_t {
        CEMailSmartAddressEditor editor;
        UI::CButton button;
        UI::CPanelView panel;
        bool inUse = true;
    };

    void _OnContextChanged() override;
    static recipient_list_ptr __List(const row_t& row);
    void __ShowBcc(bool wanted);
    void __SelectAddresses(UI::CXmlForm& form, row_t& row);

    std::array<row_t, 3> m_rows;
    UI::CCheckbox m_bccBox;
    CLifeToken m_life;
};

} // namespace Varnu::PluginNS
