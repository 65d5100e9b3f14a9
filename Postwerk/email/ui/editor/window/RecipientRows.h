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
    // A row that is out of use is hidden, and its recipients lie in the cache until it comes back.
    void UseCc(bool inUse, recipient_list_ptr& cache);
    void UseBcc(bool inUse, recipient_list_ptr& cache);
    void FocusTo() { m_rows[To].editor.SetFocus(); }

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
    };

    void _OnContextChanged() override;
    static void __SetInUse(row_t& row, bool inUse, recipient_list_ptr& cache);
    void __SelectAddresses(UI::CXmlForm& form, row_t& row);

    std::array<row_t, 3> m_rows;
    UI::CCheckbox m_bccBox;
    CLifeToken m_life;
};

} // namespace Varnu::PluginNS
