/*
 * Offers addresses and labels in one list and the chosen ones in a second, moves them by double
 * click, and hands the chosen list to a callback. The functions at the end create a form, call
 * BuildUI to attach the controls, fill both lists and then show it, in that order. The callback is
 * taken out of its member before it is called, so confirming and the closing that follows give one
 * answer between them. A derived form also asks for a group name and guards what was entered.
 */
#include "Postwerk/addrbook/ui/select/EmailSelectAddressForm.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "Postwerk/addrbook/model/ContactGroupManager.h"
#include "Postwerk/addrbook/model/ContactLabelManager.h"
#include "Postwerk/addrbook/model/ContactPersonManager.h"
#include "Postwerk/addrbook/ui/AddrBookForm.h"
#include "Postwerk/addrbook/ui/AddrBookTexts.h"
#include "Postwerk/addrbook/ui/FilterBox.h"
#include "Postwerk/addrbook/ui/select/EMailAddressFromListView.h"
#include "Postwerk/email/send/draft/DraftAddressList.h"
#include "Postwerk/helper/TypedText.h"

#include <boost/make_shared.hpp>

#include <utility>

namespace Varnu::PluginNS {

using namespace UI::AddrBook;
using Action = IEMailSelectAddressFormAction;

namespace {

using items_t = std::vector<CContactsItem::ptr>;

// Equal for equal items.
std::pair<int, std::string> KeyOf(const CContactsItem& item) {
    // A label gives its id and no text, say {12, ""}; an address gives 0 and its text in lower
    // case, so two spellings that differ only in case count as one item.
    return {item.labelInfo ? item.labelInfo->labelId : 0,
            item.addressInfo ? AsciiText::Lower(item.addressInfo->address) : ""};
}

class CEmailSelectAddressForm : public UI::CAddrBookFormT<CEmailSelectAddressForm> {
public:
    CEmailSelectAddressForm(const ab_context_ptr& context, bool showLabels, const Action::done_t& done,
                            const std::string& layout = "email/email_address_select.xml")
        : CAddrBookFormT(layout, context)
        , m_source(context)
        , m_selected(context)
        , m_showLabels(showLabels)
        , m_done(done) {}

    void BuildUI() override {
        CAddrBookFormT::BuildUI();
        m_source.Attach(FindControl("address_list"), m_showLabels);
        m_source.SetItemDbClick([this](ZQ::UI::index_path_t path) {
            // The path only tells a row from a title; what moves is the whole selection.
            if (path.row >= 0)
                m_source.MoveSelectedTo(m_selected);
            // IsEmpty judges what the filter lets through, so the code below runs once the last
            // match has moved, even if hidden addresses remain.
            if (!m_source.IsEmpty())
                return;
            m_filter.Clear(); // who was searched for has been chosen, and the next name follows
            m_filter.SetFocus();
        });
        m_selected.Attach(FindControl("select_list"), m_showLabels);
        m_selected.SetItemDbClick([this](ZQ::UI::index_path_t path) {
            if (path.row >= 0)
                m_selected.MoveSelectedTo(m_source);
        });
        m_ok.Attach(FindControl("btn_ok"), [this] { _OnBtnOK(); });
        m_cancel.Attach(FindControl("btn_cancel"), [this] { _OnBtnCancel(); });
        m_lists.Attach(FindControl("address_lists"));
        m_filter.Attach(m_lists, FindControl("address_list"),
                        [this](const std::wstring& text) { m_source.Filter(text); });
        m_filter.SetFocus();
    }

    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override {
        handled = handled || m_filter.TakeKey(info);
        if (!handled)
            CAddrBookFormT::KeyDown(info, handled);
    }

    // Answers false without a list if nobody has confirmed. After _OnBtnOK, m_done is empty
    // already.
    void Closing(bool&) override { CallCopy(std::exchange(m_done, nullptr), false, nullptr); }

    // Turns the earlier choice into items. A label that no longer exists is replaced by its
    // members: one with three addresses gives three items. If labels are hidden, a chosen label is
    // not displayed but stays in m_selected, and so in the answer.
    void SetExists(const Action::list_ptr& chosen) {
        items_t offered = __OfferedAddresses(nullptr), selected;
        if (m_showLabels)
            for (const label_ptr& label : _Labels()->GetContactLabelList())
                offered.push_back(CContactsItem::CreateNew(*label));
        for (const auto& entry :
             chosen ? chosen->GetList() : std::vector<CDraftAddressMetaInfoList::entry_ptr>()) {
            if (entry->GetType() == CDraftAddressMetaInfo::type_address)
                selected.push_back(__ItemOf(entry->GetEMail(), entry->GetTitle()));
            else if (const auto label = _Labels()->GetContactLabelById(entry->GetLabelId()))
                selected.push_back(CContactsItem::CreateNew(*label));
            else // it was deleted meanwhile
                for (const std::string& member : entry->GetLabelAddrList())
                    selected.push_back(__ItemOf(member, ""));
        }
        __Fill(std::move(offered), std::move(selected));
    }

    void SetExistsForContact(const std::vector<std::string>& chosen) {
        items_t selected;
        for (const std::string& address : chosen)
            selected.push_back(__ItemOf(address, ""));
        // Leaves the contacts of the VIP group out of the offer. Those already chosen stay chosen,
        // whatever their group.
        __Fill(__OfferedAddresses(_Groups()->GetVip()), std::move(selected));
    }

protected:
    virtual void _OnBtnOK() {
        // Keeps the form alive until the end, as the callback or Close may drop the last other
        // reference.
        const auto self = shared_from_this();
        // Before Close, since Closing would otherwise find m_done still set and answer false.
        CallCopy(std::exchange(m_done, nullptr), true, _GetChosen());
        Close();
    }

    virtual void _OnBtnCancel() { Close(); }

    Action::list_ptr _GetChosen() const { return m_selected.GetList(); }

private:
    // A contact is entered once for each of its addresses in the map. Without a group to leave
    // out, nobody is skipped.
    items_t __OfferedAddresses(const contact_group_ptr& without) const {
        items_t items;
        for (const auto& [address, person] : _Persons()->GetPersonAddrMapByPrefix(""))
            if (!without || person->GetGroupId() != without->GetGroupId())
                items.push_back(CContactsItem::CreateNew(address, *person));
        IZorvan2ABExport::For(GetContext())->GetZorvanDataPart()->LoadPureAddressList(items);
        return items;
    }

    // Also for an address that nobody knows, which must not be lost by a look at this dialog.
    CContactsItem::ptr __ItemOf(const std::string& address, const std::string& name) const {
        if (const auto person = _Persons()->GetContactPersonByAddr(address))
            return CContactsItem::CreateNew(address, *person);
        if (const auto seen =
                IZorvan2ABExport::For(GetContext())->GetZorvanDataPart()->GetPureAddressInfo(address))
            return CContactsItem::CreateNew({address, seen->name, seen->memo});
        // With no name given, the part before the @ serves as one, or the whole text if there is
        // no @, because substr then gets npos as its length.
        return CContactsItem::CreateNew(
            {address, name.empty() ? address.substr(0, address.find('@')) : name, ""});
    }

    // Takes what is selected out of the offer, so an item does not stand in both lists. The keys
    // are collected first, as selected is moved away below.
    void __Fill(items_t offered, items_t selected) {
        std::set<std::pair<int, std::string>> taken;
        for (const auto& item : selected)
            taken.insert(KeyOf(*item));
        std::erase_if(offered, [&](const auto& item) { return taken.contains(KeyOf(*item)); });
        m_selected.SetRenderInfoList(std::move(selected));
        m_source.SetRenderInfoList(std::move(offered));
    }

    CEMailAddressFromListView m_source, m_selected;
    const bool m_showLabels;
    UI::CButton m_ok, m_cancel;
    UI::CPanelView m_lists;
    CFilterBox m_filter;
    Action::done_t m_done; // until it has been called
};

class CCntctLblSelectAddressForm : public CEmailSelectAddressForm {
public:
    // The base gets no callback and so answers nobody; the answer goes through m_groupDone, which
    // only _OnBtnOK calls. That is why a cancelled form is silent.
    CCntctLblSelectAddressForm(const ab_context_ptr& context, const Action::group_done_t& done)
        : CEmailSelectAddressForm(context, false, nullptr, "addrbook/contact_label_select_form.xml")
        , m_groupDone(done) {}

    void BuildUI() override {
        CEmailSelectAddressForm::BuildUI();
        m_name.Attach(FindControl("label_title_input"));
    }

    // Comes after SetExists, so that m_typed starts with the name and members as they were on
    // opening.
    void SetTitle(const std::string& name) {
        m_name.SetText(Wide(name));
        if (name.empty())
            m_name.SetFocus();
        __GuardText();
    }

    void Closing(bool& cancel) override {
        if (!m_forceClose)
            m_typed.OnClosing(cancel);
        if (!cancel)
            CEmailSelectAddressForm::Closing(cancel);
    }

private:
    // Without a name the form stays open and m_groupDone stays set, which is how save below knows
    // that nothing was confirmed.
    void _OnBtnOK() override {
        if (m_name.GetText().empty())
            return Tell(LangUtils::GetMText("Pls fill in new contact group name"));
        // Before closing, so that Closing has nothing left to ask about.
        m_typed.Forget();
        CallCopy(std::exchange(m_groupDone, nullptr), true, _GetChosen(), m_name.GetText());
        CEmailSelectAddressForm::_OnBtnOK();
    }

    void _OnBtnCancel() override {
        m_typed.Forget();
        CEmailSelectAddressForm::_OnBtnCancel();
    }

    // It is only asked about: several groups may be begun at a time, and nothing tells them apart later.
    void __GuardText() {
        m_typed.Attach(
            nullptr, "",
            {.owner = weak_from_this(),
             .read =
                 [this] {
                     // Name and members make one value, so a change to either alters it. The order
                     // counts too: taking a out of a, b and putting it back gives b, a.
                     return json11::Json::array{Utf8(m_name.GetText()), Action::AddressesOf(*_GetChosen())};
                 },
             .write = [](const json11::Json&) {},
             .save = [this] { return _OnBtnOK(), !m_groupDone; },
             .raise = [this] { BringWindowToTop(); },
             .close = [this] { GetNativeWindow() ? Close() : void(); }});
    }

    UI::CEditView m_name;
    Action::group_done_t m_groupDone; // until it has been called
    CTypedText m_typed;
};

} // namespace

void Action::Popup(const ab_context_ptr& context, UI::CXmlForm*, const list_ptr& chosen, const done_t& done,
                   bool hideLabels) {
    const auto form = boost::make_shared<CEmailSelectAddressForm>(context, !hideLabels, done);
    form->BuildUI();
    form->SetExists(chosen);
    form->Show();
}

void Action::PopupForContactGroup(const ab_context_ptr& context, UI::CXmlForm*,
                                  const std::vector<std::string>& chosen, const done_t& done,
                                  bool hideLabels) {
    const auto form = boost::make_shared<CEmailSelectAddressForm>(context, !hideLabels, done);
    form->BuildUI();
    form->SetExistsForContact(chosen);
    form->Show();
}

void Action::PopupCreateContactGroup(const ab_context_ptr& context, UI::CXmlForm*, const std::string& name,
                                     const list_ptr& chosen, const group_done_t& done) {
    const auto form = boost::make_shared<CCntctLblSelectAddressForm>(context, done);
    form->BuildUI();
    form->SetExists(chosen);
    form->SetTitle(name);
    form->Show();
}

std::vector<std::string> Action::AddressesOf(const CDraftAddressMetaInfoList& answer) {
    std::vector<std::string> addresses;
    // An entry with no address of its own is passed over; the members of a label are not looked
    // into.
    for (const auto& entry : answer.GetList())
        if (!entry->GetEMail().empty())
            addresses.push_back(entry->GetEMail());
    return addresses;
}

} // namespace Varnu::PluginNS
