/*
 * Builds the right-click menus for contacts, labels and section headers and carries out the chosen
 * command. Each menu's callback holds a copy of this object and of the ids, addresses or title it
 * needs, because the list may have been rebuilt when it runs. Commands look up groups, labels and
 * section data afresh and pass over what is gone. Deleting asks first; changes to contacts, labels
 * and sections go through the section data.
 */
#include "Postwerk/addrbook/ui/list/BuddyMenus.h"

#include "DllUIWrapper/controls/menu/MenuCallback.h"
#include "DllUIWrapper/controls/menu/PopupMenuWrapper.h"
#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/addrbook/model/ContactDetails.h"
#include "Postwerk/addrbook/model/ContactGroupManager.h"
#include "Postwerk/addrbook/model/ContactLabelManager.h"
#include "Postwerk/addrbook/ui/AddrBookTexts.h"
#include "Postwerk/addrbook/ui/card/AbookContactCardManager.h"
#include "Postwerk/addrbook/ui/edit/ContactLabelEditor.h"
#include "Postwerk/addrbook/ui/select/EmailSelectAddressForm.h"
#include "Postwerk/email/send/draft/DraftAddressList.h"
#include "Postwerk/helper/JoinChanges.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {

using namespace PluginNS;
using namespace AddrBook;
using LangUtils::GetMText;

namespace {

enum RowCommand {
    kSendMail,
    kDeleteContacts,
    kSetVip,
    kNotVip,
    kAddTo,
    kDeleteLabels,
    kNewLabel,
    // Labels take the ids from here on: label 7 is command 1007, and __OnAddrCommand subtracts the
    // 1000 again. Fixed commands have to stay below.
    kFirstLabel = 1000
};
enum SectionCommand { kRefresh, kAddLabel = 2, kRename, kDeleteSection };

constexpr std::size_t kMostNames = 3;

// Both ids take the names, that for many also their number.
bool ConfirmDeleting(const std::vector<std::string>& names, const wchar_t* few, const wchar_t* many,
                     const std::wstring& note = L"") {
    // Three names give "A,B,C" in the text for few. Four give "A,B,C,..." and the number 4 in the
    // text for many. The note is added after formatting, so nothing in it is taken for a
    // placeholder.
    std::wstring text;
    for (std::size_t i = 0; i < std::min(names.size(), kMostNames); ++i)
        text += (i ? L"," : L"") + Wide(names[i]);
    return Confirm((names.size() > kMostNames ? AnyFormatString(many, text + L",...", names.size())
                                              : AnyFormatString(few, text)) +
                   note);
}

} // namespace

// Asked for anew by each command instead of being kept; the result may be null.
boost::shared_ptr<IAddrBookListDataAction> CBuddyMenus::__Data() const {
    return IAddrBookListDataAction::GetAddrBookDataAction(GetABContext());
}

void CBuddyMenus::PopupAddrMenu(const std::vector<buddy_item_ptr>& persons) const {
    addresses_t addresses;
    ids_t personIds;
    std::set<int> sectionIds;
    for (const buddy_item_ptr& person : persons) {
        personIds.insert(person->GetItemId());
        addresses.insert(person->GetAddressList().begin(), person->GetAddressList().end());
        sectionIds.insert(person->GetCategoryId());
    }
    // True only if the chosen contacts all come from this one section. With one from the VIPs and
    // one from the buddies, neither VIP command is offered.
    const auto allAreIn = [&](int type) {
        const auto group = _Groups()->GetContactGroupByType(type);
        return group && sectionIds == std::set{group->GetGroupId()};
    };

    CPopupMenuWrapper menu;
    menu.Create();
    menu.SetCallback(new CMenuFunction([self = *this, personIds, addresses](int id) {
        // Deleting goes by the contacts' ids, the other commands by their addresses.
        id == kDeleteContacts ? self.__DeleteContacts(personIds) : self.__OnAddrCommand(id, addresses);
    }));
    menu.AddItem(GetMText("Delete"), kDeleteContacts);
    menu.AddItem(GetMText("New Contact Group Label"), kNewLabel);
    if (allAreIn(contact_vip))
        menu.AddItem(GetMText("Not VIP"), kNotVip);
    if (allAreIn(contact_buddies))
        menu.AddItem(GetMText("Set VIP"), kSetVip);
    if (const auto labels = _Labels()->GetContactLabelList(); !labels.empty()) {
        void* const addTo = menu.AddItem(GetMText("Add To"), kAddTo);
        for (const label_ptr& label : labels)
            menu.AddItem(addTo, label->GetWTitle(), kFirstLabel + label->GetLabelId());
    }
    menu.PopupAtClick();
}

void CBuddyMenus::__OnAddrCommand(int id, const addresses_t& addresses) const {
    if (id == kNewLabel) {
        NewLabel(__WrittenTo(addresses));
    } else if (id == kSetVip || id == kNotVip) {
        // Taking the VIP mark away means moving to the buddies. All addresses of the contacts are
        // passed on here, whereas a label gets only one for each contact.
        const auto group = _Groups()->GetContactGroupByType(id == kSetVip ? contact_vip : contact_buddies);
        if (const auto data = group ? __Data() : nullptr)
            data->MoveAddressList(addresses, group->GetGroupId());
    } else if (const auto label = _Labels()->GetContactLabelById(id - kFirstLabel)) {
        __EditLabel(label, __WrittenTo(addresses));
    }
}

// One for each contact, or a mail to the label would reach them several times, also where they have left.
CBuddyMenus::addresses_t CBuddyMenus::__WrittenTo(const addresses_t& addresses) const {
    addresses_t writtenTo;
    for (const std::string& address : addresses) {
        const auto person = _Persons()->GetContactPersonByAddr(address);
        // A contact chosen with two addresses yields its default address twice, and the set keeps
        // one. An address without a contact stays as it is.
        writtenTo.insert(person ? DefaultAddress(*person) : address);
    }
    return writtenTo;
}

// Not by their addresses, which another contact may have, too: older books hold such.
void CBuddyMenus::__DeleteContacts(const ids_t& personIds) const {
    std::vector<std::string> names;
    for (const int id : personIds)
        if (const auto person = _Persons()->GetContactPersonById(id); person && !person->IsEmpty())
            names.push_back(person->GetName().empty() ? DefaultAddress(*person) : person->GetName());
    // The ids came in numerical order; sorting makes the three names shown the first by name.
    std::ranges::sort(names);
    const auto leaving = __Data()->GetAddressesOnlyOf(personIds);
    // Members are lowered before the lookup, which therefore counts on lower case in the set.
    const auto leaves = [&](const std::string& member) { return leaving.contains(AsciiText::Lower(member)); };
    // Decides only whether the question mentions the groups, which it does as soon as one label
    // has a leaving address among its members.
    const bool areMembers =
        std::ranges::any_of(_Labels()->GetContactLabelList(), [&](const label_ptr& label) {
            return std::ranges::any_of(label->GetAddressList(), leaves);
        });
    if (!ConfirmDeleting(
            names, GetMText("Do you want to delete contact:%1%?"),
            GetMText("Do you want to delete contacts:%1% ... %2% in total?"),
            areMembers ? std::wstring(L"\n") + GetMText("They are taken out of their groups, too.") : L""))
        return;
    if (const auto data = __Data())
        data->DeletePersonList(personIds);
    // The card may be showing a contact just deleted. It stays open if the question was declined,
    // for that has returned already.
    IAbookContactCardManager::CreateOrGet()->Hide(true);
}

// Without a label it makes a new one.
void CBuddyMenus::__EditLabel(const label_ptr& label, const addresses_t& added) const {
    // Kept as it was when the form opened, so that the answer can be compared with it.
    const auto before = label ? label->GetAddressList() : std::vector<std::string>();
    addresses_t addresses = added;
    // The form opens with the label's members and the added addresses together, each once.
    addresses.insert(before.begin(), before.end());
    const auto members = boost::make_shared<CDraftAddressMetaInfoList>();
    for (const std::string& address : addresses)
        members->AddAddress(address, "");
    IEMailSelectAddressFormAction::PopupCreateContactGroup(
        GetABContext(), nullptr, label ? label->GetTitle() : "", members,
        [self = *this, labelId = label ? label->GetLabelId() : 0, before,
         added](bool confirmed, const auto& chosen, const std::wstring& name) {
            const auto data = confirmed ? self.__Data() : nullptr;
            if (!data)
                return;
            const auto list = IEMailSelectAddressFormAction::AddressesOf(*chosen);
            if (labelId == 0)
                return data->CreateLabel(Utf8(name), list);
            if (const auto now = self._Labels()->GetContactLabelById(labelId)) {
                // Members may have changed while the form was open, so the list chosen does not
                // simply replace them: the earlier, the chosen and the present members are joined.
                addresses_t members = JoinChanges(before, list, now->GetAddressList());
                // Addresses the user asked to add go in whenever they are still chosen, whatever
                // the joining made of them. Say a and b were members, b was to be added again, and
                // b has been removed elsewhere meanwhile: b comes back.
                std::ranges::copy_if(list, std::inserter(members, members.end()),
                                     [&](const auto& address) { return added.contains(address); });
                data->UpdateLabel(labelId, Utf8(name), members);
            }
        });
}

// Needs at least one label, for the mail command takes the first id of the set. That command is
// offered for a single label only, so the first is also the one clicked.
void CBuddyMenus::PopupLabelMenu(const std::vector<buddy_item_ptr>& labels) const {
    std::set<int> labelIds;
    for (const buddy_item_ptr& label : labels)
        labelIds.insert(label->GetItemId());

    CPopupMenuWrapper menu;
    menu.Create();
    menu.SetCallback(new CMenuFunction([self = *this, labelIds](int id) {
        if (id == kDeleteLabels)
            self.__DeleteLabels(labelIds);
        else if (const auto label = self._Labels()->GetContactLabelById(*labelIds.begin()))
            IZorvan2ABExport::For(self.GetContext())
                ->GetZorvanUIPart()
                ->ShowEMailEditor(label->GetLabelId(), label->GetTitle());
    }));
    if (labelIds.size() == 1)
        menu.AddItem(GetMText("SendMail"), kSendMail);
    menu.AddItem(GetMText("Delete"), kDeleteLabels);
    menu.PopupAtClick();
}

void CBuddyMenus::__DeleteLabels(const std::set<int>& labelIds) const {
    std::vector<std::string> titles;
    // Labels that have vanished meanwhile are left out of the question.
    for (const int id : labelIds)
        if (const auto label = _Labels()->GetContactLabelById(id))
            titles.push_back(label->GetTitle());
    if (!ConfirmDeleting(titles, GetMText("Do you want to delete contact group:%1%?"),
                         GetMText("Do you want to delete contact groups:%1% ... %2% in total?")))
        return;
    if (const auto data = __Data())
        data->RemoveLabelList({labelIds.begin(), labelIds.end()});
    IAbookContactCardManager::CreateOrGet()->Hide(true);
}

void CBuddyMenus::PopupSectionMenu(const groupItemSection_t& section) const {
    CPopupMenuWrapper menu;
    menu.Create();
    // The section belongs to the list, which exchanges its sections at each refresh, so the
    // callback takes its id and title and no reference to it.
    menu.SetCallback(new CMenuFunction([self = *this, sectionId = section.sectionId, title = section.title](
                                           int id) { self.__OnSectionCommand(id, sectionId, title); }));
    menu.AddItem(GetMText("Refresh Contacts List"), kRefresh);
    if (section.sectionType == contact_labels)
        menu.AddItem(GetMText("Add Contact Label"), kAddLabel);
    if (section.sectionType == contact_custom) {
        menu.AddItem(GetMText("Rename Contact Group"), kRename);
        menu.AddItem(GetMText("Delete Contact Group"), kDeleteSection);
    }
    menu.PopupAtClick();
}

void CBuddyMenus::__OnSectionCommand(int id, int sectionId, const std::wstring& title) const {
    if (id == kRefresh) {
        // The list answers this notice by rebuilding its rows. Posting it lets the menu's command
        // return first.
        UILoop::Post([] { G::GlobalNotificationManager()->onRequestRefreshCntctList.Fire(); });
    } else if (id == kAddLabel) {
        NewLabel({});
    } else if (id == kRename) {
        ContactLabelAction::EditContactGroupName(sectionId, title,
                                                 [self = *this, sectionId](const std::wstring& name, int) {
                                                     // Looked up when the new name arrives, which may be
                                                     // long after the menu has closed.
                                                     if (const auto data = self.__Data())
                                                         data->ChangeSectionName(sectionId, name);
                                                 });
    } else if (Confirm(AnyFormatString(GetMText("Do you want to delete contact group:%1%?"), title))) {
        if (const auto data = __Data())
            data->DeleteSection(sectionId);
    }
}

} // namespace Varnu::UI
