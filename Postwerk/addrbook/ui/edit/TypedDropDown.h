#pragma once

#include "DllUIWrapper/controls/EditView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "Postwerk/addrbook/model/ContactDetails.h"

namespace Varnu::UI {

struct typed_rows_kind_t;

// The four rows of addresses, or of telephone numbers, of the contact form: each has a field, and a type and
// a default mark, which a drop-down sets. UI thread.
class CTypedRows {
public:
    using rows_t = PluginNS::contact_details_t::rows_t;
    enum Kind { Emails, Telephones };

    void Attach(const CBaseControl& around, Kind kind);
    void SetRows(const rows_t& rows);
    rows_t GetRows() const;

private:
    struct CTypedDropDownComponent {
        CPanelView panel;
        CButton typeText, defaultLabel;
        CEditView field;
        int type = 0;
        bool isDefault = false;
    };

    void __SetType(int index, int type);
    void __SetDefault(int index, bool isDefault);
    void __OnDropdownClicked(int index);
    void __OnChosen(int index, int type, bool isDefault);

    const typed_rows_kind_t* m_kind = nullptr;
    std::array<CTypedDropDownComponent, PluginNS::contact_details_t::kRows> m_rows;
    CLifeToken m_life;
};

} // namespace Varnu::UI
