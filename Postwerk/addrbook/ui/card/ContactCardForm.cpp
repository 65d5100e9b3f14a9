#include "Postwerk/addrbook/ui/card/ContactCardForm.h"

#include "DllUIWrapper/controls/EditView.h"
#include "DllUIWrapper/controls/RichEditView.h"
#include "Postwerk/addrbook/model/ContactDetails.h"
#include "Postwerk/addrbook/model/ContactPersonManager.h"
#include "Postwerk/addrbook/ui/AddrBookTexts.h"
#include "Postwerk/addrbook/ui/edit/ContactEditForm.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <boost/algorithm/string/join.hpp>
#include <boost/algorithm/string/replace.hpp>

#include <algorithm>

namespace Varnu::UI {

using namespace AddrBook;
using namespace PluginNS;
using Card = CAddrBookContactCardForm;

namespace {

std::string JoinFilled(std::vector<std::string> parts, const char* between) {
    std::erase(parts, "");
    return boost::join(parts, between);
}

std::string PostalAddressOf(const contact_details_t& details) {
    const std::string street = boost::replace_all_copy(details.street, "\n", ", ");
    return JoinFilled({JoinFilled({street, details.city}, ", "),
                       JoinFilled({details.province, details.country}, ", "), details.postcode},
                      "\n");
}

std::string GenderOf(const contact_details_t& details) {
    return details.gender.empty()
               ? ""
               : Utf8(LangUtils::GetMText(details.gender == "M" ? "Gender male" : "Gender female"));
}

} // namespace

void Card::InitUI(ZQ::UI::IUIObject* host) {
    m_panel.Attach(host ? host->FindChild("contact_info_card") : nullptr);
    m_avatar->Attach(m_panel.FindControl("avatar"));
    m_send.Attach(m_panel.FindControl("btn_send"), [this] {
        if (m_person && !m_person->IsEmpty())
            IZorvan2ABExport::For(GetContext())
                ->GetZorvanUIPart()
                ->ShowEMailEditor(DefaultAddress(*m_person));
    });
    m_edit.Attach(m_panel.FindControl("btn_edit"), [this] {
        if (m_person)
            IABDetailInfoCardFormAction::CreateNew(GetABContext())->ShowPerson(m_person->GetPersonId());
    });
    m_infoUpdated = G::GlobalNotificationManager()->onContactInfoUpdated.Add([this](int personId, int) {
        if (m_person && m_person->GetPersonId() == personId)
            __Reload();
    });
}

void Card::Show(const std::string& address) {
    __Show(_Persons()->GetContactPersonByAddr(address));
}

void Card::Show(int personId) {
    __Show(_Persons()->GetContactPersonById(personId));
}

void Card::__Show(const person_ptr& person) {
    if (person && person == m_person)
        return;
    m_person = person;
    __Reload();
    m_panel.SetVisible(1);
}

void Card::Hide() {
    m_panel.SetVisible(0);
    m_person.reset();
}

// Shows the row only when there is a text, and says whether it does. The field may have one line or several.
bool Card::__Set(const std::string& field, const std::string& row, const std::string& text) const {
    CEditView line;
    line.Attach(m_panel.FindControl(field));
    line.SetReadOnly(true);
    CRichEditView lines;
    lines.Attach(line.GetControl());
    lines.SetReadOnly(true);
    line.SetText(Wide(text));
    CPanelView panel;
    panel.Attach(m_panel.FindControl(row));
    panel.SetVisible(!text.empty());
    return !text.empty();
}

void Card::__Reload() {
    const contact_details_t details =
        m_person ? CContactCardText(*m_person).GetDetails() : contact_details_t();
    auto addresses = m_person ? m_person->GetAddressList() : std::vector<std::string>();
    addresses.resize(std::max<std::size_t>(addresses.size(), contact_details_t::kRows));
    const std::string name = m_person ? m_person->GetName() : "";

    m_avatar->SetContact(addresses.front(), name);
    if (!addresses.front().empty()) // whoever writes from here sees whom it goes to
        std::ranges::stable_partition(
            addresses, [usual = DefaultAddress(*m_person)](const std::string& one) { return one == usual; });
    __Set("email_display_name", "email_display_name", name);
    __Set("txt_company_title", "txt_company_title",
          JoinFilled({details.company, details.department, details.title}, ", "));
    for (int i = 0; i < contact_details_t::kRows; ++i) {
        const std::string number = std::to_string(i);
        __Set("edt_email_" + number, "email_addr_panel_" + number, addresses[i]);
        __Set("edt_phone_" + number, "telephone_panel_" + number, details.phones[i].value);
    }
    const bool personal[] = {__Set("edt_nickname", "nickname_row", m_person ? m_person->GetNickName() : ""),
                             __Set("edt_birthday", "birthday_row", details.birthday),
                             __Set("edt_gendar", "gender_row", GenderOf(details))};
    __Set("address_input", "address_block", PostalAddressOf(details));
    __Set("note_input", "note_block", details.note);

    for (const auto& [block, shown] : {std::pair{"telephone_block", !details.phones[0].value.empty()},
                                       std::pair{"personal_block", std::ranges::count(personal, true) > 0}})
        if (ZQ::UI::IUIObject* const panel = m_panel.FindControl(block))
            panel->SetVisible(shown);
}

} // namespace Varnu::UI
