/*
 * Answers questions about one address book by looking persons, labels and groups up in its
 * managers and copying what is found into items and sections. AsyncLoad serves the completion of
 * typed text: it collects candidates, takes away what is chosen already, groups and sorts the rest
 * and calls back before it returns. The other methods are single lookups that answer null, false
 * or an empty set for what is unknown.
 */
#include "Postwerk/addrbook/ui/ContactsDataProvider.h"

#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/addrbook/model/ContactGroupManager.h"
#include "Postwerk/addrbook/model/ContactLabelManager.h"
#include "Postwerk/addrbook/model/ContactPersonManager.h"
#include "Postwerk/addrbook/ui/SortHelper.h"
#include "Postwerk/email/send/draft/DraftAddressList.h"

#include <boost/make_shared.hpp>

#include <algorithm>

namespace Varnu::PluginNS {

using Provider = IEmailContactsDataProvider;

namespace {

using items_t = std::vector<CContactsItem::ptr>;

// The first group that is full ends the walk.
std::map<int, items_t> ByGroup(const std::map<std::string, person_ptr>& addresses, std::size_t limit) {
    // Keyed by group id, so AsyncLoad adds the sections in ascending order of id. The addresses
    // are walked in the order of the map, and the sorting by name comes later.
    std::map<int, items_t> groups;
    for (const auto& [address, person] : addresses) {
        items_t& items = groups[person->GetGroupId()];
        if (items.size() >= limit)
            break;
        items.push_back(CContactsItem::CreateNew(address, *person));
    }
    return groups;
}

items_t Matching(const std::vector<label_ptr>& labels, const std::string& text) {
    items_t items;
    for (const label_ptr& label : labels)
        if (label->Filter(text))
            items.push_back(CContactsItem::CreateNew(*label));
    return items;
}

} // namespace

void Provider::AsyncLoad(const IABModuleDataProvider::query_t& query,
                         const IABModuleDataProvider::found_t& done) const {
    const auto& [text, chosen, limit] = query;
    auto labels = _Labels()->GetContactLabelList();
    auto addresses = _Persons()->GetPersonAddrMapByPrefix(text);
    // A null list of recipients counts as an empty one. What is chosen is removed before the
    // grouping, so that it takes no place within the limit.
    for (const auto& entry :
         chosen ? chosen->GetList() : std::vector<CDraftAddressMetaInfoList::entry_ptr>()) {
        if (entry->GetType() == CDraftAddressMetaInfo::type_address)
            addresses.erase(entry->GetEMail());
        else if (entry->GetType() == CDraftAddressMetaInfo::type_label)
            std::erase(labels, _Labels()->GetContactLabelById(entry->GetLabelId()));
    }

    contacts_sections_t sections;
    // Sorts before the section is shared. Addresses and labels both pass through here, with one
    // comparison for both.
    const auto add = [&](contactsSection_t section) {
        std::ranges::sort(section.items, UI::CSortHelper::CompareContactsItem);
        sections.push_back(boost::make_shared<contactsSection_t>(std::move(section)));
    };
    // A group id that the manager doesn't know gives no section, and its addresses are dropped.
    for (const auto& [groupId, items] : ByGroup(addresses, limit))
        if (const auto group = _Groups()->GetContactGroupById(groupId))
            add({groupId, group->GetWGroupTitle(), group->GetGroupType(), items});
    // Labels come after all groups, in one section with id 0, which is left out when no label
    // matches the text.
    if (const items_t items = Matching(labels, text); !items.empty())
        add({0, LangUtils::GetMText("Contact Label"), contact_none, items});
    CallCopy(done, !addresses.empty() || !labels.empty(), sections);
}

boost::shared_ptr<CAddressExtInfo> Provider::GetContactPersonInfo(const std::string& address) const {
    // An empty address is answered without a lookup. The result carries the address as it was
    // asked for, along with the owner's names and ids.
    const auto person = address.empty() ? nullptr : _Persons()->GetContactPersonByAddr(address);
    // The item is a temporary, but its info is a shared pointer and lives on in the caller's
    // hands.
    return person ? CContactsItem::CreateNew(address, *person)->addressInfo : nullptr;
}

boost::shared_ptr<CLabelExtInfo> Provider::GetContactLabelInfo(int labelId) const {
    const auto label = _Labels()->GetContactLabelById(labelId);
    return label ? CContactsItem::CreateNew(*label)->labelInfo : nullptr;
}

boost::shared_ptr<contactsSection_t> Provider::GetContactSectionInfo(int groupId) const {
    const auto group = _Groups()->GetContactGroupById(groupId);
    if (!group)
        return nullptr;
    const auto section = boost::make_shared<contactsSection_t>(contactsSection_t{
        groupId, CCodecConvertHelper::Utf8ToUnicode(group->GetGroupTitle()), group->GetGroupType(), {}});
    // One item for each address, not for each person: somebody with two addresses appears twice.
    // The order is that of the group; unlike in AsyncLoad nothing is sorted.
    for (const person_ptr& person : group->GetPersonList())
        for (const std::string& address : person->GetAddressList())
            section->items.push_back(CContactsItem::CreateNew(address, *person));
    return section;
}

boost::shared_ptr<contactsSection_t> Provider::GetContactVipSectionInfo() const {
    const auto vip = _Groups()->GetVip();
    return vip ? GetContactSectionInfo(vip->GetGroupId()) : nullptr;
}

std::unordered_set<std::string> Provider::GetContactPersonInfoSet() const {
    std::unordered_set<std::string> addresses;
    // The set keeps an address once, even if several persons have it.
    for (const person_ptr& person : _Persons()->GetContactPersonList())
        addresses.insert(person->GetAddressList().begin(), person->GetAddressList().end());
    return addresses;
}

bool Provider::IsVip(const std::string& address) const {
    // Goes from the address to its owner and on to the type of the owner's group, without building
    // the section of all members. An address with no owner, or an owner whose group isn't found,
    // is no VIP.
    const auto person = _Persons()->GetContactPersonByAddr(address);
    const auto group = person ? _Groups()->GetContactGroupById(person->GetGroupId()) : nullptr;
    return group && group->GetGroupType() == contact_vip;
}

bool Provider::HasNamesake(const std::string& name, const std::string& address) const {
    // The owner of the address is handed over with the name and may be null, when the address is
    // no contact's.
    return !_Persons()->GetNamesakes(name, _Persons()->GetContactPersonByAddr(address)).empty();
}

} // namespace Varnu::PluginNS
