/*
 * Shows a window with a name field and an address field, and turns what was typed into one new
 * contact. CreateNewContactForm builds and shows it; OK, or Return in the address field, leads to
 * __OnOK, which checks the input and hands it to the section data of the account. The answer comes
 * back through __OnCreated, which closes the window or reports a failure. In between m_creating is
 * set, so that one request runs at a time.
 */
#include "Postwerk/addrbook/ui/edit/CreateContactForm.h"

#include "DllUIWrapper/controls/EditView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/addrbook/model/ContactDetails.h"
#include "Postwerk/addrbook/ui/AddrBookForm.h"
#include "Postwerk/addrbook/ui/AddrBookTexts.h"
#include "Postwerk/addrbook/ui/list/AddrBookListSectionData.h"
#include "Postwerk/helper/AddressText.h"

#include <boost/make_shared.hpp>

#include <utility>

namespace Varnu::UI {

using namespace AddrBook;
using LangUtils::GetMText;

namespace {

class CAddrBookCreateContactForm : public CAddrBookFormT<CAddrBookCreateContactForm> {
public:
    explicit CAddrBookCreateContactForm(const ab_context_ptr& context)
        : CAddrBookFormT("addrbook/contact_add_new_form.xml", context) {}

    void BuildUI() override {
        using namespace ZQ::Types;
        CAddrBookFormT::BuildUI();
        m_name.Attach(FindControl("contact_name"));
        m_name.SetOnKeyDownCallback([this](int key, bool* handled) {
            *handled = key == KeyTab || key == KeyReturn;
            if (*handled)
                m_address.SetFocus();
        });
        m_address.Attach(FindControl("contact_address"));
        // Tab goes back to the name, so the two fields form a ring, while Return submits here.
        m_address.SetOnKeyDownCallback([this](int key, bool* handled) {
            *handled = key == KeyTab || key == KeyReturn;
            if (*handled)
                key == KeyTab ? m_name.SetFocus() : __OnOK();
        });
        m_ok.Attach(FindControl("ok"), [this] { __OnOK(); });
        m_cancel.Attach(FindControl("cancel"), [this] { Close(); });
        m_name.SetFocus();
    }

private:
    void __OnOK() {
        const std::string name = Utf8(m_name.GetText()),
                          address = AsciiText::Lower(PlainName(Utf8(m_address.GetText())));
        if (name.empty())
            return Tell(GetMText("Please fill in the contact name!"));
        if (address.empty())
            return Tell(GetMText("Please fill in the contact address!"));
        if (!IsAddress(address) || !IsOneAddress(address))
            return Tell(GetMText("Please check the email address format"));
        // CreateNewPersonList drops an address that has an owner and then reports null, so the
        // owner is looked up here, where the message can still name him.
        if (const auto owner = _Persons()->GetContactPersonByAddr(address))
            return Tell(AnyFormatString(GetMText("Address:%1% already in Contact: %2%"), Wide(address),
                                        owner->GetWName()));
        const auto data = IAddrBookListDataAction::GetAddrBookDataAction(GetABContext());
        // The flag is set before the call, since CreateNewPerson may answer at once and
        // __OnCreated then clears it. Without data it stays false, and OK can be tried again.
        if (data && !std::exchange(m_creating, true))
            data->CreateNewPerson(name, "", address, "",
                                  BindWeak(weak_from_this(), &CAddrBookCreateContactForm::__OnCreated));
    }

    void __OnCreated(const PluginNS::person_ptr& person) {
        m_creating = false;
        if (!person)
            Tell(GetMText("Contact Person creation fail!"));
        else if (GetNativeWindow())
            Close();
    }

    CEditView m_name, m_address;
    CButton m_ok, m_cancel;
    bool m_creating = false;
};

} // namespace

void INewContactFormAction::CreateNewContactForm(const ab_context_ptr& context) {
    const auto form = boost::make_shared<CAddrBookCreateContactForm>(context);
    form->BuildUI();
    form->Show();
}

} // namespace Varnu::UI
