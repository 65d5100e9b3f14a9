/*
 * Lets a person fill in a contact, and stores it as a new person or as changes to a known one.
 * ShowPerson loads the fields, and __Save reads them back, checks them and starts the storing,
 * whose answers arrive by callback and end in __OnSaved, which closes the window or lets the
 * person try again. m_card and m_shown keep what the contact held at first, so that only real
 * changes are written and checked. Meanwhile m_typed watches over the unsaved text and has a say
 * in closing. Addresses are compared trimmed and in lower case.
 */
#include "Postwerk/addrbook/ui/edit/ContactEditForm.h"

#include "DllUIWrapper/controls/Controls.h"
#include "DllUIWrapper/controls/menu/PopupButtonWrapper.h"
#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "Postwerk/addrbook/ui/AddrBookForm.h"
#include "Postwerk/addrbook/ui/AddrBookTexts.h"
#include "Postwerk/addrbook/ui/edit/TypedDropDown.h"
#include "Postwerk/addrbook/ui/list/AddrBookListSectionData.h"
#include "Postwerk/avatar/ui/EMailAvatarView.h"
#include "Postwerk/helper/AddressText.h"
#include "Postwerk/helper/TypedText.h"

#include <boost/algorithm/string/trim.hpp>
#include <boost/make_shared.hpp>

namespace Varnu::UI {

using namespace AddrBook;
using namespace PluginNS;
using LangUtils::GetMText;
using Details = contact_details_t;
using json11::Json;

namespace {

// These index kFields, m_fields and m_shown. The last five rows of kFields have no name here, so
// the count of 13 is set by hand: too small doesn't compile, too large leaves rows with null
// pointers. __ReadText also writes the fields by position, so a new order changes what a kept text
// means.
enum Field {
    kFamilyName,
    kFirstName,
    kNickName,
    kBirthday,
    kCompany,
    kDepartment,
    kTitle,
    kCountry,
    kFieldCount = 13
};

// By Field.
constexpr std::pair<const char*, std::string Details::*> kFields[kFieldCount] = {
    {"family_name_input", &Details::familyName},
    {"first_name_input", &Details::firstName},
    {"nickname_input", &Details::nickName},
    {"birthday_input", &Details::birthday},
    {"company_name_input", &Details::company},
    {"depart_name_input", &Details::department},
    {"title_name_input", &Details::title},
    {"country_input", &Details::country},
    {"province_input", &Details::province},
    {"city_input", &Details::city},
    {"postcode_input", &Details::postcode},
    {"street_input", &Details::street},
    {"note_input", &Details::note},
};

using successors_t = std::map<std::string, std::string>;

// The form in which addresses are compared: " AB " becomes "ab". The classic locale keeps the
// trimming the same whatever the system's language.
std::string Normal(const std::string& address) {
    return AsciiText::Lower(boost::trim_copy(address, std::locale::classic()));
}

// Rows that differ only in case or outer blanks fall together in the set, and empty rows, which
// would all give "", are dropped.
std::set<std::string> AddressesOf(const Details& details) {
    std::set<std::string> addresses;
    for (const auto& row : details.emails)
        addresses.insert(Normal(row.value));
    addresses.erase("");
    return addresses;
}

// A row becomes an array of value, type and default mark, told apart only by their places.
Json ToJson(const Details::rows_t& rows) {
    Json::array items;
    for (const auto& row : rows)
        items.push_back(Json::array{row.value, row.type, row.isDefault});
    return items;
}

Details::rows_t ToRows(const Json& items) {
    Details::rows_t rows;
    for (std::size_t i = 0; i < rows.size(); ++i)
        rows[i] = {items[i][0].string_value(), items[i][1].int_value(), items[i][2].bool_value()};
    return rows;
}

class CAddrBookCntctDetailInfoCardForm : public CAddrBookFormT<CAddrBookCntctDetailInfoCardForm>,
                                         public IABDetailInfoCardFormAction {
public:
    explicit CAddrBookCntctDetailInfoCardForm(const ab_context_ptr& context)
        : CAddrBookFormT("addrbook/contact_info_detail_card_form.xml", context) {}

    void BuildUI() override {
        CAddrBookFormT::BuildUI();
        m_avatar->SetContext(GetContext());
        m_avatar->Attach(FindControl("avatar"));
        for (int i = 0; i < kFieldCount; ++i)
            m_fields[i].Attach(FindControl(kFields[i].first));
        m_displayName.Attach(FindControl("displayName_input"));
        // The display name is made of these two, so a change in either offers new choices.
        for (const int name : {kFamilyName, kFirstName})
            m_fields[name].SetOnTextChanged([this] { __OfferDisplayNames(); });
        m_gender.Attach(FindControl("gender_input"));
        m_gender.SetChoices({GetMText("Gender male"), GetMText("Gender female")});
        // Nothing chosen. __ReadFields takes -1 as a sign to leave the stored gender alone.
        m_gender.SetSelectedIndex(-1);
        m_rowsPanel.Attach(FindControl("typed_rows"));
        m_emails.Attach(m_rowsPanel, CTypedRows::Emails);
        m_phones.Attach(m_rowsPanel, CTypedRows::Telephones);
        m_save.Attach(FindControl("btn_save"), [this] { __Save(); });
        m_cancel.Attach(FindControl("btn_cancel"), [this] {
            // Forget comes before Close, because Closing lets m_typed decide whether the window
            // may go.
            m_typed.Forget();
            Close();
        });
        m_fields[kFamilyName].SetFocus();
    }

    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override {
        if (info.key != ZQ::Types::KeyReturn)
            return CAddrBookFormT::KeyDown(info, handled);
        handled = true;
        __Save();
    }

    void SetOnCreated(const std::function<void(int)>& created) override { m_onCreated = created; }

    void ShowPerson(int personId) override {
        // This has to run before the form joins s_open, or the form could find itself. When
        // another is found, this one closes unused.
        if (const auto open = __FindOpen(personId)) {
            Close();
            return open->BringWindowToTop();
        }
        __PrepareData(personId);
        __OfferDisplayNames();
        if (m_person && !m_person->IsEmpty())
            m_avatar->SetContact(m_person->GetAddressList().front(), m_person->GetName());
        s_open.push_back(weak_from_this());
        // Only now do the fields hold the stored contact, so the guard's callbacks never meet a
        // half-filled form.
        __GuardText(personId);
        Show();
    }

    void Closing(bool& cancel) override {
        if (!m_forceClose)
            m_typed.OnClosing(cancel);
    }

private:
    void __GuardText(int personId) {
        // The key is "contact/42" for person 42, and "contact/0" for a new one or for an id that
        // finds nobody. The callbacks hold a plain this; owner is weak, so it doesn't keep the
        // window alive.
        m_typed.Attach(GetContext(), "contact/" + std::to_string(m_person ? personId : 0),
                       {.owner = weak_from_this(),
                        .read = [this] { return __ReadText(); },
                        .write = [this](const Json& text) { __WriteText(text); },
                        .save = [this] { return __SaveAndWait(); },
                        .raise = [this] { BringWindowToTop(); },
                        .close = [this] { __CloseOnce(); }});
    }

    // The window may already be gone when a late answer or the guard asks for this, and then
    // nothing happens.
    void __CloseOnce() {
        if (GetNativeWindow())
            Close();
    }

    // The display name is kept as a place in the list of choices, not as text, so it means
    // something only together with the two names it was built from.
    Json __ReadText() const {
        Json::array fields;
        for (const CEditView& field : m_fields)
            fields.push_back(Utf8(field.GetText()));
        return Json::object{{"fields", fields},
                            {"displayName", m_displayName.GetSelectedIndex()},
                            {"gender", m_gender.GetSelectedIndex()},
                            {"emails", ToJson(m_emails.GetRows())},
                            {"phones", ToJson(m_phones.GetRows())}};
    }

    void __WriteText(const Json& text) {
        for (int i = 0; i < kFieldCount; ++i)
            m_fields[i].SetText(Wide(text["fields"][i].string_value()));
        // The choices depend on the names just written, and rebuilding them resets the selection,
        // so the kept index is set after this.
        __OfferDisplayNames();
        m_displayName.SetSelectedIndex(text["displayName"].int_value());
        m_gender.SetSelectedIndex(text["gender"].int_value());
        m_emails.SetRows(ToRows(text["emails"]));
        m_phones.SetRows(ToRows(text["phones"]));
    }

    // Of two windows on one person, the later save would take back what the other had saved. Two for new
    // ones would be kept as one text.
    boost::shared_ptr<CAddrBookCntctDetailInfoCardForm> __FindOpen(int personId) const {
        // Once the expired ones are gone, lock() below can't give null, as nothing else on this
        // thread frees a form in between. The loop relies on that and doesn't test the pointer.
        std::erase_if(s_open, [](const auto& form) { return form.expired(); });
        for (const auto& weak : s_open)
            if (const auto form = weak.lock();
                form->GetNativeWindow() && form->GetABContext() == GetABContext() &&
                (form->m_person ? form->m_person->GetPersonId() : 0) == personId)
                return form;
        return nullptr;
    }

    // An id that finds nobody leaves m_person null and the fields blank, and __Save then makes a
    // new contact.
    void __PrepareData(int personId) {
        m_person = _Persons()->GetContactPersonById(personId);
        if (!m_person)
            return;
        m_card = CContactCardText(*m_person);
        const Details& details = m_card.GetDetails();
        for (int i = 0; i < kFieldCount; ++i) {
            m_fields[i].SetText(Wide(details.*kFields[i].second));
            // Read back from the box instead of copied from the card, since the box may not hold
            // the text exactly; otherwise an untouched field would count as changed.
            m_shown[i] = m_fields[i].GetText();
        }
        // Any other stored value selects nothing, and so survives a save.
        m_gender.SetSelectedIndex(details.gender == "M" ? 0 : details.gender == "F" ? 1 : -1);
        m_emails.SetRows(details.emails);
        m_phones.SetRows(details.phones);
    }

    // A field that can't hold a text exactly, one with a line break for example, doesn't change it by that.
    Details __ReadFields() const {
        // It starts from a copy of the stored details, so whatever has no control in this window
        // is carried over.
        Details details = m_card.GetDetails();
        for (int i = 0; i < kFieldCount; ++i)
            if (__IsChanged(i))
                details.*kFields[i].second = Utf8(m_fields[i].GetText());
        if (const int gender = m_gender.GetSelectedIndex(); gender >= 0)
            details.gender = gender == 0 ? "M" : "F";
        details.emails = m_emails.GetRows();
        for (auto& row : details.emails)
            row.value = PlainName(row.value);
        details.phones = m_phones.GetRows();
        return details;
    }

    bool __IsChanged(int field) const { return m_fields[field].GetText() != m_shown[field]; }

    // A stored name of another form stays on offer until one of the two names is changed. Chinese names are
    // usually written together, others apart and with the first name in front.
    void __OfferDisplayNames() {
        // With family "Lee" and first "Ann" the choices are "LeeAnn", "Lee Ann", "Lee,Ann" and
        // "Ann Lee", and index 3 is preselected because 'e' lies below 0x2E80. A family name that
        // ends in a Chinese character gets index 0, written together. If either name is empty,
        // there is just the one choice.
        const std::wstring family = m_fields[kFamilyName].GetText(), first = m_fields[kFirstName].GetText();
        std::vector<std::wstring> names{family + first};
        int usual = 0;
        if (!family.empty() && !first.empty()) {
            constexpr wchar_t kFirstChinese = 0x2E80;
            names.insert(names.end(), {family + L" " + first, family + L"," + first, first + L" " + family});
            if (family.back() < kFirstChinese)
                usual = 3;
        }
        const std::wstring stored = m_person ? m_person->GetWName() : L"";
        if (!stored.empty() && !__IsChanged(kFamilyName) && !__IsChanged(kFirstName) &&
            !std::ranges::count(names, stored))
            names.push_back(stored);
        // The stored name wins if it is among the choices. The list is rebuilt at each change of a
        // name, so a choice made by hand before that is lost.
        const auto chosen = std::ranges::find(names, stored);
        m_displayName.SetChoices(names);
        m_displayName.SetSelectedIndex(chosen == names.end() ? usual : int(chosen - names.begin()));
    }

    // Those that the person will have: the typed ones that are free, and their own that had no row.
    std::set<std::string> __AddressesToKeep(const Details& details) const {
        // Owners are compared by pointer, so m_person has to be the book's current object; __Save
        // fetches it again beforehand. For a new contact it is null, and any owner rules the
        // address out.
        std::set<std::string> kept = AddressesOf(details);
        std::erase_if(kept, [&](const std::string& address) {
            const auto owner = _Persons()->GetContactPersonByAddr(address);
            return owner && owner != m_person;
        });
        // An address that had no row can't have been removed by the person, so it stays. If they
        // have a and b, the card showed only a, and a is changed to c, the result is b and c.
        const auto shown = AddressesOf(m_card.GetDetails());
        if (m_person)
            for (const std::string& address : m_person->GetAddressList())
                if (!shown.contains(AsciiText::Lower(address)))
                    kept.insert(AsciiText::Lower(address));
        return kept;
    }

    // What is wrong, or nothing. What came with the card and was not changed is never wrong.
    std::wstring __Check(const Details& details) const {
        // The checks run in order and the first fault is the one told. Either name alone is
        // enough, but the chosen display name may not be empty.
        if (m_displayName.GetText().empty() || (details.familyName.empty() && details.firstName.empty()))
            return GetMText("Please fill in the contact name!");
        const auto shown = AddressesOf(m_card.GetDetails());
        for (const std::string& address : AddressesOf(details)) {
            // An address that came with the card passes even if it belongs to someone else;
            // __AddressesToKeep then leaves it out without a word.
            if (shown.contains(address))
                continue;
            if (!IsAddress(address) || !IsOneAddress(address))
                return GetMText("Please check the email address format");
            if (const auto owner = _Persons()->GetContactPersonByAddr(address); owner && owner != m_person)
                return AnyFormatString(GetMText("Address:%1% already in Contact: %2%"), Wide(address),
                                       owner->GetWName());
        }
        // No list shows a person without one.
        if (__AddressesToKeep(details).empty())
            return GetMText("Please fill in the contact address!");
        if (int day = 0; __IsChanged(kBirthday) && !details.birthday.empty() &&
                         !TimeHelper::ConvertDate(details.birthday, day))
            return GetMText("Date format error.");
        return {};
    }

    // Everything is read and checked before the first call that stores. A known person's save has
    // three parts: name, card and addresses. The address answer comes last and settles the result.
    void __Save() {
        const auto data = IAddrBookListDataAction::GetAddrBookDataAction(GetABContext());
        // m_saving stops a second Return or click from storing again while answers are
        // outstanding.
        if (!data || m_saving)
            return;
        if (m_person) // who was deleted meanwhile is made anew
            m_person = _Persons()->GetContactPersonById(m_person->GetPersonId());
        const Details details = __ReadFields();
        if (const std::wstring fault = __Check(details); !fault.empty())
            return Tell(fault);

        const std::string name = Utf8(m_displayName.GetText()), card = m_card.Write(details);
        const auto addresses = __AddressesToKeep(details);
        m_saving = true;
        if (!m_person)
            return data->CreateNewPerson(
                name, details.nickName, std::vector(addresses.begin(), addresses.end()), card,
                [saved = __WhenSaved(), created = m_onCreated](const person_ptr& person) {
                    saved(!!person);
                    if (person && created)
                        created(person->GetPersonId());
                });
        const int id = m_person->GetPersonId();
        // Taken before the new card is stored, because that card can change which address is the
        // default. The callback below compares the two.
        const std::string writtenTo = Normal(DefaultAddress(*m_person));
        data->ChangePersonNameInfo(id, name, details.nickName);
        // Shared by two callbacks, and false until the card's answer comes. That answer has to
        // arrive before the one for the addresses, or the save counts as failed.
        const auto cardStored = std::make_shared<bool>();
        _Persons()->UpdatePersonExtinfo(id, card,
                                        [cardStored](int storedId) { *cardStored = storedId != 0; });
        // The successors are worked out here, while the person still has the old addresses. The
        // lambda works on copies and not on the form, so the labels are put right even if the
        // window has closed meanwhile.
        __StoreAddresses(addresses, [=, persons = _Persons(), person = m_person, saved = __WhenSaved(),
                                     successors = __FindSuccessors(addresses, details)](int storedId) {
            // After a failure the map is empty, so no label is touched.
            for (const auto& [address, successor] : storedId ? successors : successors_t())
                if (!persons->GetContactPersonByAddr(address)) // a duplicate may still have it
                    data->ReplaceInLabels(address, successor);
            // This is for an old default that the person still has but that is no longer the
            // default. One that was removed isn't noted here.
            if (storedId && person->IsContains(writtenTo) && Normal(DefaultAddress(*person)) != writtenTo)
                persons->NoteFormerAddress(writtenTo);
            // Sent after the labels are changed, so that listeners read the new state. It goes out
            // after a failure too, since the name or the card may have been stored.
            G::GlobalNotificationManager()->onContactInfoUpdated.Fire(id, 0);
            saved(*cardStored && storedId != 0);
        });
    }

    // For each address that the person loses, the one by which their labels reach them from now on: a new
    // one, best that in its row, or else the one to which mail for them goes.
    successors_t __FindSuccessors(const std::set<std::string>& kept, const Details& details) const {
        // In lower case like kept, or an address stored as "AB" would seem lost beside "ab".
        std::set<std::string> former;
        for (const std::string& address : m_person->GetAddressList())
            former.insert(AsciiText::Lower(address));
        const std::string writtenTo = DefaultAddress(*m_person); // by the card that has just been stored
        successors_t successors;
        for (const std::string& address : former) {
            if (kept.contains(address))
                continue;
            std::string successor;
            for (std::size_t i = 0; i < details.emails.size(); ++i) {
                const std::string now = Normal(details.emails[i].value);
                const bool isInItsRow = Normal(m_card.GetDetails().emails[i].value) == address;
                if (kept.contains(now) && !former.contains(now) && (successor.empty() || isInItsRow))
                    successor = now;
            }
            // No new address took its place, so one that stays must do. Taking the first of kept
            // needs at least one in it, and __Check has refused a save that would leave none.
            if (successor.empty())
                successor = kept.contains(writtenTo) ? writtenTo : *kept.begin();
            successors[address] = successor;
        }
        return successors;
    }

    // The new ones first, so that the person is never without any, even if they can't be stored.
    void __StoreAddresses(const std::set<std::string>& addresses, const IContactPersonManager::done_t& done) {
        // Someone with a and b who is to have b and c is given b and c first, and then loses a.
        // The removed ones keep the spelling in which the person has them; only the comparison is
        // in lower case.
        const int id = m_person->GetPersonId();
        std::set<std::string> removed;
        for (const std::string& address : m_person->GetAddressList())
            if (!addresses.contains(AsciiText::Lower(address)))
                removed.insert(address);
        // If adding fails, nothing is removed. The removal goes before done, which looks up
        // whether anyone still has each lost address before it changes the labels.
        _Persons()->AsyncAddAddressListToPerson(id, addresses, [=, persons = _Persons()](int storedId) {
            if (storedId)
                persons->RemoveAddressListFromPerson(id, removed);
            done(storedId);
        });
    }

    // It runs the message loop until the save is settled, so other input is handled in the
    // meantime. If the check finds a fault, m_saving is still false and the loop never starts.
    // True means that the window has closed; a failed save leaves it open and gives false.
    bool __SaveAndWait() {
        __Save();
        while (m_saving && GetNativeWindow() && CDllApplication::RunLoop()) {
        }
        return !GetNativeWindow();
    }

    // Bound to a weak pointer, so a pending save doesn't keep a closed form alive.
    std::function<void(bool)> __WhenSaved() {
        return BindWeak(weak_from_this(), &CAddrBookCntctDetailInfoCardForm::__OnSaved);
    }

    // After a failure, of which the book tells, what was typed stays.
    void __OnSaved(bool stored) {
        // After success it stays true, so nothing can be stored twice while the window closes.
        // After a failure it is false again, and the person can retry.
        m_saving = stored;
        if (!stored)
            return;
        // The text is stored now, so the guard lets go of it before the window closes.
        m_typed.Forget();
        __CloseOnce();
    }

    // One list for all windows, for __FindOpen. It holds them weakly, so being listed keeps none
    // alive.
    static inline std::vector<boost::weak_ptr<CAddrBookCntctDetailInfoCardForm>> s_open;

    const boost::shared_ptr<IEMailAvatarViewAction> m_avatar = IEMailAvatarViewAction::CreateNew();
    std::array<CEditView, kFieldCount> m_fields;
    std::array<std::wstring, kFieldCount> m_shown; // what they held at first
    CPopupButtonWrapper m_displayName, m_gender;
    CPanelView m_rowsPanel;
    CTypedRows m_emails, m_phones;
    CButton m_save, m_cancel;
    bool m_saving = false;
    // The card as it was read when the window opened: __ReadFields builds on it, and __Check uses
    // its addresses to tell old ones from newly typed ones.
    CContactCardText m_card;
    person_ptr m_person; // null for a new contact
    std::function<void(int)> m_onCreated;
    CTypedText m_typed;
};

} // namespace

boost::shared_ptr<IABDetailInfoCardFormAction>
IABDetailInfoCardFormAction::CreateNew(const ab_context_ptr& context) {
    // The form must belong to a shared pointer before ShowPerson, which hands out weak_from_this.
    const auto form = boost::make_shared<CAddrBookCntctDetailInfoCardForm>(context);
    form->BuildUI();
    return form;
}

} // namespace Varnu::UI
