/*
 * Fills and reads the rows of addresses or telephone numbers, and lets a popup change the type and
 * the default mark of a row. Attach must come first, as it picks the entry of kKinds from which
 * control names and type texts are taken. A click on a row's type opens CTypedDropDownForm with
 * the row's present state; the choice returns through __OnChosen, which updates the row and moves
 * the mark.
 */
#include "Postwerk/addrbook/ui/edit/TypedDropDown.h"

#include "DllUIWrapper/form/PopupBaseForm.h"
#include "Postwerk/addrbook/ui/AddrBookTexts.h"
#include "Postwerk/addrbook/ui/DropDown.h"
#include "libvcard/VCardHelper.h"

#include <boost/make_shared.hpp>

#include <list>

namespace Varnu::UI {

struct typed_rows_kind_t {
    std::string panel, field; // the names of a row's controls begin so
    const char* layout;
    const char* tick;                // and those of the drop-down's ticks end so
    std::vector<std::string> values; // by type, and last the default mark
    const std::vector<std::string>& textIds;
};

namespace {

// Indexed by CTypedRows::Kind, so the order must be that of the enum: Emails is 0, Telephones 1.
const typed_rows_kind_t kKinds[] = {
    {"email_addr_dropdown_",
     "email_address_input",
     "addrbook/email_addr_drop_down_form.xml",
     "_email_tick",
     {"normal", "private", "work", "default"},
     EmailSpace::emailAddrTypeNameList},
    {"telephone_dropdown_",
     "telephone_input",
     "addrbook/telephone_drop_down_form.xml",
     "_phone_tick",
     {"normal", "private", "work", "fax", "home", "default"},
     TelePhoneSpace::telephoneTypeNameList},
};

class CTypedDropDownForm : public CPopupBaseFormT<CTypedDropDownForm> {
public:
    using chosen_t = std::function<void(int type, bool isDefault)>;

    CTypedDropDownForm(const typed_rows_kind_t& kind, int type, bool isDefault, const chosen_t& chosen)
        : CPopupBaseFormT(kind.layout) {
        for (int i = 0; i < int(kind.values.size()); ++i) {
            // Values before the last are types, and their index is the type: of the five for
            // Emails, 0 to 3 are types and 4 is the default mark.
            const bool isMark = i + 1 == int(kind.values.size());
            CButton tick;
            tick.Attach(FindControl(kind.values[i] + kind.tick));
            tick.SetVisible(isMark ? isDefault : i == type);
            CButton& item = m_items.emplace_back();
            item.Attach(FindControl("mark_as_" + kind.values[i]), [=, this] {
                // A click changes either the type or the mark and passes the other on as it was:
                // for a row with type 2 and the mark, "private" gives (1, true) and the mark's own
                // item gives (2, false).
                chosen(isMark ? type : i, isMark ? !isDefault : isDefault);
                Close();
            });
        }
    }

    void OnLostFocus() override { Close(); }
    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override {
        handled = _CloseOnEscape(info);
    }

private:
    // A list, because emplace_back must not move buttons that are already attached.
    std::list<CButton> m_items;
};

} // namespace

void CTypedRows::Attach(const CBaseControl& around, Kind kind) {
    m_kind = &kKinds[kind];
    for (int i = 0; i < int(m_rows.size()); ++i) {
        CTypedDropDownComponent& row = m_rows[i];
        const std::string number = std::to_string(i);
        row.field.Attach(around.FindControl(m_kind->field + number));
        row.panel.Attach(around.FindControl(m_kind->panel + number));
        // Searched within the panel, which therefore has to be attached before.
        row.typeText.Attach(row.panel.FindControl(m_kind->panel + "text_" + number),
                            [this, i] { __OnDropdownClicked(i); });
        row.defaultLabel.Attach(row.panel.FindControl(m_kind->panel + "text_default_" + number));
    }
}

void CTypedRows::SetRows(const rows_t& rows) {
    for (int i = 0; i < int(rows.size()); ++i) {
        m_rows[i].field.SetText(Wide(rows[i].value));
        __SetType(i, rows[i].type);
        __SetDefault(i, rows[i].isDefault);
    }
}

CTypedRows::rows_t CTypedRows::GetRows() const {
    rows_t rows;
    for (std::size_t i = 0; i < rows.size(); ++i)
        rows[i] = {Utf8(m_rows[i].field.GetText()), m_rows[i].type, m_rows[i].isDefault};
    return rows;
}

void CTypedRows::__SetType(int index, int type) {
    m_rows[index].type = type;
    m_rows[index].typeText.SetText(LangUtils::GetMText(m_kind->textIds[type]));
}

void CTypedRows::__SetDefault(int index, bool isDefault) {
    m_rows[index].isDefault = isDefault;
    m_rows[index].defaultLabel.SetVisible(isDefault);
}

void CTypedRows::__OnDropdownClicked(int index) {
    const CTypedDropDownComponent& row = m_rows[index];
    const CTypedDropDownForm::chosen_t chosen = [this, index](int type, bool isDefault) {
        __OnChosen(index, type, isDefault);
    };
    const auto form =
        boost::make_shared<CTypedDropDownForm>(*m_kind, row.type, row.isDefault, m_life.Guard(chosen));
    form->BuildUI();
    AddrBook::DropDown(*form, row.panel.GetScreenRect());
}

// A mark that is taken away goes to the first row.
void CTypedRows::__OnChosen(int index, int type, bool isDefault) {
    // The type is stored first, since a choice that leaves the mark alone returns below.
    __SetType(index, type);
    if (isDefault == m_rows[index].isDefault)
        return;
    // Sets the mark on one row and clears it on the others: given to row 2, it is on 2 only; taken
    // from row 2, it goes to 0; taken from row 0, it stays there.
    for (int i = 0; i < int(m_rows.size()); ++i)
        __SetDefault(i, i == (isDefault ? index : 0));
}

} // namespace Varnu::UI
